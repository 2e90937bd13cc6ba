import { round2 } from "@/core/lib/money";
import { sumOfLegs } from "@/tables/rules/money";
import type { OrderDue } from "@/tables/rules/paymentRecords";
import type { OrderSettlement, PaymentLeg } from "@/tables/store/tableData";

const cents = (amount: number) => Math.round(amount * 100);
const amountOf = (value: number) => value / 100;
const isTaken = ({ amount }: PaymentLeg) => cents(amount) > 0;

/** What rounding may leave between the money taken and the orders. */
const TOLERANCE_CENTS = 5;

export type Allocation = { ok: true; settlements: OrderSettlement[] } | { ok: false; collected: number; due: number };

/**
 * Which money pays which order: legs and orders in their order, so that an order may take the end of one leg and the
 * start of the next.
 */
export function allocateLegsToOrders(dues: readonly OrderDue[], legs: readonly PaymentLeg[]): Allocation {
  if (dues.length === 0) return { ok: true, settlements: [] };

  const taken = legs.filter(isTaken);
  const due = dues.reduce((sum, order) => sum + cents(order.due), 0);
  const collected = taken.reduce((sum, leg) => sum + cents(leg.amount), 0);
  if (taken.length > 1 && Math.abs(collected - due) > TOLERANCE_CENTS)
    return { ok: false, collected: amountOf(collected), due: amountOf(due) };

  const last = taken.at(-1)?.method ?? "COUNTER";
  if (taken.every(({ method }) => method === last))
    return { ok: true, settlements: dues.map(({ id }) => ({ orderId: id, method: last })) };

  const pool = taken.map(({ method, amount }) => ({ method, left: cents(amount) }));
  const end = pool.at(-1);
  if (end) end.left += due - collected;
  const settlements = dues.map((order): OrderSettlement => {
    const paid = new Map<PaymentLeg["method"], number>();
    let needed = cents(order.due);

    while (needed > 0 && pool[0]) {
      const [leg] = pool;
      const part = Math.min(leg.left, needed);

      if (part > 0) {
        paid.set(leg.method, (paid.get(leg.method) ?? 0) + part);
        leg.left -= part;
        needed -= part;
      }

      if (leg.left <= 0) pool.shift();
    }

    const [first] = paid.keys();
    if (paid.size <= 1) return { orderId: order.id, method: first ?? last };

    return {
      orderId: order.id,
      method: "MIXED",
      payments: [...paid].map(([method, value]) => ({ method, amount: amountOf(value) })),
    };
  });

  return { ok: true, settlements };
}

/** The money that a paid order took. */
export const settlementPayments = ({ method, payments }: OrderSettlement, due: number): PaymentLeg[] =>
  method === "MIXED" ? (payments ?? []) : [{ method, amount: due }];

/**
 * The legs of a mixed payment, of which the last takes what the others leave. Nothing when they cannot come to this.
 */
export function fitLegsToAmount(legs: readonly PaymentLeg[], total: number): PaymentLeg[] | null {
  const last = legs.at(-1);
  if (!last || legs.length < 2) return null;

  const others = legs.slice(0, -1).map(({ method, amount }) => ({ method, amount: round2(amount) }));
  const rest = round2(total - sumOfLegs(others));

  return rest < 0 || !others.every(({ amount }) => amount > 0)
    ? null
    : [...others, { method: last.method, amount: rest }];
}
