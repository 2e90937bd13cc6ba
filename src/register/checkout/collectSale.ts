import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { collect } from "@/payments/collect/collect";
import { type Collection, defineCollector, type Outcome } from "@/payments/collect/collection";
import { tellTrouble } from "@/payments/collect/tellTrouble";
import { CartStore } from "../cart/CartStore";
import { awaitPrintRun } from "../lazyParts";
import { finishPaidSale, paymentOf, showLoyaltyResultOnDisplay } from "./finishSale";
import { withKitchenWord } from "./kitchenWord";
import { withReceivedParts } from "./receivedParts";
import { resetAfterOrder, type Sale } from "./sale";

/** The counter's name among the collectors. */
export const SALE_COLLECTOR = "sale";

/** Takes the lines of a sale out of the register. After a reload the cart holds copies of them: what is the same must count as the same. */
export function clearSoldCart(sale: Sale): void {
  const { discount } = CartStore.getState();
  const isSameDiscount = JSON.stringify(discount) === JSON.stringify(sale.cart.discount);
  resetAfterOrder(isSameDiscount ? { ...sale, cart: { ...sale.cart, discount } } : sale);
}

function endSale(collection: Collection<Sale>, outcome: Outcome): void {
  const { work: sale, isSetAside = false } = collection;
  const clearCart = () => {
    // The cart was emptied when this sale was set aside: what it holds now is another sale.
    if (!isSetAside) clearSoldCart(sale);
  };
  tellTrouble(collection, outcome);
  if (outcome.state === "refused") {
    const order = collection.payments[0]?.order;
    const p1 = order ? getDisplayOrderNumber(order) : "";
    toast(outcome.isStale ? outcome.reason : withReceivedParts(tr("TPE: {{p0}}. Commande #{{p1}} conservee en attente paiement.", { p0: outcome.reason, p1 }), sale), "error", order ? { about: order.id, link: "/history" } : undefined);
  }
  if (outcome.state !== "booked") return clearCart();
  const [booking] = outcome.bookings;
  // Cash that the server did not book may still become an offline sale: `processOrder` sees to it.
  if (!booking || (booking.state === "unconfirmed" && !outcome.transaction)) return;
  // Settled from the order list since it was set aside: that printed its receipt.
  if (booking.state !== "paid" || (isSetAside && booking.isReloaded)) return clearCart();
  finishPaidSale(sale, booking);
  clearCart();
  showLoyaltyResultOnDisplay(booking.loyalty);
  toast(sale.editedOrder ? tr("Commande encaissee") : withKitchenWord(tr("Commande encaissee")), "success");
}

defineCollector<Sale>(SALE_COLLECTOR, { end: endSale, isWaitedFor: true });

/** Takes the money of a sale. Gives back the error when the server did not book it: the order then awaits its payment, and the caller says so. */
export async function collectSale(sale: Sale, order: Order, cardAmount: number): Promise<{ error: unknown } | undefined> {
  await awaitPrintRun();
  const outcome = await collect<Sale>({ collector: SALE_COLLECTOR, work: sale, payments: [{ order, ...paymentOf(sale) }], cardAmount });
  const booking = outcome.state === "booked" && !outcome.transaction ? outcome.bookings[0] : undefined;
  return booking?.state === "unconfirmed" ? { error: booking.error } : undefined;
}
