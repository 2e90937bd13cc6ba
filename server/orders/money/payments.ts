import { z } from "zod";
import { isSameAmount, round2, ROUNDING } from "@/core/lib/money";
import type { OrderAct, OrderDue } from "@/core/orders/orderActs";
import { isPaid } from "@/core/orders/orderActs";
import { OFFLINE_PAYMENT_METHODS } from "@/core/payments/offlineSaleRules";
import { readSalesRules } from "@/pricing/salesRules/salesRules";
import { isMonthClosed } from "../../fiscal/closings";
import { definedOnly } from "../../kernel/definedOnly";
import { ApiError } from "../../kernel/errors";
import type { OrderRecord, OrderStatus, PaymentMethod, PaymentRecord } from "../../model";
import { businessSettings } from "../../settings/business";
import { changeOrder, orderFor } from "../change";
import type { Desk } from "../rights/desk";
import { closeSettledBill } from "../tables/tableBills";
import { orderAnswer } from "../wire";
import { spendCreditNote } from "./creditNotes";
import { dueOf } from "./due";
import { bookLeg, countForCustomer, depositOf, legsOf, partialOf, releaseAdvances } from "./legs";
import { earnLoyalty, undoLoyalty } from "./loyalty";
import { releaseSharesOf, settleSharesWith } from "./tableShares";

type LegMethod = PaymentRecord["method"];
const LEG_METHODS = ["CASH", "CARD", "COUNTER", "MEAL_VOUCHER", "CREDIT_NOTE"] as const satisfies readonly LegMethod[];

const amount = z.number().min(0).nullish();
const text = z.string().max(200).nullish();
const paymentDetails = z.object({
  payments: z
    .array(z.object({ method: z.enum(LEG_METHODS), amount: z.number().min(0) }))
    .max(50)
    .nullish(),
  cashAmount: amount,
  cardAmount: amount,
  creditNoteCode: text,
  tpeTransactionId: text,
  providerPaymentId: text,
  cardBrand: text,
  cardLast4: text,
});

type PaymentDetails = z.infer<typeof paymentDetails>;

const terms = {
  /**
   * What the person saw is owed, tip included; below zero what they get back. A sale that was made offline says
   * nothing: its money is there.
   */
  expected: z.number().nullish(),
  /** The table at which it is paid. */
  tableId: text,
};

export const confirmation = z.object({
  orderId: z.string().min(1),
  paymentMethod: z.enum([...LEG_METHODS, "MIXED"]).default("COUNTER"),
  paymentDetails: paymentDetails.nullish(),
  deviceId: text,
  ...terms,
  /** An offline sale: when the cash session was opened in which the till made it. */
  sessionOpenedAt: z.iso
    .datetime({ offset: true })
    .transform((time) => new Date(time).toISOString())
    .nullish(),
});
export type Confirmation = z.infer<typeof confirmation>;

/** Whether a till can take it while the server is away. */
export const isOfflinePayment = ({ paymentMethod, paymentDetails }: Confirmation): boolean =>
  paymentMethod === "MIXED"
    ? (paymentDetails?.payments ?? []).every(({ method }) => OFFLINE_PAYMENT_METHODS.includes(method))
    : OFFLINE_PAYMENT_METHODS.includes(paymentMethod);

/** In the kitchen or served: the payment does not change where such an order stands. */
const KITCHEN_STATUSES: readonly OrderStatus[] = ["PREPARING", "READY", "COMPLETED"];

/** What a till says when it opens a payment. */
export const opening = z.object({
  orderId: z.string().min(1),
  deviceId: text,
  ...terms,
  /** This till is about to charge a card for it, or has ended doing so. */
  charging: z.boolean().nullish(),
});

const payActOf = ({ offlineBy }: OrderRecord): OrderAct => (offlineBy === undefined ? "pay" : "book");

/**
 * Nobody pays another sum than the one on the screen, and what is open at a table is paid there: its guests may have
 * paid a part already. Said before a card is charged, it costs nobody anything. Gives back what is owed.
 */
function requireTerms(
  desk: Desk,
  order: OrderRecord,
  { expected, tableId, deviceId }: Pick<Confirmation, "expected" | "tableId" | "deviceId">,
): OrderDue {
  const due = dueOf(desk, order);
  const { left, toReturn, payAt } = due;
  // A till that has lost the table to another one still names it.
  const isThere = payAt?.tableId === tableId && (!deviceId || payAt?.deviceId === deviceId);
  if (payAt && !isThere)
    throw new ApiError(409, "ORDER_AT_TABLE", "Cette commande est ouverte à une table : encaissez-la là-bas.", {
      order: orderAnswer(desk, order),
    });
  if (typeof expected !== "number" || isSameAmount(left - toReturn, expected)) return due;
  throw new ApiError(
    409,
    "AMOUNT_CHANGED",
    "Le montant de cette commande a changé entre-temps : rien n'a été encaissé.",
    { order: orderAnswer(desk, order) },
  );
}

