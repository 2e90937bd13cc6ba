import { useId } from "react";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { customerTranslate } from "./i18n";

export interface CustomerConfirmDialogProps {
  isOpen: boolean;
  title: string;
  message: string;
  confirmText?: string;
  cancelText?: string;
  variant?: "danger" | "warning" | "default";
  /** The answer is being carried out: no second one. */
  isPending?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

const BUTTONS = { danger: "danger", warning: "warning", default: "action" } as const;

/** Asks before something that cannot be undone. Only its two buttons answer. */
export function CustomerConfirmDialog(props: CustomerConfirmDialogProps) {
  return props.isOpen ? <OpenDialog {...props} /> : null;
}

function OpenDialog({ title, message, confirmText, cancelText, variant = "default", isPending = false, onConfirm, onCancel }: CustomerConfirmDialogProps) {
  const id = useId();
  return (
    <DialogFrame isAlert label={title} describedBy={id} maxWidth="max-w-md">
      <DialogBody className="p-6">
        <h2 className={ds.text.dialogTitle}>{title}</h2>
        <p id={id} className="mt-2 leading-relaxed text-muted">
          {message}
        </p>
        <div className={cn(ds.dialogActions, "mt-6")}>
          <POSButton variant="secondary" disabled={isPending} onClick={onCancel}>
            {cancelText ?? customerTranslate("Annuler")}
          </POSButton>
          <POSButton variant={BUTTONS[variant]} disabled={isPending} onClick={onConfirm}>
            {confirmText ?? customerTranslate("Confirmer")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
