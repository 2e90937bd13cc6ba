import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { askAdditions } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { isUnreadable, mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import {
  fetchOrder,
  type GivenBack,
  type Refund,
  refundOrder,
  unansweredRefunds,
} from "@/core/orders/service/orderService";
import { fetchOrderTrace } from "@/core/orders/service/orderTrace";
import { refundSince } from "@/core/orders/service/tracedRefunds";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, tr } from "@/i18n";
import { takeBackHere } from "@/kitchen/outside/cancelledOutside";
import { isOutsideOrder } from "@/kitchen/outside/outsideOrders";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { returnedPointsText } from "../detail/orderTexts";
import { mayHaveAdvance } from "./paidWays";
import { readDrawer, refundedCash } from "./refundedCash";

const TEXTS: Readonly<Record<string, (amount: string) => string>> = {
  CASH: (p0) => tr("{{p0}} à rendre en espèces", { p0 }),
  CARD: (p0) => tr("{{p0}} à rendre sur la carte depuis le TPE", { p0 }),
  COUNTER: (p0) => tr("{{p0}} à rendre depuis le TPE externe", { p0 }),
  MEAL_VOUCHER: (p0) => tr("{{p0}} à rendre en titres-restaurant", { p0 }),
  CREDIT_NOTE: (p0) => tr("{{p0}} remis sur l'avoir du client", { p0 }),
  MIXED: (p0) => tr("{{p0}} à rendre comme il a été payé, mais pas en espèces", { p0 }),
};

/** `isPaidOutside`: at a kiosk, on the web or with a delivery service. The terminal beside the till never had it. */
type PaidOrder = Order & { isPaidOutside?: boolean };

const wayBackText = ({ isPaidOutside }: PaidOrder, { method, amount }: GivenBack): string | undefined => {
  const isElsewhere = isPaidOutside && ["CARD", "COUNTER"].includes(method);
  return (TEXTS[isElsewhere ? "MIXED" : method] ?? TEXTS.COUNTER)?.(formatMoney(amount));
};

const refundedText = (amount: number): string => tr("Remboursement de {{p0}} effectue", { p0: formatMoney(amount) });

/**
 * The order of a plain server names its first payment alone, whichever way a dish was paid that was added afterwards:
 * only its history tells of that one. Where that cannot be read, the order is taken at its word. No order says whether
 * its customer has paid at the counter what was ordered elsewhere: then the history names who took the money.
 */
async function asPaid(order: Order): Promise<PaidOrder> {
  const isPlain = !(await askAdditions());
  if (!isPlain && !isOutsideOrder(order)) return order;

  const trace = await fetchOrderTrace(order.id).catch((error: unknown) =>
    isUnreadable(error) ? [] : Promise.reject(error),
  );
  const sale = trace.find(({ action }) => action === "ORDER_FINALIZED");
  const hasBalance = trace.some(
    ({ action, at, detail }) =>
      action === "ORDER_ADJUSTMENT" && sale && Date.parse(at) > Date.parse(sale.at) && toNumber(detail?.delta) > 0,
  );

  return {
    ...order,
    ...(isPlain && hasBalance ? { paymentMethod: "MIXED" } : {}),
    isPaidOutside: isOutsideOrder(order) && !sale?.by,
  };
}

/**
 * How the customer gets the money. A plain server only says how the order was paid; nothing where that was in several
 * ways, or with a credit note.
 */
function waysBack({ paymentMethod }: Order, { refundAmount, returned }: Refund): GivenBack[] | undefined {
  if (returned) return returned;
  const isKnown = paymentMethod && ["CASH", "CARD", "COUNTER", "MEAL_VOUCHER"].includes(paymentMethod);
  return isKnown ? [{ method: paymentMethod, amount: refundAmount }] : undefined;
}

/**
 * A plain server chooses how much of a refund it books in cash: another sum out of the drawer would be missing in the
 * evening, or too much. It does not say so, but its figures of the drawer do.
 */
async function refundAsBooked(order: Order, itemIds: string[] | undefined): Promise<Refund> {
  const { paymentMethod } = order;
  const isUnsure = paymentMethod === "MIXED" || mayHaveAdvance(order);
  const before = isUnsure && !(await askAdditions()) ? await readDrawer() : undefined;
  const refund = await takeBackHere(order, () => refundOrder(order.id, undefined, itemIds), itemIds);
  const cash = before && refundedCash(refund.refundAmount, before, await readDrawer());
  if (cash === undefined || !paymentMethod) return refund;

  const ways = [
    { method: "CASH", amount: cash },
    { method: paymentMethod, amount: round2(refund.refundAmount - cash) },
  ];

  return { ...refund, returned: ways.filter(({ amount }) => amount > 0) };
}

