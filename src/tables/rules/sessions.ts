import { definedOnly, isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { FloorTable } from "@/tables/store/floorData";
import type {
  CancelledItem,
  ClosedTableSession,
  GuestPart,
  PaymentLeg,
  TableLine,
  TableOrder,
  TableSession,
} from "@/tables/store/tableData";
import { mergeHandoffs } from "./events";
import { joinOrderNotes, mergeLineLists, withoutUnits } from "./lines";
import { sumOfLegs } from "./money";
import { type DiscountedPart, mergeSessionDiscounts } from "./sessionDiscounts";
import { withTip } from "./tips";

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
  orders: [],
  payments: [],
  ...(staff ? { servedBy: staff } : {}),
});

/** The id of the guests' visit. It stays the same when they change to another table or another till. */
export const visitOf = ({
  visitId,
  tableId,
  openedAt,
}: Pick<TableSession, "visitId" | "tableId" | "openedAt">): string => visitId ?? `${tableId}@${openedAt}`;

/** The same with those of tables that joined this one. */
export const visitsOf = (session: TableSession): string[] => [visitOf(session), ...(session.joinedVisits ?? [])];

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

/** Money that somebody has handed over is kept, whose part it was or not. */
export function joinedPart({ sharesId: _first, isLast: _was, ...first }: GuestPart, second: GuestPart): GuestPart {
  const ids = [...new Set([...Object.keys(first.units), ...Object.keys(second.units)])];
  const units = ids.map((id) => [id, Math.max(first.units[id] ?? 0, second.units[id] ?? 0)] as const);
  const counted = (first.counted ?? 0) + (second.counted ?? 0);

  return {
    ...first,
    units: Object.fromEntries(units),
    legs: [...first.legs, ...second.legs],
    ...(counted > 0 ? { counted } : {}),
  };
}

/** Each order once; what the second list says of one is newer. */
const joinedOrders = (first: readonly TableOrder[], second: readonly TableOrder[]): TableOrder[] => [
  ...first.map((order) => ({ ...order, ...second.find(({ id }) => id === order.id) })),
  ...second.filter(({ id }) => !first.some((order) => order.id === id)),
];

/** Whether its discount is what the waiters' app took off a bill, which may take it back. */
export const isDiscountOfBill = ({ discount, externalBillTerms = {} }: TableSession): boolean =>
  Boolean(discount) && Object.values(externalBillTerms).some((terms) => isSameJson(terms.discount, discount));

type JoinedFields = {
  [F in keyof Required<TableSession>]: (target: TableSession, source: TableSession) => TableSession[F] | undefined;
};

const ofTarget =
  <F extends keyof TableSession>(field: F) =>
  ({ [field]: value }: TableSession) =>
    value;
const ofEither =
  <F extends keyof TableSession>(field: F) =>
  (target: TableSession, source: TableSession) =>
    target[field] ?? source[field];

/** What becomes of each field when the source's guests join the target's. The type asks for every new one. */
const JOINED: JoinedFields = {
  tableId: ofTarget("tableId"),
  openedAt: ofTarget("openedAt"),
  servedBy: ofTarget("servedBy"),
  visitId: ofTarget("visitId"),
  reservation: ofTarget("reservation"),
  booking: ofTarget("booking"),
  receivedRests: (target, source) => union(target.receivedRests, source.receivedRests),
  billRequestedAt: ofEither("billRequestedAt"),
  customer: ofEither("customer"),
  takesNoDeposit: ofEither("takesNoDeposit"),
  couverts: (target, source) => target.couverts + source.couverts,
  items: (target, source) =>
    mergeLineLists(
      target.items,
      source.items.map((line) => withTicketTable(line, source)),
    ),
  orders: (target, source) => joinedOrders(target.orders, source.orders),
  payments: (target, source) => [...target.payments, ...source.payments],
  guestPart: ({ guestPart: first }, { guestPart: second }) =>
    first && second ? joinedPart(first, second) : (first ?? second),
  tip: (target, source) => round2((target.tip ?? 0) + (source.tip ?? 0)),
  tipFromApp: (...sides) => {
    const tipped = sides.filter(({ tip }) => tip);
    return tipped.length > 0 && tipped.every(({ tipFromApp }) => tipFromApp) ? true : undefined;
  },
  discount: (target, source) => mergeSessionDiscounts(target, source).discount,
  creditNote: (target, source) => mergeSessionDiscounts(target, source).creditNote,
  kitchenNote: (target, source) => joinOrderNotes([target.kitchenNote, source.kitchenNote]),
  loyaltyShares: (target, source) => joined(target.loyaltyShares, source.loyaltyShares),
  cancelledItems: (target, source) => joined(target.cancelledItems, source.cancelledItems),
  handoffs: (target, source) => mergeHandoffs(target.handoffs ?? [], source.handoffs ?? []),
  externalBillIds: (target, source) => union(target.externalBillIds, source.externalBillIds),
  externalBillTerms: (target, source) => ({ ...source.externalBillTerms, ...target.externalBillTerms }),
  joinedVisits: (target, source) => union(target.joinedVisits, visitsOf(source)),
};

