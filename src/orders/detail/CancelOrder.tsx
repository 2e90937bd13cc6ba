import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";
import { mayHavePaidApart } from "@/tables/tableOfOrder";
import { useConfirm } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";

interface CancelOrderProps {
  order: Order;
  /** Its payment failed: the order ends with it. */
  onReject: (() => void) | undefined;
  onCancel: (() => void) | undefined;
  /** Somebody is taking its money on this till. */
  isBeingPaid: boolean;
}

/** No server cancels an order for which money was taken in advance, and this panel has no button to give it back. */
function tellDeposit(order: Order): void {
  const p = { p0: formatMoney(owedFor(order).deposit) };

  if (mayHavePaidApart(order))
    toast(tr("{{p0}} ont été payés à table pour cette commande : annulez-la depuis sa table.", p), "error");
  else
    toast(tr("Un acompte de {{p0}} a été versé : rendez-le d'abord, dans Ventes › Impayés.", p), "error", {
      link: "/sales?tab=unpaid",
    });
}

/** Ends an order that nobody paid. It is asked about first. */
export function CancelOrder({ order, onReject, onCancel, isBeingPaid }: CancelOrderProps) {
  const { confirm, dialog } = useConfirm();
  if (!onReject && !onCancel) return null;

  const title = onReject ? tr("Rejeter la commande") : tr("Annuler la commande");

  const end = async () => {
    if (owedFor(order).deposit > 0) return tellDeposit(order);
    const question = onReject
      ? tr("Le paiement a echoue. Rejeter cette commande ? Cette action est irreversible.")
      : tr("Annuler cette commande ? Cette action est irreversible.");

    // "Annuler" alone would keep the order.
    if (await confirm(title, question, "danger", { confirm: title, cancel: tr("Garder la commande") }))
      (onReject ?? onCancel)?.();
  };

  return (
    <>
      <POSButton variant="secondary" disabled={isBeingPaid} onClick={() => void end()} className="shrink-0 text-error">
        {title}
      </POSButton>
      {dialog}
    </>
  );
}
