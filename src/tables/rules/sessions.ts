import { definedOnly } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { FloorTable } from "@/tables/store/floorData";
import type {
  CancelledItem,
  ClosedTableSession,
  GuestPart,
  PaymentLeg,
  TableLine,
  TableSession,
} from "@/tables/store/tableData";
import { mergeHandoffs } from "./events";
import { joinOrderNotes, mergeLineLists, withoutUnits } from "./lines";
import { mergeSessionDiscounts } from "./sessionDiscounts";

/** Opening, moving, merging and splitting tables. Pure: each answer is a new state, and null where it is refused. */

export type Sessions = Readonly<Record<string, TableSession>>;
export type Staff = { id: string; name: string };

export const openedSession = (
  tableId: string,
  couverts: number,
  openedAt: string,
  staff: Staff | null,
): TableSession => ({
  tableId,
  couverts,
  items: [],
  openedAt,
  status: "open",
  ...(staff ? { servedBy: staff } : {}),
});

/** The id of the guests' visit. It stays the same when they change to another table or another till. */
export const visitOf = ({
  visitId,
  tableId,
  openedAt,
}: Pick<TableSession, "visitId" | "tableId" | "openedAt">): string => visitId ?? `${tableId}@${openedAt}`;

export function withoutSession(sessions: Sessions, tableId: string): Record<string, TableSession> {
  const { [tableId]: _gone, ...others } = sessions;
  return others;
}

export const closedSessionEntry = (
  session: TableSession,
  table: Pick<FloorTable, "name"> | undefined,
  closeReason: ClosedTableSession["closeReason"],
  { id, closedAt }: { id: string; closedAt: string },
): ClosedTableSession => ({
  id,
  tableId: session.tableId,
  tableName: table?.name ?? session.tableId,
  couverts: session.couverts,
  openedAt: session.openedAt,
  closedAt,
  closeReason,
  itemCount: session.items.reduce((sum, { quantity }) => sum + quantity, 0),
  revenue: session.items.reduce((sum, { price, paidQuantity }) => sum + price * paidQuantity, 0),
});

/** What the kitchen has of a table stays under that table's name there. */
const withTicketTable = (line: TableLine, { tableId }: TableSession): TableLine =>
  line.sent ? { ...line, ticketTableId: line.ticketTableId ?? tableId } : line;

/** What is noted for the kitchen goes with the dishes that are still to be sent: it is not for the other table's. */
const withKitchenNote = (line: TableLine, { kitchenNote }: TableSession): TableLine =>
  line.sent || !kitchenNote?.trim() ? line : { ...line, orderNote: joinOrderNotes([line.orderNote, kitchenNote]) };

export function transferred(sessions: Sessions, fromId: string, toId: string): Record<string, TableSession> | null {
  const session = sessions[fromId];
  if (!session || sessions[toId] || fromId === toId) return null;
  // The server is being told that this table is paid: it must be found where it was.
  if (session.booking) return null;
  const items = session.items.map((line) => withTicketTable(line, session));

  return {
    ...withoutSession(sessions, fromId),
    [toId]: { ...session, items, visitId: visitOf(session), tableId: toId },
  };
}

/** One table can use one credit note. */
export const hasConflictingCreditNotes = (
  first: Pick<TableSession, "creditNote">,
  second: Pick<TableSession, "creditNote">,
): boolean => Boolean(first.creditNote && second.creditNote && first.creditNote.code !== second.creditNote.code);

const joined = <T>(first: readonly T[] | undefined, second: readonly T[] | undefined): T[] => [
  ...(first ?? []),
  ...(second ?? []),
];
const union = (first: readonly string[] | undefined, second: readonly string[] | undefined): string[] => [
  ...new Set(joined(first, second)),
];
const isFilled = ({ length }: readonly unknown[]) => length > 0;

/** Money that somebody has handed over is kept, whose part it was or not. */
export function joinedPart({ sharesId: _first, ...first }: GuestPart, second: GuestPart): GuestPart {
  const ids = [...new Set([...Object.keys(first.units), ...Object.keys(second.units)])];
  const units = ids.map((id) => [id, Math.max(first.units[id] ?? 0, second.units[id] ?? 0)] as const);
  return { ...first, units: Object.fromEntries(units), legs: [...first.legs, ...second.legs] };
}