/** Everything that either table ordered, paid, gave or was promised stays. */
export const mergedSession = (target: TableSession, source: TableSession): TableSession =>
  definedOnly(
    Object.fromEntries(Object.entries(JOINED).map(([field, join]) => [field, join(target, source)])),
  ) as unknown as TableSession;

/** `partOf`: a table as far as its discount counts. */
export function merged(
  sessions: Sessions,
  fromId: string,
  toId: string,
  partOf: (session: TableSession) => DiscountedPart = (session) => session,
): Record<string, TableSession> | null {
  const [source, target] = [sessions[fromId], sessions[toId]];
  if (!source || !target || fromId === toId || hasConflictingCreditNotes(target, source)) return null;
  // One that is paid, and of which the server has not heard, is about to be free.
  if (source.booking || target.booking) return null;

  const { kitchenNote: _withDishes, ...joining } = source;
  const items = source.items.map((line) => withKitchenNote(line, source));

  return {
    ...withoutSession(sessions, fromId),
    [toId]: {
      ...mergedSession(target, { ...joining, items }),
      ...mergeSessionDiscounts(partOf(target), partOf(source)),
    },
  };
}

/**
 * What a waiter took off the whole bill: a percentage holds for what is ordered after the payment too, and an amount is
 * used up. What the bill has as taken is used up as well, and it is still to be told so.
 */
function waitersTerms(session: TableSession): Pick<TableSession, "discount" | "externalBillTerms"> {
  const { discount, externalBillTerms = {} } = session;
  const terms = Object.entries(externalBillTerms).flatMap(([billId, known]) =>
    known.discount || known.taken
      ? [[billId, definedOnly({ discount: known.discount ?? undefined, taken: known.taken })] as const]
      : [],
  );

  if (terms.length === 0) return {};

  return {
    externalBillTerms: Object.fromEntries(terms),
    ...(discount?.type === "percent" && isDiscountOfBill(session) ? { discount } : {}),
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
  const orderIds = new Set(items.flatMap(({ backendOrderId }) => backendOrderId ?? []));

  return {
    paid,
    next: {
      ...openedSession(tableId, couverts, now, servedBy ?? null),
      items,
      orders: [...orderIds].map((id) => ({ id })),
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
    { ...withoutEmptied(source, move?.emptiedOrderId), items: withoutUnits(source.items, line.id, quantity) },
    {
      ...target,
      items: [...target.items.filter((other) => !isAdopted(other)), moved],
      ...(move ? { orders: joinedOrders(target.orders, [{ id: move.orderId }]) } : {}),
    },
  ];
}

export const withOrder = (
  session: TableSession,
  orderId: string,
  change: (order: TableOrder) => TableOrder,
): TableSession => ({
  ...session,
  orders: session.orders.map((order) => (order.id === orderId ? change(order) : order)),
});

/** So much more of the table's cash stands on this unpaid order. */
export const withDeposit = (session: TableSession, orderId: string, more: number): TableSession =>
  withOrder(session, orderId, ({ legs, ...order }) => {
    const amount = round2(sumOfLegs(legs) + more);
    return amount > 0 ? { ...order, legs: [{ method: "CASH", amount }] } : order;
  });

/**
 * One of the table's orders is paid, here with these legs beside its deposit: nobody at the table owes its dishes, or
 * the tip that came with it.
 */
export const withPaidOrder = (
  session: TableSession,
  orderId: string,
  tip: number,
  paid: NonNullable<TableOrder["paid"]>,
  legs: readonly PaymentLeg[] = [],
): TableSession => ({
  ...session,
  orders: session.orders.map((order) => {
    if (order.id !== orderId)
      return order.paid ? order : { ...order, paidBeside: [...(order.paidBeside ?? []), orderId] };

    const money = withTip([...(order.legs ?? []), ...legs], tip);
    return { ...order, paid, ...(money.length > 0 ? { legs: money } : {}) };
  }),
  items: session.items.map((line) =>
    line.backendOrderId === orderId ? { ...line, pendingCancel: null, pendingOptions: null } : line,
  ),
  ...(session.tip && tip > 0 ? { tip: Math.max(0, round2(session.tip - tip)) } : {}),
});

/** Nothing is left in this order. The money of a paid one stays spent. */
export const withoutEmptied = (session: TableSession, orderId: string | null | undefined): TableSession => ({
  ...session,
  orders: session.orders.filter(({ id, paid }) => id !== orderId || paid),
});

/** One of the table's orders was cancelled. What guests had paid for it is in hand again. */
export function withoutOrder(
  session: TableSession,
  orderId: string,
  asCancelled: (line: TableLine) => CancelledItem,
): TableSession {
  // An order is also cancelled when its last dish has moved: that one is looked for where it is now.
  const isGone = (line: TableLine) => line.backendOrderId === orderId && !line.openMove;

  return {
    ...withoutEmptied(session, orderId),
    items: session.items.filter((line) => !isGone(line)),
    cancelledItems: [...(session.cancelledItems ?? []), ...session.items.filter(isGone).map(asCancelled)],
  };
}
