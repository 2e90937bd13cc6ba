import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { PaymentLeg, TableLine, TableSession } from "@/tables/store/tableData";
import { unpaidQuantity } from "./lines";
import { cashIn, givenLegs, isOrderOf, moneyInHand, unpaidOrderIds } from "./money";
import { buildTablePaymentRecord } from "./paymentRecords";
import { mergedSession, openedSession, visitOf } from "./sessions";
import { givenTip } from "./tips";

/** How a table goes on at another till without anything that either of them knew being lost. Pure. */

/** What a till did at a table after another one had gone on with it. */
export interface TableRest {
  /** Dishes that the other till has not seen. */
  items: TableLine[];
  session: Partial<TableSession>;
  /** Cash of a guest's part that lies in this till's drawer, and that the cash book does not have; below zero what it
   * has twice. */
  cash?: number;
}

type Legs = readonly PaymentLeg[];

/** What the second list has more often than the first. */
export function added(before: Legs = [], after: Legs = []): PaymentLeg[] {
  const known = [...before];

  return after.filter(({ method, amount }) => {
    const index = known.findIndex((other) => other.method === method && other.amount === amount);
    if (index >= 0) known.splice(index, 1);
    return index < 0;
  });
}

const addedById = <T extends { id: string }>(before: readonly T[] = [], after: readonly T[] = []): T[] =>
  after.filter(({ id }) => !before.some((known) => known.id === id));

/** What was written into the lists of a table since it stood as `before`. */
const since = (before: TableSession, after: TableSession) => ({
  orders: after.orders.filter((order) => !before.orders.some((known) => isSameJson(known, order))),
  payments: addedById(before.payments, after.payments),
  loyaltyShares: addedById(before.loyaltyShares, after.loyaltyShares),
  cancelledItems: addedById(before.cancelledItems, after.cancelledItems),
  tip: Math.max(0, round2((after.tip ?? 0) - (before.tip ?? 0))),
});

/** The dishes that this till added, ordered, or took more of. */
function newDishes(before: TableSession, after: TableSession): TableLine[] {
  return after.items.flatMap((line) => {
    const known = before.items.find(({ id }) => id === line.id);
    if (!known || (line.sent && !known.sent)) return [line];
    const more = line.sent ? 0 : line.quantity - known.quantity;
    return more > 0 ? [{ ...line, id: `${line.id}+`, quantity: more, paidQuantity: 0 }] : [];
  });
}

/** What a guest had given of a part that was not paid before, and is no longer open. */
const endedPart = (before: TableSession, after: TableSession): PaymentLeg[] =>
  added(after.guestPart?.legs, before.guestPart?.legs);

/**
 * How much of a guest's part the cash book is still to be told for this drawer. It had all that was given `before`, and
 * was told of it again when the part was paid here.
 */
export const uncountedCash = (before: TableSession, after: TableSession): number =>
  round2(
    cashIn(added(before.guestPart?.legs, after.guestPart?.legs)) -
      Math.min(cashIn(endedPart(before, after)), cashIn(givenLegs(since(before, after)))),
  );

/** What of a table only this till knows, when another one went on from how it stood `before`. Null: nothing. */
export function restOf(before: TableSession, after: TableSession): TableRest | null {
  const items = newDishes(before, after);
  const given = added(before.guestPart?.legs, after.guestPart?.legs);
  const news = since(before, after);
  if (items.length + given.length + news.payments.length + news.orders.length === 0) return null;

  const [first, ...others] = news.payments;

  return {
    items,
    session: {
      ...news,
      ...(after.guestPart && given.length > 0 ? { guestPart: { ...after.guestPart, legs: given } } : {}),
      // The other till has what this guest had given by then, as the part that is paid here since.
      payments: first ? [{ ...first, legs: added(endedPart(before, after), first.legs) }, ...others] : [],
    },
  };
}

/** A guest's money of whose part nobody knows here counts for the whole table. */
const asDeposit = ({ guestPart, payments = [], ...more }: Partial<TableSession>): Partial<TableSession> => ({
  ...more,
  payments: guestPart ? [...payments, buildTablePaymentRecord({ legs: guestPart.legs })] : payments,
});

