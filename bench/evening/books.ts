import { COMPTOIR } from "../../server/demo/signIn";
import { type Kinds, kinds, type OrderRecord, type PaymentRecord } from "../../server/model";
import { loyaltyProgram } from "../../server/orders/money/loyalty";
import { startServer } from "../../server/server";
import { demoClient } from "../../server/testing/demoClient";
import { addedSince, isSold, type Sale } from "./cashier";
import { wallClock } from "./clock";
import type { Evening } from "./evening";
import { loyaltyProblems } from "./loyalty";
import { markOfOrder } from "./marks";
import { cents, centsOf, money, sum } from "./money";
import { monthProblems } from "./months";
import { passageProblems } from "./passages";
import { checkReports } from "./reports";
import { stockProblems } from "./stock";
import { tableProblems } from "./tables";
import { checkTickets, cookedProblems, type Tickets } from "./tickets";

/**
 * What an order costs that was not paid after all: without the credit note, and by the server's prices where the till
 * had old ones.
 */
function unpaidTotal({ said, due }: Sale): number {
  const total = /Total recalcule par le serveur : ([\d ]+\.\d\d) /.exec(said.join())?.[1];

  return total === undefined
    ? due + centsOf(/Avoir \S+ applique \(-([\d,]+)/.exec(said.join())?.[1] ?? "0")
    : centsOf(total);
}

/** Everything in which the cashiers, the back end, the reports and the printers do not agree. */
export async function disagreements(
  dataDir: string,
  evenings: readonly Evening[],
  tickets: Tickets,
): Promise<string[]> {
  const problems = await problemsAfter(dataDir, evenings, tickets);
  return [...problems, ...(await monthProblems(dataDir, evenings))];
}

async function problemsAfter(dataDir: string, evenings: readonly Evening[], tickets: Tickets): Promise<string[]> {
  const server = await startServer({ dataDir, port: 0, now: wallClock(dataDir) });
  const problems: string[] = [];

  try {
    const shared = kinds(server.context.store);
    const orders = shared.orders.list(COMPTOIR.id);
    const legs = shared.payments.list(COMPTOIR.id);
    const program = loyaltyProgram({ store: server.context.store, restaurantId: COMPTOIR.id });
    const parties = evenings.flatMap((evening) => evening.parties);
    checkOrders(evenings, orders, legs, problems);

    for (const evening of evenings) {
      checkTickets(evening, tickets, orders, problems);
      problems.push(
        ...cookedProblems(evening),
        ...passageProblems(evening.passages, evening.kitchenTickets, orders, legs, evening.heard),
      );
    }

    await checkReports(demoClient(server), evenings, orders, legs, problems);

    return [
      ...problems,
      ...loyaltyProblems(shared, program, orders, parties),
      ...tableProblems(parties, orders, legs),
      ...stockProblems(shared, orders),
      ...creditNoteProblems(shared, legs),
      ...reservationProblems(shared),
    ];
  } finally {
    await server.close();
  }
}

/** What each guest was asked for is what the back end has, once. */
function checkOrders(
  evenings: readonly Evening[],
  orders: readonly OrderRecord[],
  legs: readonly PaymentRecord[],
  problems: string[],
): void {
  const sales = evenings.flatMap((evening) => evening.sales);
  const parties = evenings.flatMap((evening) => evening.parties);
  const outside = evenings.flatMap((evening) => evening.outside);
  const marks = new Set(
    [...sales, ...parties, ...evenings.flatMap((evening) => evening.passages)].map(({ mark }) => mark).concat(outside),
  );
  const ordersOf = (mark: string) => orders.filter((order) => markOfOrder(order) === mark);
  const paidFor = (order: OrderRecord) => legs.filter(({ orderId, kind }) => orderId === order.id && kind !== "REFUND");
  for (const order of orders)
    if (!marks.has(markOfOrder(order)))
      problems.push(
        `Nobody sold #${order.displayOrderNumber} of ${order.source}: ${order.items.map(({ productName }) => productName).join(", ")}`,
      );
  for (const mark of outside)
    if (ordersOf(mark).length !== 1) problems.push(`${mark} has ${ordersOf(mark).length} orders`);

  for (const { mark, paid } of parties) {
    const own = ordersOf(mark);
    const booked = sum(own.flatMap(paidFor), (leg) => leg.amount);
    if (booked !== paid) problems.push(`The guests of ${mark} paid ${money(paid)}, the back end has ${money(booked)}`);
    for (const order of own)
      if (!order.isFinalized && order.status !== "CANCELLED")
        problems.push(`${mark} has left, and its #${order.displayOrderNumber} is ${order.status}`);
  }

  for (const sale of sales) {
    const [order, ...others] = ordersOf(sale.mark);
    const name = `${sale.mark} (${sale.payment} on ${sale.till}: ${sale.said.join(" / ")})`;

    if (!order || others.length > 0) {
      problems.push(`${name} has ${others.length + (order ? 1 : 0)} orders`);
      continue;
    }

    const paid = paidFor(order);
    const asked = isSold(sale)
      ? sum(paid, (leg) => (leg.method === "CREDIT_NOTE" ? 0 : leg.amount))
      : cents(order.total + order.tip);
    const due = isSold(sale) ? sale.due : unpaidTotal(sale);
    if (asked !== due && asked !== due + addedSince(sale, order))
      problems.push(`${name}: the guest owed ${money(due)}, the back end has ${money(asked)}`);
    if (isSold(sale) !== order.isFinalized) problems.push(`${name} is ${order.status}, ${order.paymentStatus}`);
    if (isSold(sale) && sum(paid, (leg) => leg.amount) !== cents(order.total + order.tip))
      problems.push(`${name}: its payments are not its total`);
  }
}

/** What is left of a credit note is what nobody has paid with. */
const creditNoteProblems = (shared: Kinds, legs: readonly PaymentRecord[]): string[] =>
  shared.creditNotes.list(COMPTOIR.id).flatMap(({ code, amount, remainingAmount }) => {
    const spent = sum(
      legs.filter(({ creditNoteCode }) => creditNoteCode === code),
      (leg) => leg.amount,
    );

    return cents(amount - remainingAmount) === spent
      ? []
      : [`${money(cents(remainingAmount))} of ${code} are left, ${money(spent)} of ${money(cents(amount))} were spent`];
  });

/** Whoever reserved came, and was seated. */
const reservationProblems = (shared: Kinds): string[] =>
  shared.reservations
    .list(COMPTOIR.id)
    .flatMap(({ customerName, status }) =>
      ["SEATED", "COMPLETED"].includes(status) ? [] : [`${customerName} sat down, and the reservation is ${status}`],
    );
