import { round2 } from "@/core/lib/money";
import type { PaymentLeg, PaymentSelectionEntry, TableOrder, TableSession } from "@/tables/store/tableData";

/**
 * What guests give at a table comes in by its `payments`, and goes out by its `orders`: the rest is in hand. What they
 * get back is a payment below zero. Whatever else is known of a table's money is worked out from these two lists. Pure.
 */

type Money = Pick<TableSession, "orders" | "payments">;

const cents = (amount: number) => Math.round(amount * 100);

export const sumOfLegs = (legs: readonly PaymentLeg[] = []): number =>
  round2(legs.reduce((sum, { amount }) => sum + amount, 0));
export const cashIn = (legs: readonly PaymentLeg[] = []): number =>
  sumOfLegs(legs.filter(({ method }) => method === "CASH"));

/** What is left of money once other money is off, means by means. */
export function withoutLegs(legs: readonly PaymentLeg[], spent: readonly PaymentLeg[]): PaymentLeg[] {
  const off = new Map<PaymentLeg["method"], number>();
  for (const { method, amount } of spent) off.set(method, (off.get(method) ?? 0) + cents(amount));

  return legs.flatMap(({ method, amount }) => {
    const part = Math.min(cents(amount), off.get(method) ?? 0);
    off.set(method, (off.get(method) ?? 0) - part);
    const left = cents(amount) - part;
    return left > 0 ? [{ method, amount: left / 100 }] : [];
  });
}

/** Money with what of it went back to the guests: legs below zero. */
export function withoutReturned(legs: readonly PaymentLeg[]): PaymentLeg[] {
  const returned = legs.flatMap(({ method, amount }) => (amount < 0 ? [{ method, amount: -amount }] : []));
  if (returned.length === 0) return [...legs];

  return withoutLegs(
    legs.filter(({ amount }) => amount > 0),
    returned,
  );
}

/** So much of this money goes back: cash as long as there is some, and none of a credit note. */
export function returnedLegs(legs: readonly PaymentLeg[], amount: number): PaymentLeg[] {
  let left = cents(amount);

  return (["CASH", "COUNTER"] as const).flatMap((method) => {
    const part = Math.min(left, cents(sumOfLegs(legs.filter((leg) => leg.method === method))));
    left -= part;
    return part > 0 ? [{ method, amount: -part / 100 }] : [];
  });
}

export const givenLegs = ({ payments }: Pick<Money, "payments">): PaymentLeg[] =>
  withoutReturned(payments.flatMap(({ legs }) => legs));

/** What is in the books, with the orders that were paid: `isWanted` of them. */
export const bookedLegs = ({ orders }: Pick<Money, "orders">, isWanted = (_order: TableOrder) => true): PaymentLeg[] =>
  orders.flatMap((order) => (order.paid && isWanted(order) ? (order.legs ?? []) : []));

/** What no paid order has. It pays for the others, or goes back to the guests. */
export const legsInHand = (session: Money): PaymentLeg[] => withoutLegs(givenLegs(session), bookedLegs(session));
export const moneyInHand = (session: Money): number => sumOfLegs(legsInHand(session));

/** The server orders of a table that are still to be paid. */
export const unpaidOrderIds = ({ orders }: Pick<Money, "orders">): string[] =>
  orders.flatMap(({ id, paid }) => (paid ? [] : [id]));
export const isOrderOf = ({ orders }: Pick<Money, "orders">, orderId: string): boolean =>
  orders.some(({ id }) => id === orderId);
export const isOrderPaid = ({ orders }: Pick<Money, "orders">, orderId: string | undefined): boolean =>
  orders.some(({ id, paid }) => id === orderId && paid !== undefined);

/** What of each line is paid: with its order, or by a guest. Nothing else says so. */
export function withPaidUnits(session: TableSession): TableSession {
  const paid = new Map<string, number>();
  for (const { itemId, quantity } of session.payments.flatMap(({ selection = [] }) => selection))
    paid.set(itemId, (paid.get(itemId) ?? 0) + quantity);

  const items = session.items.map((line) => {
    const { quantity } = line;
    const paidQuantity = isOrderPaid(session, line.backendOrderId)
      ? quantity
      : Math.min(quantity, paid.get(line.id) ?? 0);

    return paidQuantity === line.paidQuantity ? line : { ...line, paidQuantity };
  });

  return items.every((line, index) => line === session.items[index]) ? session : { ...session, items };
}

/** The cash that stands on an unpaid order. */
export const depositOn = ({ orders }: Pick<Money, "orders">, orderId: string): number =>
  sumOfLegs(orders.find(({ id, paid }) => id === orderId && !paid)?.legs);
export const cashOnOrders = ({ orders }: Pick<Money, "orders">): number =>
  sumOfLegs(orders.flatMap(({ paid, legs = [] }) => (paid ? [] : legs)));