/** The table with what its former till brought afterwards. */
export function withRest(
  session: TableSession,
  restId: string,
  { items, session: told }: TableRest,
  newId: () => string,
): TableSession {
  // A dish that was still to be sent here has gone to the kitchen from there.
  const sentThere = new Set(items.filter(({ sent }) => sent).map(({ id }) => id));
  const kept = session.items.filter(({ id, sent }) => sent || !sentThere.has(id));
  const joining = items
    .filter(({ backendOrderId }) => backendOrderId === undefined || !isOrderOf(session, backendOrderId))
    .map((line) => (kept.some(({ id }) => id === line.id) ? { ...line, id: newId() } : line));
  const { guestPart, ...others } = session;
  const { payments = [], ...more } = guestPart ? told : asDeposit(told);
  // The guest whose part was begun here has paid it there: what they gave here belongs to that payment.
  const theirs = payments.find(({ selection = [] }) => selection.some(({ itemId }) => guestPart?.units[itemId]));
  const { joinedVisits: _joined, ...merged } = mergedSession(
    { ...(theirs ? others : session), items: kept },
    {
      ...openedSession(session.tableId, 0, session.openedAt, null),
      ...more,
      payments: payments.map((payment) =>
        payment === theirs ? { ...payment, legs: [...(guestPart?.legs ?? []), ...payment.legs] } : payment,
      ),
      items: joining,
    },
  );

  return {
    ...merged,
    // It is these guests', whatever else they turn out to have ordered.
    discount: session.discount ?? null,
    ...(session.joinedVisits ? { joinedVisits: session.joinedVisits } : {}),
    receivedRests: [...(session.receivedRests ?? []), restId],
  };
}

/**
 * A table that comes from another till to one that is open here: the dishes that both took from the same order are
 * there once.
 */
export function withTakenTable(here: TableSession, taken: TableSession): TableSession {
  const items = taken.items.filter(
    ({ backendOrderId }) => backendOrderId === undefined || !isOrderOf(here, backendOrderId),
  );

  // Each dish keeps its line: should the table go on elsewhere, it is known by that. The guests are the same, seated
  // twice.
  return {
    ...mergedSession(here, { ...taken, items: [] }),
    discount: here.discount ?? taken.discount ?? null,
    couverts: Math.max(here.couverts, taken.couverts),
    items: [...here.items, ...items],
  };
}

/** Tables that have become one here, and that another till took while they were several. */
export const together = ([first, ...others]: readonly [TableSession, ...TableSession[]]): TableSession =>
  others.reduce(mergedSession, first);

/**
 * A table without another one that had joined it, and with which another till goes on. What was done here since stays.
 */
export function withoutJoined({ guestPart, ...session }: TableSession, joined: TableSession): TableSession {
  const visit = visitOf(joined);
  // What their guest has half handed over goes with them.
  const legs = added(joined.guestPart?.legs, guestPart?.legs);

  return {
    ...session,
    ...since(joined, session),
    ...(guestPart && legs.length > 0 ? { guestPart: { ...guestPart, legs } } : {}),
    items: session.items.filter(({ id }) => !joined.items.some((line) => line.id === id)),
    couverts: Math.max(1, session.couverts - joined.couverts),
    joinedVisits: session.joinedVisits?.filter((id) => id !== visit) ?? [],
  };
}

/** What other tills show of an open table without having the table itself. */
export function tableSummary(session: TableSession) {
  return {
    sessionId: visitOf(session),
    joinedIds: session.joinedVisits ?? [],
    status: session.billRequestedAt ? ("BILL" as const) : ("OPEN" as const),
    covers: session.couverts,
    openedAt: session.openedAt,
    orderIds: unpaidOrderIds(session),
    // A tip is on no order before the table is settled, and pays for no dish. That of the waiters' app is.
    taken: Math.max(0, round2(moneyInHand(session) - (session.tipFromApp ? 0 : givenTip(session)))),
  };
}

/** What was done here at a table that is closed by now, so that no table can take it in. */
export function restMoney({ session }: TableRest): number {
  const { orders = [], payments = [] } = asDeposit(session);
  return moneyInHand({ orders, payments });
}

/** Whether the staff have to settle it: there is money in the drawer, or dishes that no guest was asked to pay. */
export const isRestToSettle = (rest: TableRest): boolean =>
  restMoney(rest) > 0 || rest.items.some((line) => unpaidQuantity(line) > 0);
