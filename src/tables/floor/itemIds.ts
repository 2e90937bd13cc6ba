import type { TableData } from "@/tables/store/tableData";
import { collidesWithOthers, findFreeTableSlot } from "./geometry";
import type { Floor, FloorKind } from "./unsent";

/** What hangs on the ids of the plan: open tables above all. Pure. */

/** An item under another id, with whatever was there under the old one. */
export function renamed(data: TableData, kind: FloorKind, from: string, to: string): Partial<TableData> {
  const change = <T extends { id: string }>(items: readonly T[]) =>
    items.filter(({ id }) => id !== to).map((item) => (item.id === from ? { ...item, id: to } : item));
  const inRoom = <T extends { roomId: string }>(items: readonly T[]) =>
    items.map((item) => (item.roomId === from ? { ...item, roomId: to } : item));

  if (kind === "decor") return { decor: change(data.decor) };

  if (kind === "rooms") {
    return {
      rooms: change(data.rooms),
      tables: inRoom(data.tables),
      decor: inRoom(data.decor),
      currentRoomId: data.currentRoomId === from ? to : data.currentRoomId,
    };
  }

  const { [from]: session, ...others } = data.sessions;

  return {
    tables: change(data.tables),
    history: data.history.map((closed) => (closed.tableId === from ? { ...closed, tableId: to } : closed)),
    ...(session ? { sessions: { ...others, [to]: { ...session, tableId: to } } } : {}),
  };
}

/** The new plan, with the tables that are no longer on it while guests sit there: they still have to pay. */
export function withServedTables(
  { tables, rooms, sessions }: Pick<TableData, "tables" | "rooms" | "sessions">,
  after: Floor,
): Floor {
  const served = tables.filter(({ id }) => sessions[id] && !after.tables.some((table) => table.id === id));
  if (served.length === 0) return after;

  // A plan without any room has nowhere to put them: their own stays as well.
  const kept =
    after.rooms.length > 0
      ? after.rooms
      : rooms.filter(({ id }) => served.some(({ roomId }) => roomId === id)).map((room) => ({ ...room, isGone: true }));
  const result = {
    ...after,
    rooms: kept,
    tables: [...after.tables],
    currentRoomId: after.currentRoomId ?? kept[0]?.id ?? null,
  };

  for (const table of served) {
    const roomId = kept.some(({ id }) => id === table.roomId) ? table.roomId : (kept[0]?.id ?? table.roomId);
    const others = result.tables.filter((other) => other.roomId === roomId);
    const isPlaceFree = roomId === table.roomId && !collidesWithOthers(table, table.id, others);
    const place = isPlaceFree ? {} : findFreeTableSlot(others, table);
    result.tables.push({ ...table, ...place, roomId, isGone: true, pendingSync: true });
  }

  return result;
}

/** Whatever stayed on the plan for its guests goes with them. */
export function withoutLeftTables(data: TableData): TableData {
  const hasLeft = ({ id, isGone }: TableData["tables"][number]) => isGone === true && !data.sessions[id];
  if (!data.tables.some(hasLeft)) return data;

  const tables = data.tables.filter((table) => !hasLeft(table));
  const rooms = data.rooms.filter(({ id, isGone }) => !isGone || tables.some(({ roomId }) => roomId === id));

  return {
    ...data,
    tables,
    rooms,
    currentRoomId: rooms.some(({ id }) => id === data.currentRoomId) ? data.currentRoomId : (rooms[0]?.id ?? null),
  };
}
