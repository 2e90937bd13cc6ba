export interface CreditNoteModalProps {
  /** Takes what the credit note can still pay, and its code. False refuses it. The dialog closes itself. */
  onApply: (available: number, code: string) => boolean | Promise<boolean>;
  onClose: () => void;
}

export function CreditNoteModal(_props: CreditNoteModalProps) {
  return null;
}
