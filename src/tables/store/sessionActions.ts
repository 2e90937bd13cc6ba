import { uuid } from "@/core/lib/ids";
import { isCancelledHere } from "@/core/orders/cancelledHere";
import type { Order } from "@/core/orders/order";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { hasMoneyOfItsOwn, isLeftToGuests, withPartInHand } from "@/tables/rules/billMoney";
import { normalizeSessionCustomer } from "@/tables/rules/customer";
import { isExternalLine } from "@/tables/rules/lines";
import {
  cardPaidFor,
  isOrderOf,
  isOrderPaid,
  legsInHand,
  moneyInHand,
  unpaidOrderIds,
  withPaidUnits,
} from "@/tables/rules/money";
import { followedOrder } from "@/tables/rules/orderLines";
import type { DiscountedPart } from "@/tables/rules/sessionDiscounts";
import {
  closedSessionEntry,
  merged,
  openedSession,
  splitPaidSession,
  transferred,
  withOrder,
  withoutOrder,
  withoutSession,
  withPaidOrder,
} from "@/tables/rules/sessions";
import { currentStaff, stampCurrentUser, takenOver } from "./staff";
import type { StateAccess } from "./stateAccess";
import type {
  ClosedTableSession,
  SessionCustomer,
  TableData,
  TableEvent,
  TableReservation,
  TableSession,
} from "./tableData";

const HISTORY_LIMIT = 500;

export interface SessionActions {
  /** Opens a free table; an open one stays as it is. */
  openSession: (tableId: string, covers: number, reservation?: TableReservation) => void;
  /** Frees the table and puts it into the history as closed by hand. */
  closeSession: (tableId: string) => void;
  /** Everybody has paid. What was ordered after that stays on the table, for its next bill. */
  closePaidSession: (tableId: string, paidOrderIds: readonly string[]) => void;
  requestBill: (tableId: string) => void;
  reopenSession: (tableId: string) => void;
  setSessionCustomer: (tableId: string, customer: Partial<SessionCustomer> | null) => void;
  /** False when there is nothing to move or the target is taken. */
  transferSession: (fromId: string, toId: string) => boolean;
  /**
   * Joins the first table to the second. False when either is free or their credit notes differ. `partOf`: a table as
   * far as its discount counts.
   */
  mergeSessions: (fromId: string, toId: string, partOf?: (session: TableSession) => DiscountedPart) => boolean;
  /** Whoever is at the till takes the table over. */
  recordHandoff: (tableId: string, event: Pick<TableEvent, "type" | "fromName">) => void;
  /** An order that was paid elsewhere is paid at its table too. A table that owes nothing more is free again. */
  markOrderPaid: (orderId: string, tip?: number, method?: string | null) => void;
  /**
   * Brings the dishes of an unpaid order up to what others made of it, and says at which table. Null: nothing was
   * different.
   */
  followOrder: (order: Pick<Order, "id" | "items">) => string | null;
  /** So much of an order was given off at another till. */
  noteDiscountElsewhere: (orderId: string, amount: number) => void;
  /**
   * Takes what was cancelled elsewhere off its table, and says which one that was. A table with nothing left is free
   * again.
   */
  releaseOrder: (orderId: string) => string | null;
}

/** The state without this session, which stands in the history instead. */
export function closed(
  { sessions, tables, history }: TableData,
  session: TableSession,
  reason: ClosedTableSession["closeReason"],
  more: Pick<ClosedTableSession, "isPaidElsewhere" | "withMoney"> = {},
): Partial<TableData> {
  const table = tables.find(({ id }) => id === session.tableId);
  const entry = closedSessionEntry(session, table, reason, { id: uuid(), closedAt: currentTime().toISOString() });

  return {
    sessions: withoutSession(sessions, session.tableId),
    history: [{ ...entry, ...more }, ...history].slice(0, HISTORY_LIMIT),
  };
}

/** While a table is being settled, its orders are paid one by one: that is no news from elsewhere. */
const tableOfOrder = ({ sessions }: TableData, orderId: string): TableSession | undefined =>
  Object.values(sessions).find(
    (session) => isOrderOf(session, orderId) && !session.booking?.orders.some((order) => order.orderId === orderId),
  );

