import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { PaymentLeg, PaymentSelectionEntry, TableLine, TableSession } from "@/tables/store/tableData";
import { unpaidQuantity, withPaid } from "./lines";
import { buildTablePaymentRecord } from "./paymentRecords";
import { unbookedMoney, mergedSession, visitOf } from "./sessions";
import { owedOrderIds } from "./totals";

/** How a table goes on at another till without anything that either of them knew being lost. Pure. */

/** What a till did at a table after another one had gone on with it. */
export interface TableRest {
  /** Dishes that the other till has not seen. */
  items: TableLine[];
  /** Units of dishes that both have, paid here. */
  paid: PaymentSelectionEntry[];
  session: Partial<TableSession>;
  /** Cash of a guest's part that lies in this till's drawer, and that the cash book does not have; below zero what it
   * has twice. */
  cash?: number;
}

/** What the second list has more often than the first. */
export function added<T>(before: readonly T[] = [], after: readonly T[] = []): T[] {
  const known = [...before];

  return after.filter((entry) => {
    const index = known.findIndex((other) => isSameJson(other, entry));
    if (index >= 0) known.splice(index, 1);
    return index < 0;
  });
}

const sumOf = (legs: readonly PaymentLeg[]): number => round2(legs.reduce((sum, { amount }) => sum + amount, 0));
const addedIds = (before: readonly string[] = [], after: readonly string[] = []) =>
  after.filter((id) => !before.includes(id));
const grown = (before: number | undefined, after: number | undefined) =>
  Math.max(0, round2((after ?? 0) - (before ?? 0)));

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

const cashOf = (legs: readonly PaymentLeg[]): number => sumOf(legs.filter(({ method }) => method === "CASH"));

/**
 * How much of a guest's part the cash book is still to be told for this drawer. It had all that was given `before`, and
 * was told of it again when the part was paid here.
 */
export const uncountedCash = (before: TableSession, after: TableSession): number =>
  round2(
    cashOf(added(before.guestPart?.legs, after.guestPart?.legs)) -
      Math.min(cashOf(endedPart(before, after)), cashOf(added(before.pendingPayments, after.pendingPayments))),
  );

/** What of a table only this till knows, when another one went on from how it stood `before`. Null: nothing. */
export function restOf(before: TableSession, after: TableSession): TableRest | null {
  const items = newDishes(before, after);
  const paid = after.items.flatMap(({ id, paidQuantity }) => {
    const known = before.items.find((line) => line.id === id);
    const quantity = known ? paidQuantity - known.paidQuantity : 0;
    return quantity > 0 && !items.some((line) => line.id === id) ? [{ itemId: id, quantity }] : [];
  });
  const given = added(before.guestPart?.legs, after.guestPart?.legs);
  // The other till has what a guest had given by then, as the part that is paid here since.
  const pendingPayments = added(
    [...(before.pendingPayments ?? []), ...endedPart(before, after)],
    after.pendingPayments,
  );
  const orderIds = addedIds(before.backendOrderIds, after.backendOrderIds);
  if (items.length + paid.length + given.length + pendingPayments.length + orderIds.length === 0) return null;

  return {
    items,
    paid,
    session: {
      ...(after.guestPart && given.length > 0 ? { guestPart: { ...after.guestPart, legs: given } } : {}),
      pendingPayments,
      backendOrderIds: orderIds,
      confirmedBackendOrderIds: addedIds(before.confirmedBackendOrderIds, after.confirmedBackendOrderIds),
      settledLegs: added(before.settledLegs, after.settledLegs),
      paymentLog: added(before.paymentLog, after.paymentLog),
      amountPaid: grown(before.amountPaid, after.amountPaid),
      tip: grown(before.tip, after.tip),
      loyaltyShares: added(before.loyaltyShares, after.loyaltyShares),
      cancelledItems: added(before.cancelledItems, after.cancelledItems),
    },
  };
}

const blank = ({ tableId, openedAt }: TableSession): TableSession => ({
  tableId,
  openedAt,
  couverts: 0,
  items: [],
  status: "open",
});

/** A guest's money of whose part nobody knows here counts for the whole table. */
function asDeposit({ guestPart, ...more }: Partial<TableSession>): Partial<TableSession> {
  if (!guestPart) return more;
  const { legs } = guestPart;

  return {
    ...more,
    pendingPayments: [...(more.pendingPayments ?? []), ...legs],
    paymentLog: [...(more.paymentLog ?? []), buildTablePaymentRecord({ legs, receipt: "off" })],
    amountPaid: round2((more.amountPaid ?? 0) + sumOf(legs)),
  };
}

