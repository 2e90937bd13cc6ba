import { orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import type { PaymentDetails, CheckoutMethod } from "@/core/payments/paymentDetails";
import { cardAmountToCharge } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { isCookedAnyway, isOutsideOrder } from "@/kitchen/outside/outsideOrders";
import { shouldPrintButCannot, tellKitchenWord, withKitchenWord } from "@/kitchen/spoken/kitchenWord";
import { collect } from "@/payments/collect/collect";
import {
  type Booking,
  type Collection,
  defineCollector,
  isSilent,
  numbersOf,
  type Outcome,
  type PaidBooking,
  paidBookings,
  wasPaidBefore,
} from "@/payments/collect/collection";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { tellChange } from "@/payments/collect/messages/tellReturn";
import { tellMaybePaidHere, tellTicketsToCheck } from "@/payments/collect/messages/tellTicketsToCheck";
import { tellTrouble } from "@/payments/collect/messages/tellTrouble";
import { cookWhileSilent } from "@/payments/collect/settle";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { printForCustomer, printForTable, printInKitchen } from "./paidPapers";
import { tellTableRest } from "./tellTableRest";

/** What must not print although this till prints it by itself, or not open. */
export interface OrderPrints {
  printReceipt?: boolean;
  printKitchen?: boolean;
  openDrawer?: boolean;
}

interface OrderWork {
  prints?: OrderPrints | undefined;
  /** What the customer handed over in cash: it only serves their change. */
  given?: number | undefined;
}

const COLLECTOR = "orders";

const listeners = new Set<(paid: Order) => void>();

/** Hears of every order that was paid from an order list. */
export const onOrderPaid = (listener: (paid: Order) => void): void => void listeners.add(listener);

/**
 * The till that sold the order prints nothing of it before it is paid, nor when it is paid here: without a printer of
 * this till, nobody would begin to cook.
 */
function tellOfKitchen(paid: Order): void {
  if (!shouldPrintButCannot()) return;
  import("@/kitchen/spoken/kitchenReach")
    .then(({ tellKitchenIsUnaware }) => tellKitchenIsUnaware(paid))
    .catch((error: unknown) => reportError("collectOrder:kitchen", error));
}

type Orders = Collection<OrderWork>;

/** An order from outside is printed by whichever till hears that it is paid. */
const isToPrint = ({ work: { prints }, isCooked = false }: Orders, order: Order): boolean =>
  prints?.printKitchen !== false && (!isCooked || isOutsideOrder(order));

/** `received`: what the cash that was handed over has paid for. */
function giveChange(collection: Orders, received: readonly Booking[], isTold: boolean): void {
  const [first] = received;
  if (!first) return;

  const { prints, given = 0 } = collection.work;

  if (!isTold) {
    const change = round2(received.reduce((rest, { order }) => rest - amountToPay(order), given));
    const { tableName } = tableOfOrder(first.order);
    tellChange(change, tableName && tableLabel(tableName));
  }

  if (prints?.openDrawer !== false)
    openDrawerForCash({
      method: first.method,
      details: first.details,
      orderId: first.order.id,
      reason: `Paiement especes commande ${numbersOf(collection, orderNumberText)}`,
      context: "ordersStore:openCashDrawer",
    });
}

/** A printer that is off answers late: neither the panel nor the next customer waits for it. */
function printPaid(collection: Orders, own: readonly PaidBooking[], inDoubt: readonly PaidBooking[]): void {
  for (const { order, paid } of own) if (isToPrint(collection, order)) void printInKitchen(paid);
  if (collection.work.prints?.printReceipt === false) return;

  // Of the others a message says that they are to be printed from the history.
  const read = own.filter(({ taken }) => taken === "here");
  // The guests of a table have had all of it, whichever answer was lost.
  if (collection.payments.length > 1) void printForTable([...inDoubt, ...read]);
  else for (const booking of read) void printForCustomer(booking);
}

/** What follows the money of one order, or of several that the same guests have paid at once. */
function endOrder(collection: Orders, outcome: Outcome): void {
  tellTrouble(collection, outcome);
  if (outcome.state === "refused")
    toast(
      outcome.isStale
        ? outcome.reason
        : tr("TPE: {{p0}}. Commande conservee en attente paiement.", { p0: outcome.reason }),
      "error",
    );
  if (outcome.state !== "booked") return;

  cookWhileSilent(collection, outcome, (order) => {
    if (!isToPrint(collection, order) || isOutsideOrder(order)) return;
    tellKitchenWord(order);
    tellOfKitchen(order);
    void printInKitchen(order);
  });

  const paid = paidBookings(outcome);
  for (const booking of paid) for (const listener of listeners) listener(booking.paid);

  const own = paid.filter((booking) => !wasPaidBefore(booking));
  const inDoubt = paid.filter(({ taken }) => taken === "perhaps here");
  const byOthers = paid.filter(({ taken }) => taken === "before");
  const { earlier } = collection;

  // Their till has opened its drawer and printed.
  if (byOthers[0])
    toast(tr("Commande #{{p0}} déjà encaissée", { p0: numbersOf({ payments: byOthers }) }), "warning", {
      link: aboutOrder(byOthers[0].order.id).link,
    });
  tellMaybePaidHere(...inDoubt);
  // Its notes came back from a copy: what it prints may be out.
  if (earlier?.isDoubted) return own.forEach((booking) => tellTicketsToCheck(booking.paid));

  // Whoever took the money in doubt, its customer has just handed cash over here, and waits for the change.
  const received = earlier ? own : [...own, ...inDoubt];
  if (received.length === 0) return;

  // The server may have booked what it is silent about, and the same cash pays for it when it is asked again.
  const covered = [...received, ...outcome.bookings.filter(isSilent)];
  // What an earlier attempt had booked itself comes back as "before": whoever pressed knows the change since then.
  giveChange(collection, covered, earlier !== undefined && own.length < paid.length);
  if (own.length === 0) return;

  const news = own.filter(({ order }) => isToPrint(collection, order) && !isCookedAnyway(order));
  const message = tr("Paiement confirme");
  toast(news.length > 0 ? withKitchenWord(message) : message, "success");
  for (const booking of news) tellOfKitchen(booking.paid);
  printPaid(collection, own, inDoubt);
}

defineCollector<OrderWork>(COLLECTOR, { end: endOrder });

export interface OrderCollection {
  order: Order;
  /** Of the same guests, who pay them with it. */
  others?: readonly Order[];
  method: CheckoutMethod;
  details?: PaymentDetails | undefined;
  cardAmount?: number;
  prints?: OrderPrints | undefined;
}

/** Takes the money of an order of the lists, then opens the drawer and prints what this till prints by itself. */
export function collectOrder({
  order: first,
  others = [],
  method,
  details,
  cardAmount = 0,
  prints,
}: OrderCollection): Promise<Outcome> {
  // What the guest before got back must not be taken for this one's while the server books.
  tellChange(0);

  // After a lost answer the order is shown as paid, and nobody presses again: the drawer and the kitchen's ticket would
  // never come.
  return collect<OrderWork>({
    collector: COLLECTOR,
    work: { prints, ...(method === "CASH" ? { given: details?.cashAmount } : {}) },
    payments: [first, ...others].map((order) => ({
      order,
      method,
      isListed: true,
      ...(details && method !== "CASH" ? { details } : {}),
    })),
    cardAmount,
    attempts: 3,
  });
}

/** The same, and fails when it is not paid after all. False when somebody else had taken the money. */
export async function takeMoney(
  order: Order,
  method: CheckoutMethod,
  details?: PaymentDetails,
  prints?: OrderPrints,
  others: readonly Order[] = [],
): Promise<boolean> {
  // A terminal that the till drives charges the complement of vouchers only: "CARD" was taken on another.
  const cardAmount = method === "MIXED" && !details?.tpeTransactionId ? cardAmountToCharge(method, details, 0) : 0;
  const outcome = await collectOrder({ order, others, method, details, cardAmount, prints });
  const bookings = outcome.state === "booked" ? outcome.bookings : [];
  const booking = bookings.find(({ state }) => state !== "paid") ?? bookings[0];
  // Its panel leads to the others no more.
  const paid = paidBookings(outcome);
  if (paid.length > 0) void tellTableRest(paid.map((each) => each.order));
  if (booking?.state !== "paid")
    throw booking?.state === "unconfirmed" ? booking.error : new Error(`Order ${order.id} is not paid`);

  return !wasPaidBefore(booking);
}
