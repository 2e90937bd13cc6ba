import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../../split/splitPayment";
import { numbersOf, type PaidBooking } from "../collection";

/** Nobody here heard that it was paid, and its tickets may be out: who looks prints what is missing. */
export const tellTicketsToCheck = (order: Order): void =>
  toast(
    tr(
      "Commande #{{p0}} deja encaissee. Verifiez que ses tickets sont sortis, sinon reimprimez-les depuis l'historique.",
      { p0: getDisplayOrderNumber(order) },
    ),
    "error",
    aboutOrder(order.id),
  );

/**
 * The same for what this till may have booked without hearing of it. If a colleague has taken it, the money that was
 * handed over here goes back.
 */
export function tellMaybePaidHere(...payments: readonly PaidBooking[]): void {
  const [first] = payments;
  if (!first) return;

  toast(
    tr(
      "Commande #{{p0}} déjà encaissée, peut-être ici sans réponse du serveur. Vérifiez que ses tickets sont sortis, sinon réimprimez-les depuis l'historique. Si un collègue l’a encaissée, rendez {{p1}} au client.",
      {
        p0: numbersOf({ payments }),
        p1: formatMoney(sumOf(payments.map(({ order }) => ({ amount: amountToPay(order) })))),
      },
    ),
    "error",
    // What was said of its payment before ends with that.
    { ...aboutOrder(first.order.id), about: `doubted:${first.order.id}` },
  );
}
