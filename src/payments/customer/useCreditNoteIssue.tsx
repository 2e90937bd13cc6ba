import type { ReactElement } from "react";
import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { tellTakenBack } from "@/kitchen/changes/kitchenChanges";
import { useConfirm } from "@/ui/dialogs";
import { type CreditNote, createCreditNote, givenBackUnseen, type NewCreditNote } from "../credits/creditNotes";

/**
 * Issues credit notes. After a try without an answer it first asks what the order has been given: with a reason in
 * other words the same money would be owed twice. Another guest at the same order may still get one of their own. Gives
 * the note that the customer has then; none when they got money and that is enough. `order`: of which the kitchen may
 * still be making the dishes that the note is for.
 */
export function useCreditNoteIssue(): {
  issue: (body: NewCreditNote, order?: Order) => Promise<CreditNote | null>;
  dialog: ReactElement;
} {
  const { confirm, dialog } = useConfirm();

  const issue = async (body: NewCreditNote, order?: Order) => {
    const before = await givenBackUnseen(body);

    if (before) {
      const { notes, refunded } = before;
      const [latest = null] = notes;
      const list = [
        ...notes.map(({ code, amount, reason }) => `${code} · ${formatMoney(amount)} · ${reason}`),
        ...(refunded > 0 ? [tr("Remboursé : {{p0}}", { p0: formatMoney(refunded) })] : []),
      ].join("\n");
      const question = tr(
        "La caisse n'avait pas reçu de réponse, mais cette commande a déjà :\n{{p0}}\nCréer en plus un avoir de {{p1}} ?",
        { p0: list, p1: formatMoney(body.amount) },
      );
      const labels = {
        confirm: latest ? tr("Créer un autre avoir") : tr("Créer l'avoir"),
        cancel: latest ? tr("Garder {{p0}}", { p0: latest.code }) : tr("Ne rien créer"),
      };

      if (!(await confirm(tr("Déjà rendu au client"), question, "warning", labels))) return latest;
    }

    const note = await createCreditNote(body);
    // One for an amount says nothing of the dishes.
    if (order && body.itemIds?.length) void tellTakenBack(order, body.itemIds);
    return note;
  };

  return { issue, dialog };
}
