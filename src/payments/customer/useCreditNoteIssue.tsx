import type { ReactElement } from "react";
import { formatMoney, tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { type CreditNote, createCreditNote, type NewCreditNote, notesAfterLostAnswer } from "../credits/creditNotes";

/**
 * Issues credit notes. After a try without an answer it first asks what the order has been given: with a reason in other
 * words the same money would be owed twice. Another guest at the same order may still get one of their own.
 */
export function useCreditNoteIssue(): { issue: (body: NewCreditNote) => Promise<CreditNote>; dialog: ReactElement } {
  const { confirm, dialog } = useConfirm();
  const issue = async (body: NewCreditNote) => {
    const notes = await notesAfterLostAnswer(body);
    const [latest] = notes;
    if (latest) {
      const list = notes.map(({ code, amount, reason }) => `${code} · ${formatMoney(amount)} · ${reason}`).join("\n");
      const question = tr("La caisse n'avait pas reçu de réponse, mais cette commande a déjà :\n{{p0}}\nCréer en plus un avoir de {{p1}} ?", { p0: list, p1: formatMoney(body.amount) });
      if (!(await confirm(tr("Avoir déjà créé"), question, "warning", { confirm: tr("Créer un autre avoir"), cancel: tr("Garder {{p0}}", { p0: latest.code }) }))) return latest;
    }
    return createCreditNote(body);
  };
  return { issue, dialog };
}