/** What other tills have taken off its unpaid orders. A discount of the whole table takes its place. */
export const discountElsewhere = ({ orders, discount }: Pick<TableSession, "orders" | "discount">): number =>
  discount ? 0 : round2(orders.reduce((sum, order) => sum + (order.paid ? 0 : (order.discountElsewhere ?? 0)), 0));

/** How much of each euro of an order's dishes that is: it belongs to them, and to no others. */
export function reductionOf(
  { items, orders, discount }: Pick<TableSession, "items" | "orders" | "discount">,
  orderId: string | undefined,
): number {
  const reduction = discount ? 0 : (orders.find(({ id }) => id === orderId)?.discountElsewhere ?? 0);
  if (reduction === 0) return 0;

  const dishes = items.filter(({ backendOrderId }) => backendOrderId === orderId);
  return reduction / (dishes.reduce((sum, { price, quantity }) => sum + price * quantity, 0) || 1);
}

const withoutTip = (legs: readonly PaymentLeg[]): number =>
  legs.reduce((sum, { amount, tip = 0 }) => sum + amount - tip, 0);

/** What these dishes cost together when a guest paid for them. None that is gone since. */
export const worthPaid = ({ items }: Pick<TableSession, "items">, paid: readonly PaymentSelectionEntry[]): number =>
  paid.reduce((sum, { itemId, quantity, worth }) => {
    const line = items.find(({ id }) => id === itemId);
    return line ? sum + (worth ?? line.price * quantity) : sum;
  }, 0);

/** How much less than their prices that was. Whoever paid the last of a table paid what was left: no worth is noted. */
export const savedByDeals = ({ payments }: Pick<Money, "payments">): number =>
  payments
    .flatMap(({ items, selection = [] }) =>
      items.map(({ total = 0 }, index) => total - (selection[index]?.worth ?? total)),
    )
    .reduce((sum, saved) => sum + saved, 0);

/** What was paid in this way for each order's dishes. */
export function dishesPaidIn(
  method: PaymentLeg["method"],
  session: Pick<TableSession, "items" | "orders" | "payments" | "discount">,
): Readonly<Record<string, number>> {
  const paid: Record<string, number> = {};

  for (const { legs, selection = [] } of session.payments) {
    // With a discount less was given than they are worth. What was given for a dish that is gone since is for no other.
    const worth = Math.max(worthPaid(session, selection), withoutTip(legs), 0.01);
    const share = withoutTip(legs.filter((leg) => leg.method === method)) / worth;

    for (const dish of selection) {
      const orderId = session.items.find(({ id }) => id === dish.itemId)?.backendOrderId;
      if (orderId) paid[orderId] = (paid[orderId] ?? 0) + worthPaid(session, [dish]) * share;
    }
  }

  return paid;
}

/** What is in hand of a card that paid for dishes of this order. */
export function cardPaidFor(session: TableSession, orderId: string): PaymentLeg[] {
  const inHand = sumOfLegs(legsInHand(session).filter(({ method }) => method === "COUNTER"));
  const amount = round2(Math.min(inHand, dishesPaidIn("COUNTER", session)[orderId] ?? 0));
  return amount > 0 ? [{ method: "COUNTER", amount }] : [];
}

const isPaidElsewhere = ({ paid }: TableOrder) => paid !== undefined && paid !== "here";

/**
 * What of the table's card money another till has written down with an order that was paid in several ways. If it has
 * not, that is to be given back.
 */
export const cardCountedElsewhere = ({ orders }: Pick<Money, "orders">): PaymentLeg[] =>
  orders.flatMap(({ paid, legs = [] }) => (paid === "shared" ? legs.filter(({ method }) => method === "COUNTER") : []));

/** What paid orders of other tills have had of this table's money: its cash that stood on them, or its card. */
export const spentElsewhere = (session: Pick<Money, "orders">): PaymentLeg[] => bookedLegs(session, isPaidElsewhere);

/**
 * What was paid for no dish in particular makes the whole bill smaller, unless it stood on an order that was paid
 * elsewhere.
 */
export function paidAhead(session: Pick<TableSession, "items" | "orders" | "payments" | "discount">): number {
  const amounts = session.payments.filter(({ selection }) => !selection).flatMap(({ legs }) => legs);
  if (amounts.length === 0) return 0;

  const ofDishes = dishesPaidIn("CASH", session);
  const spent = session.orders
    .filter(isPaidElsewhere)
    .reduce((sum, { id, legs }) => sum + Math.max(0, cashIn(legs) - (ofDishes[id] ?? 0)), 0);

  return Math.max(0, round2(amounts.reduce((sum, { amount, tip = 0 }) => sum + amount - tip, 0) - spent));
}