/** The source's guests join the target's: everything that either table ordered, paid, gave or was promised stays. */
export function mergedSession(target: TableSession, source: TableSession): TableSession {
  const sides = [target, source];
  const amountPaid = round2((target.amountPaid ?? 0) + (source.amountPaid ?? 0));
  const tip = round2((target.tip ?? 0) + (source.tip ?? 0));
  const paymentLog = joined(target.paymentLog, source.paymentLog);
  const externalBillIds = union(target.externalBillIds, source.externalBillIds);
  const loyaltyShares = joined(target.loyaltyShares, source.loyaltyShares);
  const billRequestedAt = target.billRequestedAt ?? source.billRequestedAt;
  const kitchenNote = joinOrderNotes([target.kitchenNote, source.kitchenNote]);
  const guestPart =
    target.guestPart && source.guestPart
      ? joinedPart(target.guestPart, source.guestPart)
      : (target.guestPart ?? source.guestPart);

  return {
    ...target,
    items: mergeLineLists(
      target.items,
      source.items.map((line) => withTicketTable(line, source)),
    ),
    couverts: target.couverts + source.couverts,
    status: sides.some(({ status }) => status === "bill_requested") ? "bill_requested" : "open",
    ...(billRequestedAt ? { billRequestedAt } : {}),
    backendOrderIds: union(target.backendOrderIds, source.backendOrderIds),
    confirmedBackendOrderIds: union(target.confirmedBackendOrderIds, source.confirmedBackendOrderIds),
    pendingPayments: joined(target.pendingPayments, source.pendingPayments),
    settledLegs: joined(target.settledLegs, source.settledLegs),
    ...(target.deposits || source.deposits ? { deposits: { ...target.deposits, ...source.deposits } } : {}),
    ...(sides.some(({ takesNoDeposit }) => takesNoDeposit) ? { takesNoDeposit: true } : {}),
    ...(sides.some(({ isSplitElsewhere }) => isSplitElsewhere) ? { isSplitElsewhere: true } : {}),
    ...(isFilled(paymentLog) ? { paymentLog } : {}),
    ...(guestPart ? { guestPart } : {}),
    countedCash: (target.countedCash ?? 0) + (source.countedCash ?? 0) || undefined,
    amountPaid: amountPaid || undefined,
    // A sum of which the till gave a part is no longer the waiter app's to set.
    ...(tip > 0 ? { tip, tipFromApp: sides.every((side) => !side.tip || side.tipFromApp) } : {}),
    customer: target.customer ?? source.customer ?? null,
    ...(kitchenNote ? { kitchenNote } : {}),
    ...mergeSessionDiscounts(target, source),
    discountFromApp:
      sides.some((side) => side.discount) && sides.every((side) => !side.discount || side.discountFromApp),
    cancelledItems: joined(target.cancelledItems, source.cancelledItems),
    handoffs: mergeHandoffs(target.handoffs ?? [], source.handoffs ?? []),
    ...(isFilled(externalBillIds)
      ? { externalBillIds, externalBillTerms: { ...source.externalBillTerms, ...target.externalBillTerms } }
      : {}),
    ...(isFilled(loyaltyShares) ? { loyaltyShares } : {}),
    joinedVisits: union(target.joinedVisits, [visitOf(source), ...(source.joinedVisits ?? [])]),
  };
}

/** `savingOf`: what formula deals take off a table before its discount. */
export function merged(
  sessions: Sessions,
  fromId: string,
  toId: string,
  savingOf: (session: TableSession) => number = () => 0,
): Record<string, TableSession> | null {
  const [source, target] = [sessions[fromId], sessions[toId]];
  if (!source || !target || fromId === toId || hasConflictingCreditNotes(target, source)) return null;
  // One that is paid, and of which the server has not heard, is about to be free.
  if (source.booking || target.booking) return null;
  const { kitchenNote: _withDishes, ...joining } = source;
  const items = source.items.map((line) => withKitchenNote(line, source));
  const priced = (side: TableSession) => ({ ...side, formulaDiscount: savingOf(side) });

  return {
    ...withoutSession(sessions, fromId),
    [toId]: {
      ...mergedSession(target, { ...joining, items }),
      ...mergeSessionDiscounts(priced(target), priced(source)),
    },
  };
}

/**
 * What a waiter took off the whole bill: a percentage holds for what is ordered after the payment too, and an amount is
 * used up. What the bill has as taken is used up as well, and it is still to be told so.
 */