export function sessionActions({ latest, change, changeSession }: StateAccess): SessionActions {
  /** Whether the tables could be rearranged this way. */
  const rearrange = (sessions: Record<string, TableSession> | null) => {
    if (sessions) change({ sessions });
    return sessions !== null;
  };

  return {
    openSession: (tableId, covers, reservation) => {
      const { sessions } = latest();
      if (sessions[tableId]) return;
      change({
        sessions: {
          ...sessions,
          [tableId]: {
            ...openedSession(tableId, covers, currentTime().toISOString(), currentStaff()),
            ...(reservation ? { reservation } : {}),
          },
        },
      });
    },

    closeSession: (tableId) => {
      const data = latest();
      const session = data.sessions[tableId];
      change(session ? closed(data, session, "forced") : {});
    },

    closePaidSession: (tableId, paidOrderIds) => {
      const data = latest();
      const session = data.sessions[tableId];
      if (!session) return;

      const { paid, next } = splitPaidSession(session, paidOrderIds, currentTime().toISOString());
      const after = closed(data, paid, "paid");
      change(next ? { ...after, sessions: { ...after.sessions, [tableId]: next } } : after);
    },

    requestBill: (tableId) =>
      changeSession(tableId, (session) =>
        stampCurrentUser({
          ...session,
          billRequestedAt: session.billRequestedAt ?? currentTime().toISOString(),
        }),
      ),

    reopenSession: (tableId) => {
      if (latest().sessions[tableId]?.billRequestedAt)
        changeSession(tableId, ({ billRequestedAt: _requested, ...session }) => session);
    },

    setSessionCustomer: (tableId, customer) =>
      changeSession(tableId, (session) => ({ ...session, customer: normalizeSessionCustomer(customer) })),

    transferSession: (fromId, toId) => rearrange(transferred(latest().sessions, fromId, toId)),
    mergeSessions: (fromId, toId, partOf) => rearrange(merged(latest().sessions, fromId, toId, partOf)),

    recordHandoff: (tableId, event) => {
      const staff = currentStaff();
      if (staff) changeSession(tableId, (session) => takenOver(session, staff, event));
    },

    markOrderPaid: (orderId, tip = 0, method = null) => {
      const data = latest();
      const session = tableOfOrder(data, orderId);
      if (!session || isOrderPaid(session, orderId)) return;

      // Where friends had paid at the table's terminal, another till has written that down as "TPE externe".
      const mayCountCard = method === "COUNTER" && legsInHand(session).some((leg) => leg.method === "COUNTER");
      const where = method === "MIXED" || mayCountCard ? "shared" : "elsewhere";
      // It has paid for no other dish then: the others are still asked for theirs.
      const counted = where === "shared" && !session.externalBillIds?.length ? cardPaidFor(session, orderId) : [];
      const updated = withPaidUnits(withPaidOrder(session, orderId, tip, where, counted));
      const hasMoney = hasMoneyOfItsOwn(updated);
      const isDone =
        updated.items.every((line) => line.paidQuantity >= line.quantity) &&
        (hasMoney ? isLeftToGuests(updated) : unpaidOrderIds(updated).length === 0);

      change(
        isDone
          ? closed(data, updated, "paid", { isPaidElsewhere: true, ...(hasMoney ? { withMoney: updated } : {}) })
          : { sessions: { ...data.sessions, [session.tableId]: withPartInHand(updated) } },
      );
    },

    followOrder: (order) => {
      const session = tableOfOrder(latest(), order.id);
      const followed =
        session && !session.booking && !isOrderPaid(session, order.id) ? followedOrder(session, order, uuid) : null;

      if (!session || !followed) return null;

      const at = currentTime().toISOString();
      const cancelled = followed.gone.map((dish) => ({
        ...dish,
        id: uuid(),
        reason: tr("Modifié depuis une autre caisse"),
        by: null,
        at,
      }));

      changeSession(session.tableId, () => ({
        ...session,
        items: followed.items,
        ...(cancelled.length > 0 ? { cancelledItems: [...(session.cancelledItems ?? []), ...cancelled] } : {}),
      }));
      return session.tableId;
    },

    noteDiscountElsewhere: (orderId, amount) => {
      const session = tableOfOrder(latest(), orderId);
      const known = session?.orders.find(({ id }) => id === orderId)?.discountElsewhere ?? 0;
      if (session && known !== amount)
        changeSession(session.tableId, (now) =>
          withOrder(now, orderId, (order) => ({ ...order, discountElsewhere: amount })),
        );
    },

    releaseOrder: (orderId) => {
      const data = latest();
      const session = tableOfOrder(data, orderId);
      // What was paid is no longer the table's, whatever becomes of it.
      if (!session || isOrderPaid(session, orderId)) return null;

      const lines = session.items.filter(({ backendOrderId }) => backendOrderId === orderId);
      // Its last dish goes to another table. The window that moves it writes that down at this very moment: what any
      // other one wrote now would undo it.
      if (lines.length > 0 && lines.every(({ openMove }) => openMove)) return null;

      const left = withoutOrder(session, orderId, (line) => ({
        id: uuid(),
        name: line.name,
        quantity: line.quantity,
        price: line.price,
        reason:
          line.pendingCancel?.reason ??
          (isExternalLine(line) && !isCancelledHere(orderId)
            ? tr("Annulé depuis l’app serveurs")
            : tr("Commande annulée")),
        by: (line.pendingCancel && currentStaff()?.name) ?? null,
        at: currentTime().toISOString(),
      }));
      // A table whose last dish was cancelled here stays open: its guests are about to order something else.
      const isOver =
        left.items.length === 0 &&
        moneyInHand(session) === 0 &&
        !session.items.some(({ pendingCancel }) => pendingCancel);

      change(isOver ? closed(data, session, "forced") : { sessions: { ...data.sessions, [session.tableId]: left } });
      return session.tableId;
    },
  };
}
