import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { withLoyaltyBalance } from "@/core/payments/loyaltyResult";
import type { PaymentDetails, CheckoutMethod } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { isCookedAnyway, isOutsideOrder } from "@/kitchen/outside/outsideOrders";
import { collect } from "@/payments/collect/collect";
import {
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
import { shouldPrintButCannot, tellKitchenWord, withKitchenWord } from "@/register/checkout/kitchenWord";
import { type ConfirmedOrderPrints, finishConfirmedOrder, printForTable, printInKitchen } from "./confirmedOrder";

interface OrderWork {
  prints?: ConfirmedOrderPrints | undefined;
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
  import("@/register/printing/kitchenReach")
    .then(({ tellKitchenIsUnaware }) => tellKitchenIsUnaware(paid))
    .catch((error: unknown) => reportError("collectOrder:kitchen", error));
}

async function endOrder(collection: Collection<OrderWork>, outcome: Outcome): Promise<void> {
  tellTrouble(collection, outcome);
  if (outcome.state === "refused")
    toast(
      outcome.isStale
        ? outcome.reason
        : tr("TPE: {{p0}}. Commande conservee en attente paiement.", { p0: outcome.reason }),
      "error",
    );
  if (outcome.state !== "booked") return;

  const {
    work: { prints, given = 0 },
    isCooked = false,
  } = collection;
  // One from outside is printed by whichever till hears that it is paid.
  const isToPrint = (order: Order) => prints?.printKitchen !== false && (!isCooked || isOutsideOrder(order));

  cookWhileSilent(collection, outcome, (order) => {
    if (!isToPrint(order) || isOutsideOrder(order)) return;
    tellKitchenWord(order);
    tellOfKitchen(order);
    void printInKitchen(order);
  });

  const ended: PaidBooking[] = [];
  // The server may have booked what it is silent about, and the same cash pays for it when it is asked again.
  let change = outcome.bookings.reduce((rest, each) => (isSilent(each) ? rest - amountToPay(each.order) : rest), given);

  for (const booking of paidBookings(outcome)) {
    const { order, paid, taken } = booking;
    for (const listener of listeners) listener(paid);
    if (taken !== "before") change -= amountToPay(order);

    if (taken === "perhaps here") tellMaybePaidHere(booking);
    // Somebody else took the money: their till has opened its drawer and printed.
    else if (taken === "before")
      toast(tr("Commande #{{p0}} déjà encaissée", { p0: getDisplayOrderNumber(paid) }), "info");
    // Its notes came back from a copy: what it prints may be out.
    else if (collection.earlier?.isDoubted) tellTicketsToCheck(paid);
    else ended.push(booking);
  }

  const [first] = ended;
  if (!first) return;

  const news = ended.filter(({ order }) => isToPrint(order) && !isCookedAnyway(order));
  const message = tr("Paiement confirme");
  // What an earlier attempt had booked itself comes back as "before": whoever pressed knows the change since then.
  if (!collection.earlier || !paidBookings(outcome).some(wasPaidBefore)) tellChange(round2(change));
  toast(news.length > 0 ? withKitchenWord(message) : message, "success");
  for (const { paid } of news) tellOfKitchen(paid);
  if (prints?.openDrawer !== false)
    openDrawerForCash({
      method: first.method,
      details: first.details,
      orderId: first.paid.id,
      reason: `Paiement especes commande ${numbersOf(collection, orderNumberText)}`,
      context: "ordersStore:openCashDrawer",
    });

  const isTable = collection.payments.length > 1;
  if (isTable) void printForTable(ended);
  for (const { order, paid, loyalty, method, details } of ended)
    await finishConfirmedOrder(withLoyaltyBalance(paid, loyalty), method, details, {
      ...prints,
      ...(isTable ? { printReceipt: false } : {}),
      printKitchen: isToPrint(order),
    });
}

defineCollector<OrderWork>(COLLECTOR, { end: endOrder });

export interface OrderCollection {
  order: Order;
  /** Of the same guests, who pay them with it. */
  others?: readonly Order[];
  method: CheckoutMethod;
  details?: PaymentDetails | undefined;
  cardAmount?: number;
  prints?: ConfirmedOrderPrints | undefined;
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