function waitersTerms({
  discount,
  discountFromApp,
  externalBillTerms = {},
}: TableSession): Pick<TableSession, "discount" | "discountFromApp" | "externalBillTerms"> {
  const terms = Object.entries(externalBillTerms).flatMap(([billId, known]) =>
    known.discount || known.taken
      ? [[billId, definedOnly({ discount: known.discount ?? undefined, taken: known.taken })] as const]
      : [],
  );

  if (terms.length === 0) return {};

  return {
    externalBillTerms: Object.fromEntries(terms),
    ...(discountFromApp && discount?.type === "percent" ? { discount, discountFromApp } : {}),
  };
}

/** A table whose orders are all paid, and what its guests ordered while the server was being told of it. */
export function splitPaidSession(
  session: TableSession,
  paidOrderIds: readonly string[],
  now: string,
): { paid: TableSession; next: TableSession | null } {
  const isPaid = ({ sent, backendOrderId }: TableLine) =>
    sent && (!backendOrderId || paidOrderIds.includes(backendOrderId));
  const items = session.items.filter((line) => !isPaid(line) && line.paidQuantity < line.quantity);
  const paid = {
    ...session,
    items: session.items
      .filter((line) => !items.includes(line))
      .map((line) => ({ ...line, paidQuantity: line.quantity })),
  };

  if (items.length === 0) return { paid, next: null };
  const { tableId, couverts, servedBy, customer, kitchenNote, handoffs } = session;
  const backendOrderIds = [...new Set(items.flatMap(({ backendOrderId }) => backendOrderId ?? []))];

  return {
    paid,
    next: {
      ...openedSession(tableId, couverts, now, servedBy ?? null),
      items,
      backendOrderIds,
      ...(customer ? { customer } : {}),
      ...(kitchenNote ? { kitchenNote } : {}),
      ...(handoffs ? { handoffs } : {}),
      ...waitersTerms(session),
    },
  };
}

/** Where the server has put the units of a sent line that moved. */
export interface SentLineMove {
  /** The order that holds them now. */
  orderId: string;
  /** The order that nothing is left in. */
  emptiedOrderId?: string | null;
  /** Their line in the new order, where the server tells it. */
  backendLineId?: string;
}

/** Some units of a line move to another table, which `target` opens when it is free. */
export function movedLine(
  source: TableSession,
  target: TableSession,
  line: TableLine,
  quantity: number,
  newId: string,
  move?: SentLineMove,
): [source: TableSession, target: TableSession] {
  const { backendLineId: _left, ...copy } = withTicketTable(line, source);
  const newLineId = move?.backendLineId ? { backendLineId: move.backendLineId } : {};
  const moved: TableLine = {
    ...(move ? copy : withKitchenNote(line, source)),
    id: newId,
    quantity,
    paidQuantity: 0,
    openMove: null,
    // A part of a line does not take the cancellation of other units along.
    ...(line.pendingCancel && quantity < line.quantity ? { pendingCancel: null } : {}),
    ...(move ? { sent: true, backendOrderId: move.orderId, ...newLineId } : {}),
  };
  // The waiters' bill of that table may have brought the same units there before the answer came.
  const isAdopted = (other: TableLine) =>
    move?.backendLineId !== undefined &&
    other.backendOrderId === move.orderId &&
    other.backendLineId === move.backendLineId;

  return [
    {
      ...source,
      items: withoutUnits(source.items, line.id, quantity),
      ...(move?.emptiedOrderId
        ? { backendOrderIds: source.backendOrderIds?.filter((id) => id !== move.emptiedOrderId) }
        : {}),
    },
    {
      ...target,
      items: [...target.items.filter((other) => !isAdopted(other)), moved],
      ...(move ? { backendOrderIds: union(target.backendOrderIds, [move.orderId]) } : {}),
    },
  ];
}

/** The money taken that no paid order accounts for. */
export function unbookedMoney({
  pendingPayments = [],
  settledLegs = [],
}: Pick<TableSession, "pendingPayments" | "settledLegs">): number {
  const sum = (legs: readonly PaymentLeg[]) =>
    legs.reduce((total, { method, amount }) => (method === "CREDIT_NOTE" ? total : total + amount), 0);

  return Math.max(0, round2(sum(pendingPayments) - sum(settledLegs)));
}

/**
 * Whether money was taken at the table that is not booked yet. Such a table must not count as free, even without
 * dishes.
 */
