import { type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import { tr } from "@/i18n";
import { isUnderFinger } from "../keyboard/strayPresses";
import { cn } from "../kit/cn";
import { POSButton } from "../kit/POSButton";
import { ds } from "../kit/tokens";
import { DialogBody, DialogFrame } from "./DialogFrame";

export type ConfirmVariant = "default" | "danger" | "warning";

export interface ConfirmDialogProps {
  isOpen: boolean;
  title: string;
  message: ReactNode;
  confirmText?: string;
  cancelText?: string;
  variant?: ConfirmVariant;
  /** The answer is being carried out: no second one. */
  isPending?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

const BUTTONS = { default: "primary", danger: "danger", warning: "warning" } as const;

/** A question with two answers. Nothing but its buttons closes it: an answer is never given by accident. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  return props.isOpen ? <OpenConfirmDialog {...props} /> : null;
}

function OpenConfirmDialog({
  title,
  message,
  confirmText,
  cancelText,
  variant = "default",
  isPending = false,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const id = useId();
  const yes = useRef<HTMLButtonElement>(null);
  const [isHigh, setHigh] = useState(false);
  // Whoever tapped twice to ask the question must not have answered it.
  useLayoutEffect(() => setHigh(yes.current !== null && isUnderFinger(yes.current)), []);

  return (
    <DialogFrame
      isAlert
      label={title}
      describedBy={id}
      maxWidth="max-w-sm"
      layerClassName={cn(isHigh && "items-start!")}
    >
      <DialogBody className="p-6">
        <h2 className={ds.text.dialogTitle}>{title}</h2>
        <p id={id} className="mt-2 whitespace-pre-line text-pretty text-[15px] leading-relaxed text-muted">
          {message}
        </p>
        <div className={cn(ds.dialogActions, "mt-6")}>
          <POSButton variant="secondary" disabled={isPending} onClick={onCancel}>
            {cancelText ?? tr("Annuler")}
          </POSButton>
          <POSButton ref={yes} variant={BUTTONS[variant]} disabled={isPending} onClick={onConfirm}>
            {confirmText ?? tr("Confirmer")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
