import { uuid } from "@/core/lib/ids";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { currentTime } from "@/core/time/clock";
import {
  EXTERNAL_ITEM_PREFIX,
  type NewTableItem,
  type NewTableLine,
  joinOrderNotes,
  newTableLine,
  withLineDiscount,
  withOneMore,
  withOptions,
  withoutUnits,
} from "@/tables/rules/lines";
import { isOrderOf } from "@/tables/rules/money";
import { type SentQuantity, splitSentLines } from "@/tables/rules/sentLines";
import { movedLine, openedSession, type SentLineMove, withoutEmptied } from "@/tables/rules/sessions";
import { currentStaff, stampCurrentUser } from "./staff";
import type { StateAccess } from "./stateAccess";
import type { CancelledItem, TableLine, TableSession } from "./tableData";

/** What a table ordered. Without a session every action changes nothing. */
export interface LineActions {
  /** Adds the lines as they are, without joining them to others, and returns them. Empty without a session. */
  addLinesToTable: (tableId: string, lines: readonly NewTableLine[]) => TableLine[];
  /** Adds one unit, on a line that says the same where there is one. */
  addItem: (tableId: string, item: NewTableItem) => void;
  updateItemQty: (tableId: string, lineId: string, delta: number) => void;
  setItemNote: (tableId: string, lineId: string, note: string) => void;
  setItemHold: (tableId: string, lineId: string, isHeld: boolean) => void;
  /** The kitchen makes this dish now, a line of a server order: it no longer waits. */
  endKeptBack: (backendLineId: string) => void;
  /** Keeps what is said of the whole order for the dishes of it that have to wait. */
  noteHeldItems: (tableId: string, orderNote: string) => void;
  setKitchenNote: (tableId: string, kitchenNote: string) => void;
  /** The note of an order that is sent is not for the next one. Dishes that were not sent keep it. */
  endKitchenNote: (tableId: string) => void;
  /** For a line that nobody has seen yet: a sent one is cancelled. */
  removeItem: (tableId: string, lineId: string) => void;
  /** What the kitchen has, as the server order that holds it. Without a list, every line of the table. */
  markSentToKitchen: (tableId: string, orderId?: string | null, sent?: readonly SentQuantity[]) => void;
  setItemPendingCancel: (tableId: string, lineId: string, pendingCancel: TableLine["pendingCancel"]) => void;
  setItemPendingOptions: (tableId: string, lineId: string, pendingOptions: TableLine["pendingOptions"]) => void;
  setItemOpenMove: (tableId: string, lineId: string, openMove: TableLine["openMove"]) => void;
  setItemOptions: (
    tableId: string,
    lineId: string,
    options: SelectedOption[],
    basePrice: number,
    /** The server's line that has them, in place of the former one. */
    at?: { orderId: string; lineId?: string },
  ) => void;
  /** Discounts the line, or so many of its unpaid units, which then are a line of their own. */
  setItemLineDiscount: (
    tableId: string,
    lineId: string,
    discount: LineDiscount | null,
    quantity?: number,
    backendLineId?: string,
  ) => void;
  recordItemCancellation: (
    tableId: string,
    lineId: string,
    quantity: number,
    reason: string,
    emptiedOrderId?: string | null,
  ) => void;
  /** Moves units to another table, which is opened when it is free. A sent line says where the server has put them. */
  moveItemToTable: (fromId: string, lineId: string, quantity: number, toId: string, move?: SentLineMove) => void;
}

/**
 * Before the answer came, the order may have been taken over from the waiters' bill as if somebody else had made it.
 */
const withoutAdopted = (items: readonly TableLine[], orderId: string | null | undefined) =>
  items.filter((line) => !orderId || line.menuItemId !== EXTERNAL_ITEM_PREFIX + orderId);

const withHeldNoted = (items: readonly TableLine[], orderNote: string): TableLine[] =>
  items.map((line) =>
    line.isHeld && !line.sent ? { ...line, orderNote: joinOrderNotes([line.orderNote, orderNote]) } : line,
  );

const now = () => currentTime().toISOString();

