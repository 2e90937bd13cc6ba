import { randomUUID } from "node:crypto";
import { round2 } from "@/core/lib/money";
import { joinSession } from "../../cash/belonging";
import { sealPayment } from "../../fiscal/journal";
import type { OrderRecord, PaymentRecord } from "../../model";
import { recordSale } from "../../stats/ledger";
import type { Desk } from "../desk";

export const legsOf = (desk: Pick<Desk, "kinds" | "restaurantId">, order: Pick<OrderRecord, "id">): PaymentRecord[] => desk.kinds.payments.list(desk.restaurantId, { state: order.id });

const sum = (legs: readonly PaymentRecord[], value: (leg: PaymentRecord) => number) => round2(legs.reduce((total, leg) => total + value(leg), 0));

/** What was kept for the order itself, tips aside. */
export const keptFor = (legs: readonly PaymentRecord[]): number => sum(legs, (leg) => leg.amount - leg.tip);

const heldAs = (kind: PaymentRecord["kind"]) => (legs: readonly PaymentRecord[]): number =>
  sum(
    legs.filter((leg) => leg.kind === kind),
    (leg) => leg.amount,
  );

export const depositOf = heldAs("DEPOSIT");
export const partialOf = heldAs("TABLE_PARTIAL");

export type NewLeg = Pick<PaymentRecord, "kind" | "method" | "amount"> & Partial<PaymentRecord>;

export function bookLeg(desk: Desk, order: Pick<OrderRecord, "id" | "orderNumber">, leg: NewLeg): PaymentRecord {
  const isFirst = leg.kind === "SALE" && !legsOf(desk, order).some(({ kind }) => kind === "SALE");
  const booked = desk.kinds.payments.put(desk.restaurantId, {
    tip: 0,
    userId: desk.actor?.id ?? null,
    at: desk.now.toISOString(),
    ...leg,
    deviceId: leg.deviceId ?? desk.deviceId ?? null,
    id: randomUUID(),
    orderId: order.id,
    orderNumber: order.orderNumber,
  });
  sealPayment(desk.store, desk.restaurantId, booked);
  joinSession(desk.store, desk.restaurantId, booked);
  recordSale(desk.store, desk.restaurantId, booked, desk.order(order.id), isFirst);
  return booked;
}

/**
 * Takes back what was received in advance, because the order is now booked whole. Both sides are booked on the till
 * that settles it: the one that took the advance keeps that cash in its drawer.
 */
export function releaseAdvances(desk: Desk, order: OrderRecord, legs: readonly PaymentRecord[], { deviceId, tip, toReturn }: { deviceId: string | null; tip: number; toReturn: number }): void {
  for (const kind of ["DEPOSIT", "TABLE_PARTIAL"] as const) {
    const amount = sum(
      legs.filter((leg) => leg.kind === kind),
      (leg) => leg.amount,
    );
    if (amount === 0) continue;
    bookLeg(desk, order, { kind, method: "CASH", amount: -amount, applied: true, deviceId });
    // The customer hands over only the rest; a table's partial is part of what the confirmation lists.
    // What is too much is handed back, and was never sold.
    const sold = round2(amount - toReturn);
    if (kind === "DEPOSIT" && sold > 0) bookLeg(desk, order, { kind: "SALE", method: "CASH", amount: sold, tip: Math.min(tip, sold), deviceId });
  }
}

export const isPaid = (order: Pick<OrderRecord, "paymentStatus">): boolean => order.paymentStatus === "SUCCEEDED";

/** Keeps the customer's record in step with what they bought. */
export function countForCustomer(desk: Desk, customerId: string | undefined, orders: number, spent: number): void {
  const customer = customerId ? desk.kinds.customers.find(desk.restaurantId, customerId) : undefined;
  if (!customer) return;
  desk.kinds.customers.put(desk.restaurantId, { ...customer, orderCount: Math.max(0, customer.orderCount + orders), totalSpent: round2(Math.max(0, customer.totalSpent + spent)) });
}
