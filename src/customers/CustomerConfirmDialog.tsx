import { ConfirmDialog, type ConfirmDialogProps } from "@/ui/dialogs/ConfirmDialog";
import { customerTranslate } from "./i18n";

/** A question with its buttons in the customers' own words. */
export const CustomerConfirmDialog = ({ confirmText, cancelText, ...props }: ConfirmDialogProps) => (
  <ConfirmDialog
    {...props}
    confirmText={confirmText ?? customerTranslate("Confirmer")}
    cancelText={cancelText ?? customerTranslate("Annuler")}
  />
);
