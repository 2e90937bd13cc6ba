import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import { aboutOrder } from "@/core/orders/aboutOrder";
import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { isCookedAnyway } from "@/kitchen/outside/outsideOrders";
import { collect } from "@/payments/collect/collect";
import {
  type Collection,
  defineCollector,
  type LeftBehind,
  type Outcome,
  type PaidBooking,
  wasPaidBefore,
} from "@/payments/collect/collection";
import { tellMaybePaidHere, tellTicketsToCheck } from "@/payments/collect/tellTicketsToCheck";
import { tellTrouble } from "@/payments/collect/tellTrouble";
import { clearSoldCart, isCartHere } from "./endedSales";
import { finishPaidSale, paymentOf, showLoyaltyResultOnDisplay } from "./finishSale";
import { withKitchenWord } from "./kitchenWord";
import { withReceivedParts } from "./withReceivedParts";
import type { Sale } from "./sale";

/** The counter's name among the collectors. */
export const SALE_COLLECTOR = "sale";

/** Of an order that was taken into the register, the cooks may have been told before. */
const endText = ({ editedOrder }: Sale, message: string): string =>
  editedOrder && isCookedAnyway(editedOrder) ? message : withKitchenWord(message);

/** An earlier page took the money and was closed before it knew that it was booked. */
function endEarlierSale(sale: Sale, { isPaidAgain, isDoubted }: LeftBehind, booking: PaidBooking): void {
  const { paid, loyalty } = booking;
  const about = aboutOrder(paid.id);
  const p0 = getDisplayOrderNumber(paid);
  const p1 = formatMoney(paid.totalAmount + (paid.tip ?? 0));

  if (isPaidAgain) {
    return toast(
      tr(
        "Commande #{{p0}} ({{p1}}) : elle était déjà encaissée, et ses articles l'ont été une seconde fois avec la vente suivante. Remboursez-la depuis l'historique.",
        { p0, p1 },
      ),
      "error",
      about,
    );
  }

  // Paid at another till since, or ended before the device lost its notes: its tickets may be out.
  if (isDoubted || wasPaidBefore(booking)) {
    clearSoldCart(sale);
    return tellTicketsToCheck(paid);
  }

  const isCustomerHere = isCartHere(sale);
  finishPaidSale(sale, booking, isCustomerHere);
  clearSoldCart(sale);
  showLoyaltyResultOnDisplay(loyalty);
  const message = tr("Commande #{{p0}} bien encaissée : {{p1}}", { p0, p1 });
  // The drawer opens only now: nobody has had their change yet.
  const change =
    isCustomerHere && paid.cashChange ? ` · ${tr("à rendre : {{p0}}", { p0: formatMoney(paid.cashChange) })}` : "";

  toast(endText(sale, message + change), "success", about);
}

function endSale(collection: Collection<Sale>, outcome: Outcome): void {
  const { work: sale, isSetAside = false, earlier } = collection;

  const clearCart = () => {
    // The cart was emptied when this sale was set aside: what it holds now is another sale.
    if (!isSetAside || sale.cart.id) clearSoldCart(sale);
  };

  tellTrouble(collection, outcome);

  if (outcome.state === "refused") {
    const order = collection.payments[0]?.order;
    const p1 = order ? getDisplayOrderNumber(order) : "";
    toast(
      outcome.isStale
        ? outcome.reason
        : withReceivedParts(
            tr("TPE: {{p0}}. Commande #{{p1}} conservee en attente paiement.", { p0: outcome.reason, p1 }),
            sale,
            order?.id,
          ),
      "error",
      order ? aboutOrder(order.id) : undefined,
    );
  }

  if (outcome.state !== "booked") return clearCart();
  const [booking] = outcome.bookings;
  // Cash that the server did not book may still become an offline sale: `processOrder` sees to it.
  if (!booking || (booking.state === "unconfirmed" && !outcome.transaction)) return;
  if (isSetAside && booking.state === "paid" && booking.taken === "perhaps here") tellMaybePaidHere(booking.paid);
  // Settled from the order list since it was set aside: that printed its receipt.
  if (booking.state !== "paid" || (isSetAside && wasPaidBefore(booking))) return clearCart();
  if (earlier) return endEarlierSale(sale, earlier, booking);
  finishPaidSale(sale, booking);
  clearCart();
  showLoyaltyResultOnDisplay(booking.loyalty);
  toast(endText(sale, tr("Commande encaissee")), "success");
}

defineCollector<Sale>(SALE_COLLECTOR, { end: endSale, isWaitedFor: true });

/**
 * Takes the money of a sale. Gives back the error when the server did not book it: the order then awaits its payment,
 * and the caller says so.
 */
export async function collectSale(
  sale: Sale,
  order: Order,
  cardAmount: number,
): Promise<{ error: unknown } | undefined> {
  const outcome = await collect<Sale>({
    collector: SALE_COLLECTOR,
    work: sale,
    payments: [{ order, ...paymentOf(sale) }],
    cardAmount,
  });
  const booking = outcome.state === "booked" && !outcome.transaction ? outcome.bookings[0] : undefined;
  return booking?.state === "unconfirmed" ? { error: booking.error } : undefined;
}
