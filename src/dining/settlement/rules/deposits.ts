import { isLess, round2 } from "@/core/lib/money";
import { depositOn, dishesPaidIn, withoutLegs } from "@/tables/rules/money";
import type { OrderDue } from "@/tables/rules/paymentRecords";
import type { OrderSettlement, PaymentLeg, TableSession } from "@/tables/store/tableData";
import { type Allocation, allocateLegsToOrders } from "./legs";

/** A table's cash as deposits on its orders: every till of a plain server then asks for the rest alone. Pure. */

export interface Deposit {
  orderId: string;
  amount: number;
}

export interface SpreadDeposits {
  deposits: Deposit[];
  leftover: number;
}

/** Keeps cash on unpaid orders. On each of them something stays to be paid, or it would be settled. */
export function spreadCashDeposits(cash: number, dues: ReadonlyArray<{ id: string; due: number }>): SpreadDeposits {
  let leftover = round2(cash);
  const deposits = dues.flatMap(({ id, due }) => {
    const amount = round2(Math.min(leftover, due - 0.01));
    if (amount <= 0) return [];
    leftover = round2(leftover - amount);
    return [{ orderId: id, amount }];
  });

  return { deposits, leftover };
}

/**
 * What is over of a table's cash because each of its orders keeps a cent to be paid. It stays with the table, which
 * settles that order: on the order of another guest, it would keep their dishes from being cancelled or moved.
 */
export const areLastCents = (cash: number, orders: number): boolean => !isLess(0.01 * orders, cash);

/**
 * The same, on the orders of the dishes that were paid first, with what of the cash is a `tip`: whoever pays one of the
 * table's orders elsewhere is asked for what nobody has paid of it.
 */
export function spreadTableCash(
  cash: number,
  dues: readonly OrderDue[],
  session: Pick<TableSession, "items" | "orders" | "payments" | "discount">,
): Deposit[] {
  const paid = dishesPaidIn("CASH", session);
  const ofDishes = dues.map(({ id, due, tip }) => ({
    id,
    due: Math.min(due, round2((paid[id] ?? 0) + tip - depositOn(session, id)) + 0.01),
  }));
  const first = spreadCashDeposits(cash, ofDishes);
  const amountOn = (orderId: string, deposits: readonly Deposit[]) =>
    deposits.find((deposit) => deposit.orderId === orderId)?.amount ?? 0;
  const rests = dues
    .map(({ id, due }) => ({ id, due: round2(due - amountOn(id, first.deposits)) }))
    .sort((a, b) => b.due - a.due);
  const second = spreadCashDeposits(areLastCents(first.leftover, dues.length) ? 0 : first.leftover, rests);

  return dues.flatMap(({ id }) => {
    const amount = round2(amountOn(id, first.deposits) + amountOn(id, second.deposits));
    return amount > 0 ? [{ orderId: id, amount }] : [];
  });
}

export interface PlannedPayment {
  allocation: Allocation;
  /** What is asked for each order beside its deposit. */
  dues: OrderDue[];
  /** The orders whose deposit has to be given back first: its cash is among what pays them. */
  returned: string[];
}

/** A plain server takes a deposit off what is paid by one of these, and off no payment that names its sums. */
const PAYS_REST: readonly PaymentLeg["method"][] = ["CASH", "COUNTER"];

/**
 * Which money pays which order, when some of the cash stands on them already. `isBack`: the guests get some of it back.
 */
export function allocateBesideDeposits(
  dues: readonly OrderDue[],
  legs: readonly PaymentLeg[],
  deposits: Readonly<Record<string, number>>,
  isBack: boolean,
): PlannedPayment {
  return allocate(dues, legs, deposits, isBack ? dues.flatMap(({ id }) => (deposits[id] ? [id] : [])) : []);
}

/**
 * An order that was paid in part by card, and otherwise in cash: all the cash goes on it, and the card pays the rest.
 * Taking a deposit back needs a right that few have.
 */
function besideMoreCash(settlement: OrderSettlement, deposit: number): { settlement: OrderSettlement; cash: number } {
  const { orderId, method, payments = [] } = settlement;
  const cash = payments.find((leg) => leg.method === "CASH")?.amount ?? 0;
  const isOnlyCard = method === "MIXED" && payments.every((leg) => PAYS_REST.includes(leg.method));

  return deposit > 0 && isOnlyCard && cash > 0
    ? { settlement: { orderId, method: "COUNTER", deposit: round2(deposit + cash) }, cash }
    : { settlement, cash: 0 };
}

function allocate(
  dues: readonly OrderDue[],
  legs: readonly PaymentLeg[],
  deposits: Readonly<Record<string, number>>,
  returned: string[],
): PlannedPayment {
  const held = (id: string) => (returned.includes(id) ? 0 : (deposits[id] ?? 0));
  const rests = dues.map((order) => ({ ...order, due: round2(order.due - held(order.id)) }));
  const kept = round2(dues.reduce((sum, { id }) => sum + held(id), 0));
  const allocation = allocateLegsToOrders(rests, withoutLegs(legs, [{ method: "CASH", amount: kept }]));
  if (!allocation.ok) return { allocation, dues: rests, returned };

  const planned = allocation.settlements.map((settlement, index) => {
    const { orderId } = settlement;
    // Its deposit has paid all of it, as every till would say.
    if (held(orderId) > 0 && rests[index]?.due === 0)
      return { settlement: { orderId, method: "CASH" as const }, cash: 0 };
    return besideMoreCash(settlement, held(orderId));
  });
  const refused = planned.find(
    ({ settlement: { orderId, method } }, index) =>
      held(orderId) > 0 && !((rests[index]?.due ?? 0) >= 0 && PAYS_REST.includes(method)),
  );

  return refused
    ? allocate(dues, legs, deposits, [...returned, refused.settlement.orderId])
    : {
        allocation: { ok: true, settlements: planned.map(({ settlement }) => settlement) },
        dues: rests.map((order, index) => ({ ...order, due: round2(order.due - (planned[index]?.cash ?? 0)) })),
        returned,
      };
}