function withCharging(desk: Desk, { charging: _former, ...order }: OrderRecord, isCharging: boolean): OrderRecord {
  return isCharging && desk.deviceId
    ? { ...order, charging: { deviceId: desk.deviceId, since: desk.now.toISOString() } }
    : order;
}

/** Opens the payment of an order at the counter, or that of what its change costs more. */
export function startPayment(desk: Desk, { orderId, charging, ...terms }: z.infer<typeof opening>): OrderRecord {
  const known = desk.order(orderId);
  // The till gives the order up. Another one may have taken it since: then there is nothing to undo.
  if (charging === false && known.charging?.deviceId !== desk.deviceId) return known;
  const isBalance = isPaid(known) && (dueOf(desk, known).left > 0 || charging === false);

  return changeOrder(desk, orderId, { act: isBalance ? "payBalance" : payActOf(known) }, (order) => {
    requireTerms(desk, order, terms);
    const opened: OrderRecord = order.status === "PENDING" ? { ...order, status: "AWAITING_PAYMENT" } : order;
    return typeof charging === "boolean" ? withCharging(desk, opened, charging) : opened;
  });
}

/** How the amount due was paid. */
function legsFor(
  method: PaymentMethod,
  details: PaymentDetails,
  due: number,
): Array<{ method: LegMethod; amount: number }> {
  if (method !== "MIXED") {
    const charged = method === "CARD" ? details.cardAmount : undefined;
    if (charged && Math.abs(charged - due) > ROUNDING)
      throw new ApiError(
        400,
        "PAYMENT_MISMATCH",
        "La carte a été débitée d'un autre montant que celui de la commande.",
      );
    return [{ method, amount: due }];
  }

  const legs = (details.payments ?? [])
    .filter((leg) => leg.amount > 0)
    .map((leg) => ({ ...leg, amount: round2(leg.amount) }));
  const last = legs.at(-1);
  const difference = round2(due - legs.reduce((sum, leg) => sum + leg.amount, 0));

  if (!last) {
    if (due === 0) return [];
    throw new ApiError(400, "PAYMENT_MISMATCH", "Aucun paiement n'est indiqué pour cette commande.");
  }

  if (Math.abs(difference) <= ROUNDING) last.amount = round2(last.amount + difference);
  else
    throw new ApiError(400, "PAYMENT_MISMATCH", "Le total des paiements ne correspond pas au montant de la commande.");
  return legs;
}

/** The law caps what a guest may pay in vouchers: in a shared bill each has a leg of their own. */
function requireVoucherCap(desk: Desk, legs: ReadonlyArray<{ method: LegMethod; amount: number }>): void {
  const { mealVoucherDailyCap } = readSalesRules(desk.store.setting(desk.restaurantId, "sales-rules", {}));
  if (legs.some(({ method, amount }) => method === "MEAL_VOUCHER" && amount > mealVoucherDailyCap))
    throw new ApiError(
      400,
      "MEAL_VOUCHER_CAP",
      "Le montant en titres-restaurant dépasse le plafond : réglez le reste par un autre moyen.",
    );
}

const statusOncePaid = (desk: Desk, order: OrderRecord): OrderStatus => {
  if (KITCHEN_STATUSES.includes(order.status)) return order.status;
  return businessSettings(desk.store, desk.restaurantId).features.autoPreparation ? "PREPARING" : "PAID";
};

/**
 * An offline sale counts when it was made, unless its month was closed before it arrived: what is closed never changes.
 */
const offlineMoments = (desk: Desk, madeAt: string): Pick<PaymentRecord, "soldAt"> =>
  isMonthClosed(desk.store, desk.restaurantId, new Date(madeAt)) ? {} : { soldAt: madeAt };

