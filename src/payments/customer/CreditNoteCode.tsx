import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";

interface CreditNoteCodeProps {
  /** Unknown where the answer with it was lost. */
  code: string | null | undefined;
  onClose: () => void;
}

/** The customer takes the code of a new credit note with them: it stays until somebody closes it. */
export const CreditNoteCode = ({ code, onClose }: CreditNoteCodeProps) => (
  <>
    {code ? (
      <p className="rounded-md bg-surface-2 py-4 text-center font-display text-3xl font-bold select-text">{code}</p>
    ) : (
      <p className="rounded-md bg-surface-2 p-4 text-center">{tr("Son code est dans Ventes › Avoirs.")}</p>
    )}
    <POSButton variant="action" onClick={onClose}>
      {tr("Fermer")}
    </POSButton>
  </>
);
