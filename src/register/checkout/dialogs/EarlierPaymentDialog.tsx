import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import { earlierPaymentStore } from "../earlier/earlierPayment";

/** Asks whether the customer has paid already, while the server cannot say it. */
export function EarlierPaymentDialog() {
  const question = useStore(earlierPaymentStore, (state) => state.question);
  if (!question) return null;
  const { amount, answer } = question;

  return (
    <ModalShell
      title={tr("Le client a-t-il déjà payé ?")}
      maxWidth="max-w-md"
      onClose={() => answer("later")}
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={() => answer("unpaid")}>
            {tr("Pas encore payé")}
          </POSButton>
          <POSButton variant="action" onClick={() => answer("paid")}>
            {tr("Déjà payé")}
          </POSButton>
        </div>
      }
    >
      <p className="text-[15px] leading-relaxed text-muted">
        {tr(
          "{{p0}} ont peut-être été encaissés juste avant le rechargement de la page, et le serveur ne répond pas pour le confirmer. Ne demandez pas cet argent une seconde fois.",
          { p0: formatMoney(amount) },
        )}
      </p>
    </ModalShell>
  );
}
