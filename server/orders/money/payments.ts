import { z } from "zod";
import { round2 } from "@/core/lib/money";
import { OFFLINE_PAYMENT_METHODS } from "@/core/payments/offlineSaleRules";
import { readSalesRules } from "@/pricing/salesRules/salesRules";
import { ApiError } from "../../kernel/errors";
import type { OrderRecord, OrderStatus, PaymentMethod, PaymentRecord } from "../../model";
import { businessSettings } from "../../settings/business";
import { spendCreditNote } from "./creditNotes";
import type { Desk } from "../desk";
import { earnLoyalty, undoLoyalty } from "./loyalty";
import { closePaidBill } from "../tableBills";
import { releaseSharesOf, settleSharesWith } from "./tableShares";
import { bookLeg, countForCustomer, depositOf, isPaid, legsOf, partialOf, releaseAdvances } from "./legs";

type LegMethod = PaymentRecord["method"];
const LEG_METHODS = ["CASH", "CARD", "COUNTER", "MEAL_VOUCHER", "CREDIT_NOTE"] as const satisfies readonly LegMethod[];

const amount = z.number().min(0).nullish();
const text = z.string().max(200).nullish();
const paymentDetails = z.object({
  payments: z.array(z.object({ method: z.enum(LEG_METHODS), amount: z.number().min(0) })).max(50).nullish(),
  cashAmount: amount,
  cardAmount: amount,
  voucherAmount: amount,
  complementMethod: z.enum(["CASH", "CARD"]).nullish(),
  creditNoteCode: text,
  tpeTransactionId: text,
  providerPaymentId: text,
  cardBrand: text,
  cardLast4: text,
});
type PaymentDetails = z.infer<typeof paymentDetails>;

export const confirmation = z.object({
  orderId: z.string().min(1),
  paymentMethod: z.enum([...LEG_METHODS, "MIXED"]).default("COUNTER"),
  paymentDetails: paymentDetails.nullish(),
  deviceId: text,
});
export type Confirmation = z.infer<typeof confirmation>;

/** Whether a till can take it while the server is away. */
export const isOfflinePayment = ({ paymentMethod, paymentDetails }: Confirmation): boolean =>
  paymentMethod === "MIXED" ? (paymentDetails?.payments ?? []).every(({ method }) => OFFLINE_PAYMENT_METHODS.includes(method)) : OFFLINE_PAYMENT_METHODS.includes(paymentMethod);

/** In the kitchen or served: the payment does not change where such an order stands. */
const KITCHEN_STATUSES: readonly OrderStatus[] = ["PREPARING", "READY", "COMPLETED"];

/** A table settlement spreads its legs to the cent; a few cents may be left by rounding. */
const ROUNDING_TOLERANCE = 0.05;

function requirePayable(order: OrderRecord): void {
  if (isPaid(order)) throw new ApiError(400, "ORDER_ALREADY_CONFIRMED", "Cette commande est déjà encaissée.");
  if (order.status === "CANCELLED") throw new ApiError(400, "ORDER_CANCELLED", "Cette commande est annulée.");
}

/** Opens the payment of an order at the counter. */
export function startPayment(desk: Desk, orderId: string): OrderRecord {
  const order = desk.order(orderId);
  requirePayable(order);
  return order.status === "PENDING" ? desk.save(order, { ...order, status: "AWAITING_PAYMENT" }) : order;
}

/** How the amount due was paid. */
function legsFor(method: PaymentMethod, details: PaymentDetails, due: number): Array<{ method: LegMethod; amount: number }> {
  if (method !== "MIXED") {
    const charged = method === "CARD" ? details.cardAmount : undefined;
    if (charged && Math.abs(charged - due) > ROUNDING_TOLERANCE) throw new ApiError(400, "PAYMENT_MISMATCH", "La carte a été débitée d'un autre montant que celui de la commande.");
    return [{ method, amount: due }];
  }
  const legs = (details.payments ?? []).filter((leg) => leg.amount > 0).map((leg) => ({ ...leg, amount: round2(leg.amount) }));
  const last = legs.at(-1);
  const difference = round2(due - legs.reduce((sum, leg) => sum + leg.amount, 0));
  if (!last) {
    if (due === 0) return [];
    throw new ApiError(400, "PAYMENT_MISMATCH", "Aucun paiement n'est indiqué pour cette commande.");
  }
  if (Math.abs(difference) <= ROUNDING_TOLERANCE) last.amount = round2(last.amount + difference);
  else throw new ApiError(400, "PAYMENT_MISMATCH", "Le total des paiements ne correspond pas au montant de la commande.");
  return legs;
}