/** Books the payment, gives the order its fiscal number, and credits the customer. */
export function confirmPayment(
  desk: Desk,
  { orderId, paymentMethod, paymentDetails, deviceId, sessionOpenedAt, ...terms }: Confirmation,
) {
  const order = orderFor(desk, orderId, { act: payActOf(desk.order(orderId)) });
  if (order.status === "PENDING")
    throw new ApiError(400, "ORDER_NOT_READY", "Le paiement de cette commande n'est pas encore ouvert.");

  const { left: due, toReturn } = requireTerms(desk, order, { ...terms, deviceId });
  const details = paymentDetails ?? {};
  const known = legsOf(desk, order);
  const wasOffline = order.offlineBy !== undefined || order.createdAt !== order.receivedAt;
  const legs = legsFor(paymentMethod, details, due);

  if (!wasOffline) requireVoucherCap(desk, legs);

  const creditNoteCode = details.creditNoteCode ?? undefined;
  let tipLeft = order.tip;

  // The tip goes with the last money handed over: what comes before it pays for the meal.
  for (const leg of legs.toReversed()) {
    const tip = round2(Math.min(tipLeft, leg.amount));
    tipLeft = round2(tipLeft - tip);
    if (leg.method === "CREDIT_NOTE") spendCreditNote(desk, creditNoteCode, leg.amount, order);
    const transactionId = details.tpeTransactionId ?? details.providerPaymentId;
    bookLeg(desk, order, {
      kind: "SALE",
      ...leg,
      tip,
      deviceId: deviceId ?? null,
      ...(wasOffline
        ? {
            collectedAt: order.createdAt,
            ...offlineMoments(desk, order.createdAt),
            ...definedOnly({ sessionOpenedAt: sessionOpenedAt ?? undefined }),
          }
        : {}),
      ...(leg.method === "CREDIT_NOTE" && creditNoteCode ? { creditNoteCode } : {}),
      ...(leg.method === "CARD" && transactionId ? { transactionId } : {}),
      ...(leg.method === "CARD" && details.cardBrand ? { cardBrand: details.cardBrand } : {}),
      ...(leg.method === "CARD" && details.cardLast4 ? { cardLast4: details.cardLast4 } : {}),
    });
  }

  // What was taken in advance pays for the rest, and for the tip when the last money did not reach that far.
  releaseAdvances(desk, order, known, { deviceId: deviceId ?? null, tip: tipLeft, toReturn });

  // For the receipt, also when it is printed again. Without the advance it would show less money than the order cost.
  const advance = round2(depositOf(known) - toReturn);
  const paymentLines = [
    ...(advance > 0 ? [{ method: "CASH" as const, amount: advance }] : []),
    ...legs.filter(({ amount }) => amount > 0),
  ];
  const given = paymentMethod === "CASH" ? (details.cashAmount ?? 0) : 0;
  const trace = (after: OrderRecord) => ({
    action: "ORDER_FINALIZED",
    label: `#${after.displayOrderNumber}`,
    detail: {
      total: after.total,
      paymentMethod: after.paymentMethod,
      fiscalNumber: after.fiscalNumber,
      ...(toReturn > 0 ? { returned: toReturn } : {}),
    },
  });
  const paid = changeOrder(desk, orderId, { act: payActOf(order), trace }, ({ charging: _charging, ...now }) => ({
    ...now,
    status: statusOncePaid(desk, order),
    paymentStatus: "SUCCEEDED",
    paymentMethod: legs.length === 1 && legs[0] ? legs[0].method : paymentMethod,
    ...(paymentLines.length > 1 ? { paymentLines } : {}),
    ...(given >= due && given > 0 ? { cashReceived: round2(given), cashChange: round2(given - due) } : {}),
    paidAt: desk.now.toISOString(),
    fiscalNumber: desk.store.next(desk.restaurantId, "fiscal-number"),
    isFinalized: true,
  }));

  countForCustomer(desk, paid.customerId, 1, paid.total);
  const loyalty = earnLoyalty(desk, paid);
  settleSharesWith(desk, paid);
  closeSettledBill(desk, paid);
  if (wasOffline) desk.trace("OFFLINE_SALE_SYNCED", paid, { label: `#${paid.displayOrderNumber}` });
  return { order: paid, loyalty };
}

interface CancelOptions {
  action?: string | undefined;
  reason?: string | undefined;
}

/** An order that will not be paid. Money already taken for it has to go back first. */
export function cancelOrder(
  desk: Desk,
  orderId: string | undefined,
  { action, reason }: CancelOptions = {},
): OrderRecord {
  const cancelled = endUnpaid(desk, orderId, "cancel", { action, reason });
  releaseSharesOf(desk, cancelled);
  return cancelled;
}

/** Its dishes were cancelled or moved one by one: the table goes on. */
export const emptyOrder = (
  desk: Desk,
  orderId: string,
  act: "voidItem" | "moveItem",
  reason: string,
  left: Pick<OrderRecord, "movedTo"> = {},
): OrderRecord => endUnpaid(desk, orderId, act, { reason }, left);

function endUnpaid(
  desk: Desk,
  orderId: string | undefined,
  act: OrderAct,
  { action = "ORDER_CANCELLED", reason }: CancelOptions,
  left: Pick<OrderRecord, "movedTo"> = {},
): OrderRecord {
  const order = orderFor(desk, orderId, { act });
  const legs = legsOf(desk, order);
  if (depositOf(legs) > 0)
    throw new ApiError(
      400,
      "ORDER_HAS_DEPOSIT",
      "Un acompte a été versé sur cette commande : rendez-le avant de l'annuler.",
    );

  // Cash of its table goes back to the guests, or is counted again with the order that the table still pays.
  const partial = partialOf(legs);
  if (partial > 0) bookLeg(desk, order, { kind: "TABLE_PARTIAL", method: "CASH", amount: -partial });
  const trace = (after: OrderRecord) => ({
    action,
    label: `#${after.displayOrderNumber}`,
    detail: { amount: after.total, ...(reason ? { cancelReason: reason } : {}) },
  });
  const cancelled = changeOrder(desk, orderId, { act, trace, reason }, (now) => ({
    ...now,
    ...left,
    status: "CANCELLED",
  }));

  undoLoyalty(desk, cancelled);
  return cancelled;
}