export function lineActions({ latest, change, changeSession }: StateAccess): LineActions {
  /** Where the line is now: its guests may have changed tables before the server's answer to it came. */
  const placeOf = (tableId: string, lineId: string): string => {
    const { sessions } = latest();
    const hasLine = (session: TableSession | undefined) => session?.items.some(({ id }) => id === lineId);
    return hasLine(sessions[tableId]) ? tableId : (Object.values(sessions).find(hasLine)?.tableId ?? tableId);
  };

  const changeLine = (tableId: string, lineId: string, update: (line: TableLine) => TableLine) =>
    changeSession(placeOf(tableId, lineId), (session) => ({
      ...session,
      items: session.items.map((line) => (line.id === lineId ? update(line) : line)),
    }));

  return {
    addLinesToTable: (tableId, lines) => {
      if (!latest().sessions[tableId]) return [];
      const added = lines.map((line) => newTableLine(line, uuid()));
      changeSession(tableId, (session) => stampCurrentUser({ ...session, items: [...session.items, ...added] }));
      return added;
    },

    addItem: (tableId, item) =>
      changeSession(tableId, (session) =>
        stampCurrentUser({ ...session, items: withOneMore(session.items, item, uuid()) }),
      ),

    updateItemQty: (tableId, lineId, delta) =>
      changeLine(tableId, lineId, (line) => ({ ...line, quantity: Math.max(1, line.quantity + delta) })),
    setItemNote: (tableId, lineId, note) => changeLine(tableId, lineId, (line) => ({ ...line, note })),
    // Whoever presses here says when: now, or later. What the counter had said before holds no more.
    setItemHold: (tableId, lineId, isHeld) =>
      changeLine(tableId, lineId, ({ wantedIn: _wantedIn, wanted: _wanted, ...line }) => ({ ...line, isHeld })),

    endKeptBack: (backendLineId) => {
      for (const { tableId, items } of Object.values(latest().sessions))
        for (const line of items)
          if (line.isKeptBack && line.backendLineId === backendLineId)
            changeLine(tableId, line.id, (kept) => ({ ...kept, isKeptBack: false }));
    },

    noteHeldItems: (tableId, orderNote) =>
      changeSession(tableId, (session) => ({ ...session, items: withHeldNoted(session.items, orderNote) })),
    setKitchenNote: (tableId, kitchenNote) => changeSession(tableId, (session) => ({ ...session, kitchenNote })),

    endKitchenNote: (tableId) => {
      const session = latest().sessions[tableId];
      if (!session?.kitchenNote || session.items.some(({ sent, isHeld }) => !sent && !isHeld)) return;
      changeSession(tableId, ({ kitchenNote = "", ...rest }) => ({
        ...rest,
        items: withHeldNoted(rest.items, kitchenNote),
      }));
    },

    removeItem: (tableId, lineId) =>
      changeSession(tableId, (session) => ({ ...session, items: session.items.filter(({ id }) => id !== lineId) })),

    markSentToKitchen: (tableId, orderId, sent) =>
      changeSession(tableId, (session) =>
        stampCurrentUser({
          ...session,
          items: sent
            ? splitSentLines(withoutAdopted(session.items, orderId), sent, {
                newId: uuid,
                orderId,
                dropReason: "Erreur de saisie",
              })
            : session.items.map((line) => ({ ...line, sent: true, isHeld: false })),
          ...(orderId && !isOrderOf(session, orderId) ? { orders: [...session.orders, { id: orderId }] } : {}),
        }),
      ),

    setItemPendingCancel: (tableId, lineId, pendingCancel) =>
      changeLine(tableId, lineId, (line) => ({ ...line, pendingCancel })),
    setItemPendingOptions: (tableId, lineId, pendingOptions) =>
      changeLine(tableId, lineId, (line) => ({ ...line, pendingOptions })),
    setItemOpenMove: (tableId, lineId, openMove) => changeLine(tableId, lineId, (line) => ({ ...line, openMove })),
    setItemOptions: (tableId, lineId, options, basePrice, at) =>
      changeLine(tableId, lineId, (line) => ({
        ...withOptions(line, options, basePrice),
        ...(at ? { backendOrderId: at.orderId, backendLineId: at.lineId } : {}),
      })),

    setItemLineDiscount: (tableId, lineId, discount, quantity, backendLineId) =>
      changeSession(placeOf(tableId, lineId), (session) => ({
        ...session,
        items: withLineDiscount(session.items, lineId, discount, { quantity, newId: uuid(), backendLineId }),
      })),

    recordItemCancellation: (tableId, lineId, quantity, reason, emptiedOrderId) => {
      const place = placeOf(tableId, lineId);
      const line = latest().sessions[place]?.items.find(({ id }) => id === lineId);
      if (!line) return;

      const cancelled: CancelledItem = {
        id: uuid(),
        name: line.name,
        quantity,
        price: line.price,
        reason,
        by: currentStaff()?.name ?? null,
        at: now(),
      };

      changeSession(place, (session) =>
        stampCurrentUser({
          ...withoutEmptied(session, emptiedOrderId),
          // What was staged is done with it.
          items: withoutUnits(session.items, lineId, quantity).map((item) =>
            item.id === lineId && item.pendingCancel ? { ...item, pendingCancel: null } : item,
          ),
          cancelledItems: [...(session.cancelledItems ?? []), cancelled],
        }),
      );
    },

    moveItemToTable: (fromId, lineId, quantity, toId, move) => {
      const { sessions } = latest();
      const source = sessions[fromId];
      const line = source?.items.find(({ id }) => id === lineId);
      if (!source || !line || (fromId === toId && !move)) return;

      if (fromId === toId) {
        // Both tables have become one since the server moved the dish: only its order is another one.
        const [left] = movedLine(source, source, line, quantity, "", move);
        const [, joined] = movedLine(source, left, line, quantity, uuid(), move);
        change({ sessions: { ...sessions, [toId]: joined } });
        return;
      }

      const target = sessions[toId] ?? openedSession(toId, 1, now(), currentStaff());
      const [left, joined] = movedLine(source, target, line, quantity, uuid(), move);
      change({ sessions: { ...sessions, [fromId]: stampCurrentUser(left), [toId]: stampCurrentUser(joined) } });
    },
  };
}
