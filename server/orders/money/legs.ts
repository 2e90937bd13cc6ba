import { randomUUID } from "node:crypto";
import { round2 } from "@/core/lib/money";
import { isPaid } from "@/core/orders/orderActs";
import { joinSession } from "../../cash/belonging";
import { withoutTip } from "../../cash/receipts";
import { sealPayment } from "../../fiscal/journal";
import type { OrderRecord, PaymentRecord } from "../../model";
import { recordSale } from "../../stats/ledger";
import type { Desk } from "../rights/desk";

export const legsOf = (desk: Pick<Desk, "kinds" | "restaurantId">, order: Pick<OrderRecord, "id">): PaymentRecord[] =>
  desk.kinds.payments.list(desk.restaurantId, { state: order.id });

const sum = (legs: readonly PaymentRecord[], value: (leg: PaymentRecord) => number) =>
  round2(legs.reduce((total, leg) => total + value(leg), 0));

/** What was kept for the order itself, tips aside. */
export const keptFor = (legs: readonly PaymentRecord[]): number => sum(legs, withoutTip);

const takenAs =
  (kind: PaymentRecord["kind"]) =>
  (legs: readonly PaymentRecord[]): number =>
    sum(
      legs.filter((leg) => leg.kind === kind),
      (leg) => leg.amount,
    );

export const depositOf = takenAs("DEPOSIT");
export const partialOf = takenAs("TABLE_PARTIAL");

export type NewLeg = Pick<PaymentRecord, "kind" | "method" | "amount"> & Partial<PaymentRecord>;

export function bookLeg(desk: Desk, order: Pick<OrderRecord, "id" | "orderNumber">, leg: NewLeg): PaymentRecord {
  const known = legsOf(desk, order);
  const isFirst = leg.kind === "SALE" && !known.some(({ kind }) => kind === "SALE");
  const isBalance = leg.kind === "ADJUSTMENT" && leg.exchanged === undefined;
  const current = desk.order(order.id);
  const booked = desk.kinds.payments.put(desk.restaurantId, {
    tip: 0,
    userId: desk.actor?.id ?? null,
    userName: desk.actor?.name ?? null,
    at: desk.now.toISOString(),
    ...leg,
    deviceId: leg.deviceId ?? desk.deviceId ?? null,
    id: randomUUID(),
    orderId: order.id,
    orderNumber: order.orderNumber,
    ...(current.soldBefore ? { version: current.soldBefore.length } : {}),
    refundedItemIds: current.refundedItemIds ?? [],
    ...(isBalance ? { keptBefore: keptFor(known) } : {}),
  });

  sealPayment(desk.store, desk.restaurantId, booked);
  joinSession(desk.store, desk.restaurantId, booked);
  recordSale(desk.store, desk.restaurantId, booked, current, isFirst);
  return booked;
}

/**
 * Takes back what was received in advance, because the order is now booked whole. Both sides are booked on the till
 * that settles it: the one that took the advance keeps that cash in its drawer.
 */
export function releaseAdvances(
  desk: Desk,
  order: OrderRecord,
  legs: readonly PaymentRecord[],
  { deviceId, tip, toReturn }: { deviceId: string | null; tip: number; toReturn: number },
): void {
  for (const kind of ["DEPOSIT", "TABLE_PARTIAL"] as const) {
    const amount = takenAs(kind)(legs);
    if (amount === 0) continue;

    bookLeg(desk, order, { kind, method: "CASH", amount: -amount, applied: true, deviceId });
    // The customer hands over only the rest; a table's partial is part of what the confirmation lists.
    // Money beyond the price is handed back. It never counts as turnover.
    const sold = round2(amount - toReturn);
    if (kind === "DEPOSIT" && sold > 0)
      bookLeg(desk, order, { kind: "SALE", method: "CASH", amount: sold, tip: Math.min(tip, sold), deviceId });
  }
}

/** Keeps the customer's record in step with what they bought. */
export function countForCustomer(desk: Desk, customerId: string | undefined, orders: number, spent: number): void {
  const customer = customerId ? desk.kinds.customers.find(desk.restaurantId, customerId) : undefined;
  if (!customer) return;
  desk.kinds.customers.put(desk.restaurantId, {
    ...customer,
    orderCount: Math.max(0, customer.orderCount + orders),
    totalSpent: round2(Math.max(0, customer.totalSpent + spent)),
  });
}

/** The fields of an order that decide on turnover, VAT and dishes sold. */
const soldWith = ({ items, total, deliveryFee }: OrderRecord): string =>
  JSON.stringify([
    total,
    deliveryFee,
    items.map(({ productId, productName, quantity, subtotal, taxRate, taxParts, rewardAmount }) => [
      productId,
      productName,
      quantity,
      subtotal,
      taxRate,
      taxParts,
      rewardAmount,
    ]),
  ]);

/**
 * Keeps a copy of a paid order before it is changed: the reports of earlier days must go on showing what was sold then.
 */
export function keepSoldVersion(before: OrderRecord | null, after: OrderRecord): OrderRecord {
  if (!before || !isPaid(before) || !isPaid(after) || soldWith(before) === soldWith(after)) return after;

  const {
    total,
    deliveryFee,
    discountAmount,
    promoDiscountAmount,
    loyaltyDiscountAmount,
    refundedItemIds = [],
  } = before;
  // The kept copy is for reports only: none of its dishes still waits for the kitchen.
  const items = before.items.map(({ isHeld: _held, ...line }) => line);
  const { paymentLines: _lines, cashReceived: _received, cashChange: _change, ...changed } = after;

  // What was handed over for the former total does not add up to the new one: no receipt may say so.
  return {
    ...(before.total === after.total ? after : changed),
    soldBefore: [
      ...(before.soldBefore ?? []),
      { items, total, deliveryFee, discountAmount, promoDiscountAmount, loyaltyDiscountAmount, refundedItemIds },
    ],
  };
}

/** Books that the money kept for a paid order is for other dishes now, an even exchange too. */
export function bookExchange(desk: Desk, order: OrderRecord): void {
  const legs = legsOf(desk, order);
  bookLeg(desk, order, {
    kind: "ADJUSTMENT",
    method: legs.find(({ kind }) => kind === "SALE")?.method ?? "CASH",
    amount: 0,
    exchanged: keptFor(legs),
  });
}
