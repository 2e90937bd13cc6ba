import { uuid } from "@/core/lib/ids";
import { definedOnly } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { DEFAULT_TABLE_SIZE } from "@/tables/store/defaultFloor";
import type { DecorType, FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import type { StateAccess } from "@/tables/store/stateAccess";
import type { TableData } from "@/tables/store/tableData";
import { isPhotoStored } from "@/tables/store/tableStorage";
import { decorDefaultsFor } from "./floorFromServer";
import type { FloorSync } from "./floorSync";
import {
  clampToRoom,
  collidesWithOthers,
  DEFAULT_CANVAS_WIDTH,
  findFreeTableSlot,
  layoutHasOverlap,
  type PlacedItem,
  type Point,
  polywallBounds,
  type Rect,
  roomSize,
} from "./geometry";
import { renamed, withServedTables } from "./itemIds";
import { freeTableNames, generateRoomLayout, type RoomLayout } from "./roomLayouts";
import { allUnsent, edited, type Floor, type FloorItems, type FloorKind, itemOf, withItem } from "./unsent";

export interface NewTable {
  name: string;
  seats: number;
  roomId?: string;
  x?: number;
  y?: number;
  shape?: FloorTable["shape"];
}

export interface NewDecor {
  type: DecorType;
  roomId?: string;
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  label?: string;
  /** The corners of a drawn wall, on the plan. */
  points?: readonly Point[];
}

export type RoomChanges = Partial<
  Pick<FloorRoom, "name" | "order" | "backgroundUrl" | "canvasWidth" | "canvasHeight" | "zones">
>;
export type TableChanges = Partial<
  Pick<FloorTable, "name" | "seats" | "x" | "y" | "width" | "height" | "rotation" | "shape">
>;
export type DecorChanges = Partial<Pick<FloorDecor, "x" | "y" | "width" | "height" | "rotation" | "label" | "points">>;

export interface GroupMove extends Point {
  id: string;
  kind: "table" | "decor";
}

/** Changes of the plan. What is refused changes nothing, and says so where it can: null or false. */
export interface FloorEditActions {
  setCurrentRoom: (roomId: string) => void;
  addRoom: (name: string) => string;
  renameRoom: (roomId: string, name: string) => void;
  /** The last room stays. Tables where guests sit move to another one until they leave. */
  removeRoom: (roomId: string) => void;
  /** Undoes the removal of a room. */
  restoreRoom: (room: FloorRoom, index: number, tables: readonly FloorTable[], decor: readonly FloorDecor[]) => void;
  reorderRooms: (roomIds: readonly string[]) => void;
  updateRoom: (roomId: string, changes: RoomChanges) => void;
  /** Gives the plan another width, and moves what stands on it in proportion. */
  resizeRoomPlan: (roomId: string, width: number) => void;
  /** Fills an empty room with tables. */
  applyRoomLayout: (roomId: string, kind: RoomLayout, count: number) => void;
  addTable: (table: NewTable) => string | null;
  addTablesBulk: (tables: ReadonlyArray<Pick<NewTable, "name" | "seats" | "roomId">>) => void;
  duplicateTable: (tableId: string) => string | null;
  /** False while guests sit there. */
  removeTable: (tableId: string) => boolean;
  restoreTable: (table: FloorTable) => void;
  updateTable: (tableId: string, changes: TableChanges) => void;
  moveTable: (tableId: string, x: number, y: number) => void;
  addDecor: (decor: NewDecor) => string | null;
  duplicateDecor: (decorId: string) => string | null;
  removeDecor: (decorId: string) => void;
  restoreDecor: (decor: FloorDecor) => void;
  updateDecor: (decorId: string, changes: DecorChanges) => void;
  moveDecor: (decorId: string, x: number, y: number) => void;
  /** Moves things of one room in one step, or none of them: false when they would stand in the way of anything. */
  moveGroup: (moves: readonly GroupMove[]) => boolean;
  /** The id by which a room, table or decor item goes now: the server gives its own. */
  currentFloorId: (id: string) => string;
}

const DUPLICATE_OFFSET = 20;
const TABLE_BOX = { width: DEFAULT_TABLE_SIZE, height: DEFAULT_TABLE_SIZE };

const tablesIn = ({ tables }: Floor, roomId: string) => tables.filter((table) => table.roomId === roomId);
const itemsIn = (floor: Floor, roomId: string): PlacedItem[] => [
  ...tablesIn(floor, roomId),
  ...floor.decor.filter((item) => item.roomId === roomId),
];
const hasNewSize = (item: Rect, changes: Partial<Rect>) =>
  (changes.width ?? item.width) !== item.width || (changes.height ?? item.height) !== item.height;

/** The copy is a new item: what the server said of the original, such as its version, is not true of it. */
function copyOf<T extends FloorTable | FloorDecor>(item: T, id: string): T {
  const { version: _version, pendingSync: _pending, unsent: _unsent, isGone: _gone, ...copy } = item as FloorTable;
  return { ...copy, id } as T;
}

/** How far things that move together must be pushed back so that all of them stay in the room. */
function shiftIntoRoom(items: readonly Rect[], room: FloorRoom | undefined): Point {
  const plan = roomSize(room);

  const along = (starts: readonly number[], ends: readonly number[], length: number) => {
    const over = Math.max(0, Math.max(...ends) - length);
    return Math.max(-Math.min(...starts), -over);
  };

  return {
    x: along(
      items.map(({ x }) => x),
      items.map(({ x, width }) => x + width),
      plan.width,
    ),
    y: along(
      items.map(({ y }) => y),
      items.map(({ y, height }) => y + height),
      plan.height,
    ),
  };
}

export function floorEditActions(
  { latest, change }: Pick<StateAccess, "latest" | "change">,
  sync: FloorSync,
  isShared: () => boolean,
): FloorEditActions {
  const { currentId } = sync;
  const newEntityId = (kind: FloorKind) => sync.newId(kind, uuid);

  const roomFor = (floor: Floor, roomId?: string): FloorRoom | undefined => {
    const wanted = roomId === undefined ? undefined : floor.rooms.find(({ id }) => id === currentId(roomId));
    return wanted ?? floor.rooms.find(({ id }) => id === floor.currentRoomId) ?? floor.rooms[0];
  };

  /** Writes items that are new to the server; those of other lists come with `more`. */
  const add = <K extends FloorKind>(kind: K, items: ReadonlyArray<FloorItems[K]>, more: Partial<TableData> = {}) => {
    const marked = isShared() && kind === "tables" ? items.map((item) => ({ ...item, pendingSync: true })) : items;
    change({ [kind]: [...latest()[kind], ...marked], ...more });
    for (const item of items) void sync.created(kind, item);
  };

  const changed = <T extends FloorRoom | FloorTable | FloorDecor>(kind: FloorKind, item: T, changes: Partial<T>): T =>
    isShared() ? edited(kind, item, changes) : { ...item, ...changes };

  const edit = <K extends FloorKind>(kind: K, id: string, changes: Partial<FloorItems[K]>) => {
    change(withItem(latest(), kind, id, (item) => changed(kind, item, changes)));
    void sync.send(kind, id);
  };

  /** A thing that comes back is new to the server, which forgot it; whoever asks for it by its old name finds it. */
  const returningId = (kind: FloorKind, id: string): string => {
    const next = isShared() ? newEntityId(kind) : id;
    sync.isNowCalled(currentId(id), next);
    return next;
  };

  const placeOfCopy = (floor: Floor, item: FloorTable | FloorDecor): Point => {
    const place = clampToRoom(
      { ...item, x: item.x + DUPLICATE_OFFSET, y: item.y + DUPLICATE_OFFSET },
      roomFor(floor, item.roomId),
    );
    const others = itemsIn(floor, item.roomId);
    return collidesWithOthers({ ...item, ...place }, item.id, others) ? findFreeTableSlot(others, item) : place;
  };

  const duplicate = <K extends "tables" | "decor">(kind: K, id: string): string | null => {
    const floor = latest();
    const source = itemOf(floor, kind, currentId(id));
    if (!source) return null;

    const copy = { ...copyOf(source, newEntityId(kind)), ...placeOfCopy(floor, source) };
    add(kind, [copy]);
    return copy.id;
  };

  const restore = <K extends "tables" | "decor">(kind: K, item: FloorItems[K]) => {
    const floor = latest();
    if (itemOf(floor, kind, currentId(item.id)) || floor.rooms.length === 0) return;
    add(kind, [
      { ...copyOf(item, returningId(kind, item.id)), roomId: roomFor(floor, item.roomId)?.id ?? item.roomId },
    ]);
  };

  return {
    setCurrentRoom: (roomId) => change({ currentRoomId: currentId(roomId) }),

    addRoom: (name) => {
      const { rooms } = latest();
      const room: FloorRoom = { id: newEntityId("rooms"), name, order: (rooms.at(-1)?.order ?? 0) + 1 };
      add("rooms", [room], { currentRoomId: room.id });
      return room.id;
    },

    renameRoom: (roomId, name) => edit("rooms", currentId(roomId), { name }),

    removeRoom: (roomId) => {
      const id = currentId(roomId);
      const data = latest();
      if (data.rooms.length <= 1 || !itemOf(data, "rooms", id)) return;

      const rooms = data.rooms.filter((room) => room.id !== id);
      const floor: Floor = {
        rooms,
        tables: data.tables.filter((table) => table.roomId !== id),
        decor: data.decor.filter((item) => item.roomId !== id),
        currentRoomId: data.currentRoomId === id ? (rooms[0]?.id ?? null) : data.currentRoomId,
      };

      change(withServedTables(data, floor));
      void sync.removed("rooms", id);
    },

    restoreRoom: (room, index, tables, decor) => {
      const data = latest();
      if (itemOf(data, "rooms", currentId(room.id))) return;

      const { unsent: _unsent, isGone: _gone, ...known } = room;
      const back: FloorRoom = { ...known, id: returningId("rooms", room.id) };
      const ownTables: FloorTable[] = [];
      let next: TableData = data;

      for (const table of tables) {
        const before = currentId(table.id);
        const id = returningId("tables", table.id);
        // Guests who stayed, at a table that was moved elsewhere meanwhile, come back with it.
        if (itemOf(next, "tables", before)) next = { ...next, ...renamed(next, "tables", before, id) };
        ownTables.push({ ...copyOf(table, id), roomId: back.id, ...(isShared() ? { pendingSync: true } : {}) });
      }

      const ownDecor = decor.map((item) => ({ ...copyOf(item, returningId("decor", item.id)), roomId: back.id }));
      const others = <T extends { id: string }>(items: readonly T[], own: readonly T[]) =>
        items.filter(({ id }) => !own.some((item) => item.id === id));

      change({
        sessions: next.sessions,
        history: next.history,
        rooms: data.rooms.toSpliced(index, 0, isShared() ? allUnsent("rooms", back) : back),
        tables: [...others(next.tables, ownTables), ...ownTables],
        decor: [...others(next.decor, ownDecor), ...ownDecor],
        currentRoomId: back.id,
      });
      void sync.created("rooms", back);
      for (const table of ownTables) void sync.created("tables", table);
      for (const item of ownDecor) void sync.created("decor", item);
    },

    reorderRooms: (roomIds) => {
      const { rooms } = latest();
      const named = roomIds.flatMap((id) => itemOf(latest(), "rooms", currentId(id)) ?? []);
      change({
        rooms: [...named, ...rooms.filter((room) => !named.includes(room))].map((room, order) => ({ ...room, order })),
      });
    },

    updateRoom: (roomId, changes) => {
      const id = currentId(roomId);
      edit("rooms", id, changes);
      if (changes.backgroundUrl && !isPhotoStored(id, changes.backgroundUrl))
        toast(tr("Plus assez de place sur cet appareil : l'image de la salle ne sera pas gardée."), "warning");
    },

    resizeRoomPlan: (roomId, width) => {
      const data = latest();
      const room = itemOf(data, "rooms", currentId(roomId));
      const ratio = width / (room?.canvasWidth ?? DEFAULT_CANVAS_WIDTH);
      if (!room || ratio === 1 || !Number.isFinite(ratio)) return;

      const scaled = <K extends "tables" | "decor">(kind: K) =>
        (data[kind] as ReadonlyArray<FloorTable | FloorDecor>).map((item) =>
          item.roomId === room.id
            ? changed(kind, item, { x: Math.round(item.x * ratio), y: Math.round(item.y * ratio) })
            : item,
        );
      const plan = {
        canvasWidth: width,
        ...(room.canvasHeight ? { canvasHeight: Math.round(room.canvasHeight * ratio) } : {}),
      };

      change({
        ...withItem(data, "rooms", room.id, (item) => changed("rooms", item, plan)),
        tables: scaled("tables") as FloorTable[],
        decor: scaled("decor") as FloorDecor[],
      });
      void sync.sendAll();
    },

    applyRoomLayout: (roomId, kind, count) => {
      const id = currentId(roomId);
      if (!itemOf(latest(), "rooms", id) || tablesIn(latest(), id).length > 0) return;
      const names = freeTableNames(latest().tables, count);
      add(
        "tables",
        generateRoomLayout(kind, count).map((place, index) => ({
          ...place,
          name: names[index] ?? place.name,
          id: newEntityId("tables"),
          roomId: id,
        })),
      );
    },

    addTable: ({ name, seats, roomId, x, y, shape = "rect" }) => {
      const floor = latest();
      const room = roomFor(floor, roomId);
      if (!room) return null;

      const place = x !== undefined && y !== undefined ? { x, y } : findFreeTableSlot(tablesIn(floor, room.id));
      const table: FloorTable = {
        id: newEntityId("tables"),
        name,
        seats,
        roomId: room.id,
        ...place,
        ...TABLE_BOX,
        shape,
      };

      add("tables", [table]);
      return table.id;
    },

    addTablesBulk: (tables) => {
      const floor = latest();
      const added: FloorTable[] = [];

      for (const { name, seats, roomId } of tables) {
        const room = roomFor(floor, roomId);
        if (!room) return;
        const place = findFreeTableSlot([
          ...tablesIn(floor, room.id),
          ...added.filter((table) => table.roomId === room.id),
        ]);

        added.push({ id: newEntityId("tables"), name, seats, roomId: room.id, ...place, ...TABLE_BOX, shape: "rect" });
      }

      add("tables", added);
    },

    duplicateTable: (tableId) => duplicate("tables", tableId),

    removeTable: (tableId) => {
      const id = currentId(tableId);
      const { sessions, tables } = latest();
      if (sessions[id]) return false;
      if (!itemOf(latest(), "tables", id)) return true;

      change({ tables: tables.filter((table) => table.id !== id) });
      void sync.removed("tables", id);
      return true;
    },

    restoreTable: (table) => restore("tables", table),

    updateTable: (tableId, changes) => {
      const floor = latest();
      const table = itemOf(floor, "tables", currentId(tableId));
      if (!table) return;

      const next = { ...table, ...changes };
      if (
        hasNewSize(table, changes) &&
        collidesWithOthers({ ...next, x: table.x, y: table.y }, table.id, tablesIn(floor, table.roomId))
      )
        return;

      const isMoved = changes.x !== undefined || changes.y !== undefined;
      edit("tables", table.id, { ...changes, ...(isMoved ? clampToRoom(next, roomFor(floor, table.roomId)) : {}) });
    },

    moveTable: (tableId, x, y) => {
      const floor = latest();
      const table = itemOf(floor, "tables", currentId(tableId));
      if (!table) return;

      const place = clampToRoom({ ...table, x, y }, roomFor(floor, table.roomId));
      if (!collidesWithOthers({ ...table, ...place }, table.id, tablesIn(floor, table.roomId)))
        edit("tables", table.id, place);
    },

    addDecor: ({ type, roomId, x, y, points, ...given }) => {
      const floor = latest();
      const room = roomFor(floor, roomId);
      if (!room) return null;

      const id = newEntityId("decor");

      if (type === "polywall" && points && points.length > 0) {
        add("decor", [{ id, roomId: room.id, type, ...polywallBounds(points) }]);
        return id;
      }

      const { width, height, label } = { ...decorDefaultsFor(type), ...definedOnly(given) };
      const place =
        x !== undefined && y !== undefined ? { x, y } : findFreeTableSlot(itemsIn(floor, room.id), { width, height });

      add("decor", [{ id, roomId: room.id, type, ...place, width, height, ...(label ? { label } : {}) }]);
      return id;
    },

    duplicateDecor: (decorId) => duplicate("decor", decorId),

    removeDecor: (decorId) => {
      const id = currentId(decorId);
      if (!itemOf(latest(), "decor", id)) return;
      change({ decor: latest().decor.filter((item) => item.id !== id) });
      void sync.removed("decor", id);
    },

    restoreDecor: (decor) => restore("decor", decor),

    updateDecor: (decorId, changes) => {
      const floor = latest();
      const item = itemOf(floor, "decor", currentId(decorId));
      if (!item) return;
      if (
        hasNewSize(item, changes) &&
        collidesWithOthers({ ...item, ...changes, x: item.x, y: item.y }, item.id, itemsIn(floor, item.roomId))
      )
        return;

      edit("decor", item.id, changes);
    },

    moveDecor: (decorId, x, y) => {
      const floor = latest();
      const item = itemOf(floor, "decor", currentId(decorId));
      if (!item) return;

      const place = { x: Math.max(0, Math.round(x)), y: Math.max(0, Math.round(y)) };
      if (!collidesWithOthers({ ...item, ...place }, item.id, itemsIn(floor, item.roomId)))
        edit("decor", item.id, place);
    },

    moveGroup: (moves) => {
      const data = latest();
      const wanted = new Map(moves.map(({ id, x, y }) => [currentId(id), { x, y }]));
      const before = [...data.tables, ...data.decor].filter(({ id }) => wanted.has(id));
      const roomId = before[0]?.roomId;
      if (roomId === undefined) return false;

      const shift = shiftIntoRoom(
        before.map((item) => ({ ...item, ...wanted.get(item.id) })),
        roomFor(data, roomId),
      );

      const placeOf = (id: string): Point | undefined => {
        const place = wanted.get(id);
        return place && { x: Math.round(place.x + shift.x), y: Math.round(place.y + shift.y) };
      };

      const moved = before.map((item) => ({ ...item, ...placeOf(item.id) }));
      if (
        layoutHasOverlap(
          moved,
          itemsIn(data, roomId).filter(({ id }) => !wanted.has(id)),
          before,
        )
      )
        return false;

      const inPlace = <K extends "tables" | "decor">(kind: K) =>
        (data[kind] as ReadonlyArray<FloorTable | FloorDecor>).map((item) =>
          wanted.has(item.id) ? changed(kind, item, { ...placeOf(item.id) }) : item,
        );

      change({ tables: inPlace("tables") as FloorTable[], decor: inPlace("decor") as FloorDecor[] });
      void sync.sendAll();
      return true;
    },

    currentFloorId: currentId,
  };
}