export const hasUnbookedMoney = (session: Pick<TableSession, "pendingPayments" | "settledLegs">): boolean =>
  unbookedMoney(session) > 0;

const sumOf = (legs: readonly PaymentLeg[]) => round2(legs.reduce((total, { amount }) => total + amount, 0));
const cashOf = (legs: readonly PaymentLeg[] = []) => sumOf(legs.filter(({ method }) => method === "CASH"));

/** The cash taken that no paid order accounts for. */
export const unbookedCash = ({
  pendingPayments,
  settledLegs,
}: Pick<TableSession, "pendingPayments" | "settledLegs">): number =>
  Math.max(0, round2(cashOf(pendingPayments) - cashOf(settledLegs)));

export function withoutDeposits<T extends Pick<TableSession, "deposits">>(session: T, orderIds: readonly string[]): T {
  const { deposits, ...others } = session;
  const left = Object.entries(deposits ?? {}).filter(([id]) => !orderIds.includes(id));
  return { ...others, ...(left.length > 0 ? { deposits: Object.fromEntries(left) } : {}) } as T;
}

/** So much more of the table's cash stands on this order. */
export function withDeposit(session: TableSession, orderId: string, more: number): TableSession {
  const amount = round2((session.deposits?.[orderId] ?? 0) + more);
  const others = withoutDeposits(session, [orderId]);
  return amount > 0 ? { ...others, deposits: { ...others.deposits, [orderId]: amount } } : others;
}

function withoutCash(legs: readonly PaymentLeg[], amount: number): PaymentLeg[] {
  let left = amount;

  return legs.flatMap((leg) => {
    const off = leg.method === "CASH" ? Math.min(left, leg.amount) : 0;
    left = round2(left - off);
    return off < leg.amount ? [{ ...leg, amount: round2(leg.amount - off) }] : [];
  });
}

/** What the table had given in advance for an order that was paid elsewhere has paid a part of that one. */
function withSpentDeposit(session: TableSession, orderId: string): TableSession {
  const deposit = session.deposits?.[orderId];
  if (!deposit) return session;
  const ofDishes = session.items.reduce(
    (sum, { backendOrderId, price, paidQuantity }) => (backendOrderId === orderId ? sum + price * paidQuantity : sum),
    0,
  );
  const amount = Math.max(0, deposit - ofDishes);

  return {
    ...withoutDeposits(session, [orderId]),
    pendingPayments: withoutCash(session.pendingPayments ?? [], deposit),
    amountPaid: Math.max(0, round2((session.amountPaid ?? 0) - amount)),
  };
}

/** One of the table's orders was paid elsewhere: nobody at the table owes it, or the tip that came with it. */
export function withPaidOrder(
  before: TableSession,
  orderId: string,
  tip: number,
  method?: string | null,
): TableSession {
  const session = withSpentDeposit(before, orderId);

  return {
    ...session,
    items: session.items.map((line) =>
      line.backendOrderId === orderId
        ? { ...line, paidQuantity: line.quantity, pendingCancel: null, pendingOptions: null }
        : line,
    ),
    confirmedBackendOrderIds: union(session.confirmedBackendOrderIds, [orderId]),
    ...(method === "MIXED" ? { isSplitElsewhere: true } : {}),
    ...(session.tip && tip > 0 ? { tip: Math.max(0, round2(session.tip - tip)) } : {}),
  };
}

/**
 * One of the table's orders was cancelled: what is paid of it stays, and the rest goes into the list of cancelled
 * dishes.
 */
export function withoutOrder(
  session: TableSession,
  orderId: string,
  asCancelled: (line: TableLine) => CancelledItem,
): TableSession {
  // An order is also cancelled when its last dish has moved: that one is looked for where it is now.
  const isGone = (line: TableLine) => line.backendOrderId === orderId && !line.openMove;
  const cancelled = session.items.filter((line) => isGone(line) && line.quantity > line.paidQuantity).map(asCancelled);

  return {
    ...withoutDeposits(session, [orderId]),
    items: session.items.flatMap((line) => {
      if (!isGone(line)) return [line];

      return line.paidQuantity > 0
        ? [{ ...line, quantity: line.paidQuantity, pendingCancel: null, pendingOptions: null }]
        : [];
    }),
    backendOrderIds: session.backendOrderIds?.filter((id) => id !== orderId) ?? [],
    cancelledItems: [...(session.cancelledItems ?? []), ...cancelled],
  };
}
