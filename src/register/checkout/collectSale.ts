import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, tr } from "@/i18n";
import { isCookedAnyway } from "@/kitchen/outside/outsideOrders";
import { tellKitchenWord, withKitchenWord } from "@/kitchen/spoken/kitchenWord";
import { collect } from "@/payments/collect/collect";
import {
  type Collection,
  defineCollector,
  type LeftBehind,
  type Outcome,
  type PaidBooking,
  wasPaidBefore,
} from "@/payments/collect/collection";
import { tellReturn, tellSold } from "@/payments/collect/messages/tellReturn";
import { tellMaybePaidHere, tellTicketsToCheck } from "@/payments/collect/messages/tellTicketsToCheck";
import { tellTrouble } from "@/payments/collect/messages/tellTrouble";
import { cookWhileSilent } from "@/payments/collect/settle";
import { awaitPrintRun } from "../lazyParts";
import { clearSoldCart, isCartHere } from "./earlier/endedSales";
import { finishPaidSale, paymentOf, printInBackground, showLoyaltyResultOnDisplay } from "./finishSale";
import { changeOf, type SentSale } from "./sale";
import { afterUnbookedPayment, leaveUnpaid } from "./unpaidOrder";

/** The counter's name among the collectors. */
export const SALE_COLLECTOR = "sale";

/**
 * Whether the cooks were told before the payment was booked. Of an order that was taken into the register, they have
 * heard of the changes when those were saved.
 */
const isInKitchen = ({ work: { editedOrder }, isCooked = false }: Collection<SentSale>): boolean =>
  isCooked || (editedOrder !== null && isCookedAnyway(editedOrder));

const endText = (collection: Collection<SentSale>, message: string): string =>
  isInKitchen(collection) ? message : withKitchenWord(message);

function cookSale(collection: Collection<SentSale>, order: Order): void {
  if (isInKitchen(collection)) return;
  const { cart } = collection.work;
  tellKitchenWord(order);
  printInBackground(
    order,
    ({ printDeferredOrder }) => printDeferredOrder({ order, cartLines: cart.items, kitchenNote: cart.kitchenNote }),
    (p0) => tr("Bon cuisine non imprime — {{p0}}", { p0 }),
  );
}

/** An earlier page took the money and was closed before it knew that it was booked. */
function endEarlierSale(
  collection: Collection<SentSale>,
  { isPaidAgain, isDoubted }: LeftBehind,
  booking: PaidBooking,
): void {
  const { work: sale } = collection;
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
  finishPaidSale(sale, booking, { isCustomerHere, isInKitchen: isInKitchen(collection) });
  tellReturn(booking.order);
  clearSoldCart(sale);
  showLoyaltyResultOnDisplay(loyalty);
  const message = tr("Commande #{{p0}} bien encaissée : {{p1}}", { p0, p1 });
  // The drawer opens only now: nobody has had their change yet.
  const change =
    isCustomerHere && paid.cashChange ? ` · ${tr("à rendre : {{p0}}", { p0: formatMoney(paid.cashChange) })}` : "";

  toast(
    endText(collection, message + change),
    "success",
    change ? { ...about, untilPressed: true } : { link: about.link },
  );
}

async function endSale(collection: Collection<SentSale>, outcome: Outcome): Promise<void> {
  const { work: sale, isSetAside = false, earlier, payments } = collection;
  const order = payments[0]?.order;
  tellTrouble(collection, outcome);
  if (!order || outcome.state === "unknown") return clearSoldCart(sale);

  if (outcome.state === "refused") {
    const p = { p0: outcome.reason, p1: getDisplayOrderNumber(order) };
    const why = outcome.isStale
      ? outcome.reason
      : tr("TPE: {{p0}}. Commande #{{p1}} conservee en attente paiement.", p);

    return leaveUnpaid(sale, order, why);
  }

  const [booking] = outcome.bookings;
  if (booking?.state === "unconfirmed" && !outcome.transaction) return afterUnbookedPayment(sale, order, booking.error);

  // Its ticket is then written down in the same moment as that it was.
  if (booking?.state === "unconfirmed") await awaitPrintRun();
  cookWhileSilent(collection, outcome, (opened) => cookSale(collection, opened));
  if (isSetAside && booking?.state === "paid" && booking.taken === "perhaps here") tellMaybePaidHere(booking);
  // Settled from the order list since it was set aside: that printed its receipt.
  if (booking?.state !== "paid" || (isSetAside && wasPaidBefore(booking))) return clearSoldCart(sale);
  if (earlier) return endEarlierSale(collection, earlier, booking);

  finishPaidSale(sale, booking, { isInKitchen: isInKitchen(collection) });
  clearSoldCart(sale);
  showLoyaltyResultOnDisplay(booking.loyalty);
  tellSold(endText(collection, tr("Commande encaissee")), changeOf(sale) || owedFor(booking.order).toReturn);
}

defineCollector<SentSale>(SALE_COLLECTOR, { end: endSale, isWaitedFor: true });

/** Takes the money of a sale, and ends it whatever comes of that. */
export const collectSale = (sale: SentSale, order: Order, cardAmount: number): Promise<unknown> =>
  collect<SentSale>({
    collector: SALE_COLLECTOR,
    work: sale,
    payments: [{ order, ...paymentOf(sale) }],
    cardAmount,
  });