/** The guest whose part was begun here has paid it there. */
function withPartPaid(session: TableSession, paid: readonly PaymentSelectionEntry[]): TableSession {
  const { guestPart, countedCash: _counted, ...others } = session;
  if (!guestPart || !paid.some(({ itemId }) => guestPart.units[itemId])) return session;
  return { ...others, pendingPayments: [...(session.pendingPayments ?? []), ...guestPart.legs] };
}

/** The table with what its former till brought afterwards. */
export function withRest(
  session: TableSession,
  restId: string,
  { items, paid, session: more }: TableRest,
  newId: () => string,
): TableSession {
  // A dish that was still to be sent here has gone to the kitchen from there.
  const sentThere = new Set(items.filter(({ sent }) => sent).map(({ id }) => id));
  const kept = session.items.filter(({ id, sent }) => sent || !sentThere.has(id));
  const isKnownOrder = ({ backendOrderId }: TableLine) =>
    backendOrderId !== undefined && session.backendOrderIds?.includes(backendOrderId);
  const joining = items
    .filter((line) => !isKnownOrder(line))
    .map((line) => (kept.some(({ id }) => id === line.id) ? { ...line, id: newId() } : line));
  const { joinedVisits: _joined, ...merged } = mergedSession(
    { ...withPartPaid(session, paid), items: withPaid(kept, paid) },
    { ...blank(session), ...(session.guestPart ? more : asDeposit(more)), items: joining },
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
    ({ backendOrderId }) => backendOrderId === undefined || !here.backendOrderIds?.includes(backendOrderId),
  );

  // Each dish keeps its line: should the table go on elsewhere, it is known by that. The guests are the same, seated
  // twice.
  return {
    ...mergedSession(here, { ...taken, items: [] }),
    discount: here.discount ?? taken.discount ?? null,
    couverts: Math.max(here.couverts, taken.couverts),
    items: [...here.items, ...items],
    receivedRests: [...(here.receivedRests ?? []), ...(taken.receivedRests ?? [])],
  };
}

const LISTS = [
  "items",
  "backendOrderIds",
  "confirmedBackendOrderIds",
  "pendingPayments",
  "settledLegs",
  "paymentLog",
  "loyaltyShares",
  "cancelledItems",
] as const;

/** Tables that have become one here, and that another till took while they were several. */
export function together([first, ...others]: readonly [TableSession, ...TableSession[]]): TableSession {
  return others.reduce<TableSession>(
    (all, other) => ({
      ...all,
      ...Object.fromEntries(LISTS.map((list) => [list, [...(all[list] ?? []), ...(other[list] ?? [])]])),
      amountPaid: round2((all.amountPaid ?? 0) + (other.amountPaid ?? 0)),
      tip: round2((all.tip ?? 0) + (other.tip ?? 0)),
    }),
    first,
  );
}

/**
 * A table without another one that had joined it, and with which another till goes on. What was done here since stays.
 */
export function withoutJoined(session: TableSession, joined: TableSession): TableSession {
  const visit = visitOf(joined);
  const isTheirs = (line: TableLine) => joined.items.some(({ id }) => id === line.id);

  return {
    ...session,
    items: session.items.filter((line) => !isTheirs(line)),
    backendOrderIds: session.backendOrderIds?.filter((id) => !joined.backendOrderIds?.includes(id)) ?? [],
    pendingPayments: added(joined.pendingPayments, session.pendingPayments),
    settledLegs: added(joined.settledLegs, session.settledLegs),
    paymentLog: added(joined.paymentLog, session.paymentLog),
    loyaltyShares: added(joined.loyaltyShares, session.loyaltyShares),
    amountPaid: grown(joined.amountPaid, session.amountPaid),
    tip: grown(joined.tip, session.tip),
    couverts: Math.max(1, session.couverts - joined.couverts),
    joinedVisits: session.joinedVisits?.filter((id) => id !== visit) ?? [],
  };
}

/** What other tills show of an open table without having the table itself. */
export function tableSummary(session: TableSession) {
  return {
    sessionId: visitOf(session),
    joinedIds: session.joinedVisits ?? [],
    status: session.status === "bill_requested" ? ("BILL" as const) : ("OPEN" as const),
    covers: session.couverts,
    openedAt: session.openedAt,
    orderIds: owedOrderIds(session),
    taken: unbookedMoney(session),
  };
}

/** What was done here at a table that is closed by now, so that no table can take it in. */
export const restMoney = ({ session: { pendingPayments = [], settledLegs = [], guestPart } }: TableRest): number =>
  unbookedMoney({ pendingPayments: [...pendingPayments, ...(guestPart?.legs ?? [])], settledLegs });

/** Whether the staff have to settle it: there is money in the drawer, or dishes that no guest was asked to pay. */
export const isRestToSettle = (rest: TableRest): boolean =>
  restMoney(rest) > 0 || rest.items.some((line) => unpaidQuantity(line) > 0);
