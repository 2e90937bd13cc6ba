import { createStore } from "zustand/vanilla";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { asList, asRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { applyDiscount } from "@/core/orders/discount";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { onRestaurantReload } from "@/core/session/restaurantSession";
import { normalizeTableData } from "./defaultFloor";
import { applyDecorEvent, applyRoomEvent, applyTableEvent, type Floor, type FloorChange, floorFromRooms, overviewBackgroundOf } from "./floorFromServer";
import { splitSentLines } from "./sentLines";
import type { TableData, TableDiscount, TableLine, TableSession } from "./tableData";

/** A line as the register hands it to a table. `price` is the unit price before the line discount. */
export interface NewTableLine {
  menuItemId: string;
  name: string;
  price: number;
  quantity: number;
  selectedOptions?: SelectedOption[];
  note?: string;
  isHeld?: boolean;
  lineDiscount?: LineDiscount | null;
}

export interface TableStoreState extends TableData {
  overviewBackgroundUrl?: string;
  setCurrentRoom: (roomId: string) => void;
  /** Opens a free table; an open one stays as it is. */
  openSession: (tableId: string, covers: number) => void;
  /** Adds the lines as they are, without joining them to others, and returns them. Empty without a session. */
  addLinesToTable: (tableId: string, lines: readonly NewTableLine[]) => TableLine[];
  /** What the kitchen has, as the server order that holds it. Without a list, every line of the table. */
  markSentToKitchen: (tableId: string, orderId: string | null, sent?: ReadonlyArray<{ id: string; quantity: number }>) => void;
  /** Takes what was paid or cancelled off its table. A table with nothing left is free again. */
  releaseOrder: (orderId: string) => void;
  setSessionDiscount: (tableId: string, discount: TableDiscount | null) => void;
  loadFloorPlanFromBackend: () => Promise<void>;
  applyFloorRoomEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorTableEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorDecorEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorOverviewEvent: (payload: unknown) => void;
}

const DATA_KEY = "caisse_table_data";
const OVERVIEW_KEY = "caisse_floor_overview_background";

/** What this window last read or wrote: any other text comes from another window of the till. */
let seen: string | null = null;

function loadTableData(): TableData {
  seen = storage.get(DATA_KEY);
  try {
    return normalizeTableData(seen === null ? undefined : JSON.parse(seen));
  } catch (error) {
    console.error("[TableStore]", error);
    return normalizeTableData(undefined);
  }
}

function persistTableData({ rooms, tables, decor, sessions, currentRoomId, history }: TableData) {
  const text = JSON.stringify({ rooms, tables, decor, sessions, currentRoomId, history });
  if (storage.set(DATA_KEY, text)) seen = text;
  // The change stays in memory and is written again with the next one.
  else console.error("[TableStore] The tables could not be stored");
}

/** Who is at the till, as table sessions and their events name people. */
export function currentStaff(): { id: string; name: string } | null {
  const { user } = authStore.getState();
  return user ? { id: user.id, name: user.name || user.email } : null;
}

/** The session with whoever is at the till as its holder; a change of hands leaves an event. */
export function stampCurrentUser(session: TableSession): TableSession {
  const staff = currentStaff();
  if (!staff || session.servedBy?.id === staff.id) return session;
  if (!session.servedBy) return { ...session, servedBy: staff };
  const event = {
    id: uuid(),
    type: "CASHIER_CHANGED",
    fromName: session.servedBy.name,
    toName: staff.name,
    toId: staff.id,
    byName: staff.name,
    at: new Date().toISOString(),
  };
  return { ...session, servedBy: staff, handoffs: [...(session.handoffs ?? []), event] };
}

function newTableLine(line: NewTableLine): TableLine {
  const { lineDiscount } = line;
  return {
    id: uuid(),
    menuItemId: line.menuItemId,
    name: line.name,
    price: applyDiscount(line.price, lineDiscount),
    quantity: line.quantity,
    paidQuantity: 0,
    sent: false,
    ...(lineDiscount ? { lineDiscount, originalPrice: line.price } : {}),
    ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
    ...(line.note ? { note: line.note } : {}),
    ...(line.isHeld ? { isHeld: true } : {}),
  };
}

const isSharedFloorPlan = () => businessStore.getState().features.sharedFloorPlan;

/** The floor of the restaurant and the tables open on this till: one state, shared by its windows. */
export const tableStore = createStore<TableStoreState>()((set, get) => {
  /** With what other windows have done since: written whole, the state would otherwise undo their tables. */
  const latest = (): TableStoreState => {
    const text = storage.get(DATA_KEY);
    const { currentRoomId } = get();
    // Each window looks at a room of its own.
    if (text !== null && text !== seen) set({ ...loadTableData(), currentRoomId });
    return get();
  };
  globalThis.addEventListener?.("storage", ({ key }) => {
    if (key === DATA_KEY) latest();
  });

  /** Callers read `latest` for what they change. */
  const change = (changes: Partial<TableData>) => {
    persistTableData({ ...latest(), ...changes });
    set(changes);
  };

  const changeSession = (tableId: string, update: (session: TableSession) => TableSession) => {
    const { sessions } = latest();
    const session = sessions[tableId];
    if (session) change({ sessions: { ...sessions, [tableId]: update(session) } });
  };

  const setOverview = (url: string | undefined) => {
    if (!url) storage.remove(OVERVIEW_KEY);
    else if (!storage.set(OVERVIEW_KEY, url)) reportError("tableStore:writeOverviewBackground", new Error("The overview image could not be stored"));
    set({ overviewBackgroundUrl: url });
  };

  const applyEvent = (apply: (floor: Floor, kind: FloorChange, payload: Record<string, unknown>) => Partial<Floor> | null) => (kind: FloorChange, payload: unknown) => {
    if (!isSharedFloorPlan()) return;
    const changes = apply(latest(), kind, asRecord(payload));
    if (changes) change(changes);
  };

  return {
    ...loadTableData(),
    overviewBackgroundUrl: storage.get(OVERVIEW_KEY) ?? undefined,

    setCurrentRoom: (roomId) => change({ currentRoomId: roomId }),

    openSession: (tableId, covers) => {
      const { sessions } = latest();
      if (sessions[tableId]) return;
      const staff = currentStaff();
      const session: TableSession = {
        tableId,
        couverts: covers,
        items: [],
        openedAt: new Date().toISOString(),
        status: "open",
        ...(staff ? { servedBy: staff } : {}),
      };
      change({ sessions: { ...sessions, [tableId]: session } });
    },

    addLinesToTable: (tableId, lines) => {
      if (!latest().sessions[tableId]) return [];
      const added = lines.map(newTableLine);
      changeSession(tableId, (session) => stampCurrentUser({ ...session, items: [...session.items, ...added] }));
      return added;
    },

    markSentToKitchen: (tableId, orderId, sent) =>
      changeSession(tableId, (session) =>
        stampCurrentUser({
          ...session,
          items: sent ? splitSentLines(session.items, sent, orderId) : session.items.map((line) => ({ ...line, sent: true, isHeld: false })),
          ...(orderId ? { backendOrderIds: [...(session.backendOrderIds ?? []), orderId] } : {}),
        }),
      ),

    releaseOrder: (orderId) => {
      const { sessions } = latest();
      const session = Object.values(sessions).find(({ backendOrderIds }) => backendOrderIds?.includes(orderId));
      if (!session) return;
      const items = session.items.filter(({ backendOrderId }) => backendOrderId !== orderId);
      const backendOrderIds = session.backendOrderIds?.filter((id) => id !== orderId) ?? [];
      const { [session.tableId]: _left, ...others } = sessions;
      change({ sessions: items.length > 0 ? { ...others, [session.tableId]: { ...session, items, backendOrderIds } } : others });
    },

    setSessionDiscount: (tableId, discount) => changeSession(tableId, (session) => ({ ...session, discount })),

    loadFloorPlanFromBackend: async () => {
      if (!isSharedFloorPlan()) return;
      const restaurantId = authStore.getState().user?.restaurantId;
      try {
        const client = getClient();
        const [rooms, overview] = await Promise.all([
          client.get("/api/admin/floor/rooms"),
          client.get("/api/admin/floor/overview").catch(() => undefined),
        ]);
        // One restaurant's floor must not replace another's.
        if (authStore.getState().user?.restaurantId !== restaurantId) return;
        setOverview(overviewBackgroundOf(asRecord(overview?.data).data));
        change(floorFromRooms(asList(asRecord(rooms.data).data), get().currentRoomId));
      } catch (error) {
        reportError("tableStore:loadFloorPlanFromBackend", error);
      }
    },

    applyFloorRoomEvent: applyEvent(applyRoomEvent),
    applyFloorTableEvent: applyEvent(applyTableEvent),
    applyFloorDecorEvent: applyEvent(applyDecorEvent),
    applyFloorOverviewEvent: (payload) => {
      if (isSharedFloorPlan()) setOverview(overviewBackgroundOf(payload));
    },
  };
});

onRestaurantReload(() => tableStore.setState(loadTableData()));