/** The law caps what a meal may take of vouchers. */
function requireVoucherCap(desk: Desk, legs: ReadonlyArray<{ method: LegMethod; amount: number }>): void {
  const { mealVoucherDailyCap } = readSalesRules(desk.store.setting(desk.restaurantId, "sales-rules", {}));
  const vouchers = legs.reduce((sum, leg) => (leg.method === "MEAL_VOUCHER" ? round2(sum + leg.amount) : sum), 0);
  if (vouchers > mealVoucherDailyCap) throw new ApiError(400, "MEAL_VOUCHER_CAP", "Le montant en titres-restaurant dépasse le plafond : réglez le reste par un autre moyen.");
}

const statusOncePaid = (desk: Desk, order: OrderRecord): OrderStatus => {
  if (KITCHEN_STATUSES.includes(order.status)) return order.status;
  return businessSettings(desk.store, desk.restaurantId).features.autoPreparation ? "PREPARING" : "PAID";
};

/** Books the payment, gives the order its fiscal number, and credits the customer. */
export function confirmPayment(desk: Desk, { orderId, paymentMethod, paymentDetails, deviceId }: Confirmation) {
  const order = desk.order(orderId);
  requirePayable(order);
  if (order.status === "PENDING") throw new ApiError(400, "ORDER_NOT_READY", "Le paiement de cette commande n'est pas encore ouvert.");
  const details = paymentDetails ?? {};
  const known = legsOf(desk, order);
  const due = round2(order.total + order.tip - depositOf(known));
  const wasOffline = order.offlineBy !== undefined || order.createdAt !== order.receivedAt;
  const legs = legsFor(paymentMethod, details, due);

  if (!wasOffline) requireVoucherCap(desk, legs);

  releaseAdvances(desk, order, known, deviceId ?? null);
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
      ...(wasOffline ? { collectedAt: order.createdAt } : {}),
      ...(leg.method === "CREDIT_NOTE" && creditNoteCode ? { creditNoteCode } : {}),
      ...(leg.method === "CARD" && transactionId ? { transactionId } : {}),
      ...(leg.method === "CARD" && details.cardBrand ? { cardBrand: details.cardBrand } : {}),
      ...(leg.method === "CARD" && details.cardLast4 ? { cardLast4: details.cardLast4 } : {}),
    });
  }

  const given = paymentMethod === "CASH" ? (details.cashAmount ?? 0) : 0;
  const paid = desk.save(order, {
    ...order,
    status: statusOncePaid(desk, order),
    paymentStatus: "SUCCEEDED",
    paymentMethod: legs.length === 1 && legs[0] ? legs[0].method : paymentMethod,
    ...(given >= due && given > 0 ? { cashReceived: round2(given), cashChange: round2(given - due) } : {}),
    paidAt: desk.now.toISOString(),
    fiscalNumber: desk.store.next(desk.restaurantId, "fiscal-number"),
    isFinalized: true,
  });
  countForCustomer(desk, paid.customerId, 1, paid.total);
  const loyalty = earnLoyalty(desk, paid);
  settleSharesWith(desk, paid);
  closePaidBill(desk, paid);
  desk.trace("ORDER_FINALIZED", paid, { label: `#${paid.displayOrderNumber}`, detail: { total: paid.total, paymentMethod: paid.paymentMethod, fiscalNumber: paid.fiscalNumber } });
  if (wasOffline) desk.trace("OFFLINE_SALE_SYNCED", paid, { label: `#${paid.displayOrderNumber}` });
  return { order: paid, loyalty };
}

interface CancelOptions {
  action?: string;
  reason?: string;
  /** Its dishes were cancelled or moved one by one: the table goes on. */
  isEmptied?: boolean;
}

/** An order that will not be paid. Money already taken for it has to go back first. */
export function cancelOrder(desk: Desk, order: OrderRecord, { action = "ORDER_CANCELLED", reason, isEmptied }: CancelOptions = {}): OrderRecord {
  requirePayable(order);
  const legs = legsOf(desk, order);
  if (depositOf(legs) > 0) throw new ApiError(400, "ORDER_HAS_DEPOSIT", "Un acompte a été versé sur cette commande : rendez-le avant de l'annuler.");
  // Cash of its table goes back to the guests, or is counted again with the order that the table still pays.
  const partial = partialOf(legs);
  if (partial > 0) bookLeg(desk, order, { kind: "TABLE_PARTIAL", method: "CASH", amount: -partial });
  const cancelled = desk.save(order, { ...order, status: "CANCELLED" });
  undoLoyalty(desk, cancelled);
  if (!isEmptied) releaseSharesOf(desk, cancelled);
  desk.trace(action, cancelled, { label: `#${cancelled.displayOrderNumber}`, detail: { amount: cancelled.total, ...(reason ? { cancelReason: reason } : {}) } });
  return cancelled;
}