function refundText(order: PaidOrder, refund: Refund): string {
  const ways = waysBack(order, refund);

  if (ways) {
    const text = ways.map((way) => wayBackText(order, way)).join(" · ");
    return !refund.returned && mayHaveAdvance(order) ? `${text}. ${tr("Un acompte se rend en espèces.")}` : text;
  }

  return order.paymentMethod === "MIXED"
    ? `${refundedText(refund.refundAmount)}. ${tr("Commande payée de plusieurs façons : rendez l'argent comme il a été reçu.")}`
    : refundedText(refund.refundAmount);
}

/** Whoever has to open it by a cash movement would book the money out a second time. */
function openDrawerForRefund(order: Order, refund: Refund): void {
  const ways = waysBack(order, refund);
  // Of several ways, cash may be one.
  const isCash = ways ? ways.some(({ method }) => method === "CASH") : order.paymentMethod === "MIXED";
  if (!isCash && (refund.returned || !mayHaveAdvance(order))) return;
  openDrawerForCash({
    method: "CASH",
    orderId: order.id,
    reason: `Remboursement commande ${orderNumberText(order)}`,
    context: "orderRefund:openCashDrawer",
  });
}

/** Read an hour later, it has to lead to the order whose money it speaks of. */
const aboutRefund = ({ id }: Order) => ({ ...aboutOrder(id), about: `refund:${id}`, untilPressed: true });

/** A refund is written down by the till and given by people: says by whom and how, and opens the drawer for cash. */
function tellRefund(order: PaidOrder, refund: Refund): void {
  const { refundAmount, returnedPoints = 0 } = refund;
  if (returnedPoints > 0) toast(returnedPointsText(order, returnedPoints), "success");
  // A dish that points had paid.
  if (refundAmount === 0 && returnedPoints > 0) return;
  // It had cost nothing.
  if (refundAmount === 0) return toast(tr("Commande annulée"), "info");

  const ways = waysBack(order, refund);
  // Nobody has given that money yet: the message waits until somebody has noted it.
  const isLeftToPeople = ways
    ? ways.some(({ method }) => ["CARD", "COUNTER", "MIXED"].includes(method))
    : order.paymentMethod === "MIXED";

  toast(
    refundText(order, refund),
    isLeftToPeople ? "warning" : "success",
    isLeftToPeople ? aboutRefund(order) : undefined,
  );
  openDrawerForRefund(order, refund);
}

/** The orders that somebody is giving back at this moment. */
const underWay = new Set<string>();

/** Gives back the whole order, or only the lines named, and says how the customer gets the money. */
export async function giveBack(order: Order, itemIds?: string[]): Promise<void> {
  underWay.add(order.id);

  try {
    const paid = await asPaid(order);
    tellRefund(paid, await refundAsBooked(paid, itemIds));
  } finally {
    underWay.delete(order.id);
  }
}

type UnansweredRefund = ReturnType<typeof unansweredRefunds>[number];

/** Our back end answers the same request as it did the first time. */
async function askAgain(order: Order, { itemIds, forget }: UnansweredRefund): Promise<void> {
  const { paymentStatus, refundedItemIds = [] } = order;
  if (paymentStatus !== "REFUNDED" && (itemIds.length === 0 || itemIds.some((id) => !refundedItemIds.includes(id))))
    return;
  await giveBack(order, itemIds).catch((error: unknown) => {
    // A colleague was first.
    if (!mayHaveBeenDone(error)) forget();
  });
}

/**
 * A plain server is only read. Its order may not show the refund, so the message waits: whoever missed it would ask
 * again.
 */
async function lookUp(order: Order, { before, forget }: UnansweredRefund): Promise<void> {
  const tell = (p1: string) =>
    toast(tr("Commande #{{p0}} : {{p1}}", { p0: getDisplayOrderNumber(order), p1 }), "warning", aboutRefund(order));

  try {
    if (!before) throw new OutcomeUnknown();

    const refund = await refundSince(order.id, before);
    if (!refund) return;

    const paid = await asPaid(order);
    tell(refundText(paid, refund));
    openDrawerForRefund(paid, refund);
  } catch (error) {
    if (readFailure(error).kind !== "refused") throw error;
    tell(tr("le serveur n'a pas répondu au remboursement. Vérifiez s'il a été fait avant de recommencer."));
  }

  forget();
}

/**
 * The server gave an order back, and its answer never came: the order shows it, and nobody knows that the customer is
 * still to get the money. What the server never heard of stays undone: whoever asked for it was told so.
 */
export async function tellUnheardRefunds(): Promise<void> {
  for (const refund of unansweredRefunds()) {
    if (underWay.has(refund.orderId)) continue;
    const order = await fetchOrder(refund.orderId);
    await ((await askAdditions()) ? askAgain : lookUp)(order, refund);
  }
}
