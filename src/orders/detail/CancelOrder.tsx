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

/** Whoever ends an order that nobody paid is asked first: it is for good. */
export function useEndQuestion(order: Order) {
  const { confirm, dialog } = useConfirm();

  const mayEnd = async (title: string, question: string): Promise<boolean> => {
    if (owedFor(order).deposit > 0) {
      tellDeposit(order);
      return false;
    }

    // "Annuler" alone would keep the order.
    return confirm(title, question, "danger", { confirm: title, cancel: tr("Garder la commande") });
  };

  return { mayEnd, dialog };
}

export function CancelOrder({ order, onReject, onCancel, isBeingPaid }: CancelOrderProps) {
  const { mayEnd, dialog } = useEndQuestion(order);
  if (!onReject && !onCancel) return null;

  const title = onReject ? tr("Rejeter la commande") : tr("Annuler la commande");

  const end = async () => {
    const question = onReject
      ? tr("Le paiement a echoue. Rejeter cette commande ? Cette action est irreversible.")
      : tr("Annuler cette commande ? Cette action est irreversible.");

    if (await mayEnd(title, question)) (onReject ?? onCancel)?.();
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
