import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";

export const OrderNoteDialog = ({ note, onClose }: { note: string; onClose: () => void }) => (
  <ModalShell title={tr("Note de la commande")} onClose={onClose} maxWidth="max-w-md">
    <p className="whitespace-pre-line wrap-break-word">{note}</p>
  </ModalShell>
);
