import { useId } from "react";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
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
  const trap = useFocusTrap();
  return (
    <DialogLayer className={ds.overlay}>
      <div ref={trap} role="alertdialog" aria-modal="true" aria-labelledby={`${id}title`} aria-describedby={`${id}message`} className={cn(ds.modal, "mx-4 w-full max-w-md p-6")}>
        <h2 id={`${id}title`} className={ds.text.dialogTitle}>
          {title}
        </h2>
        <p id={`${id}message`} className="mt-2 leading-relaxed text-muted">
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
      </div>
    </DialogLayer>
  );
}
