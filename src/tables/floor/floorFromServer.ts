import { asList, asRecord, asText, isRecord, type JsonRecord } from "@/core/lib/json";
import { tr } from "@/i18n";
import { cornersOf, DEFAULT_TABLE_SIZE } from "@/tables/store/defaultFloor";
import type { DecorType, FloorDecor, FloorRoom, FloorTable, FloorZone } from "@/tables/store/floorData";
import { type AnyItem, type Floor, fromServer, keepingUnsent } from "./unsent";

/** What the server tells about the shared floor plan, put into the shapes and the state of this till. Pure. */

export type FloorChange = "created" | "updated" | "deleted";

const DECOR_DEFAULTS: Readonly<Record<DecorType, { width: number; height: number; label?: string }>> = {
  wall: { width: 200, height: 12 },
  bar: { width: 240, height: 60, label: "Bar" },
  door: { width: 60, height: 12, label: "Porte" },
  window: { width: 100, height: 8 },
  plant: { width: 40, height: 40 },
  text: { width: 120, height: 32, label: "Texte" },
  polywall: { width: 1, height: 1 },
};

/** The size and label of a new decor item. Read when it is made: the label follows the language. */
export function decorDefaultsFor(type: string): { width: number; height: number; label?: string } {
  const { width, height, label } = DECOR_DEFAULTS[type as DecorType] ?? { width: 40, height: 40 };
  return { width, height, ...(label ? { label: tr(label) } : {}) };
}

/** The given fields that the record really has, so that a partial message changes only what it names. */
function present<T>(record: JsonRecord, fields: readonly (keyof T & string)[]): Partial<T> {
  return Object.fromEntries(
    fields.filter((field) => record[field] !== undefined).map((field) => [field, record[field]]),
  ) as Partial<T>;
}

export function roomFromWire(value: unknown): FloorRoom {
  const room = asRecord(value);
  const zones = asList(room.zones) as FloorZone[];

  return {
    id: String(room.id),
    name: asText(room.name) ?? "",
    order: Number(room.order ?? 0),
    ...(asText(room.backgroundImage) ? { backgroundUrl: String(room.backgroundImage) } : {}),
    ...(room.canvasWidth ? { canvasWidth: Number(room.canvasWidth) } : {}),
    ...(zones.length > 0 ? { zones } : {}),
  };
}

const TABLE_FIELDS = [
  "id",
  "name",
  "seats",
  "roomId",
  "x",
  "y",
  "width",
  "height",
  "rotation",
  "shape",
  "version",
] as const;

export const tableFromWire = (value: unknown): FloorTable =>
  present<FloorTable>(asRecord(value), TABLE_FIELDS) as FloorTable;

export function decorFromWire(value: unknown): FloorDecor {
  const decor = asRecord(value);
  const type = (asText(decor.kind) ?? "wall") as DecorType;
  const defaults = decorDefaultsFor(type);
  const label = asText(decor.label) ?? defaults.label;

  return {
    id: String(decor.id),
    roomId: asText(decor.roomId) ?? "",
    type,
    x: Number(decor.x ?? 0),
    y: Number(decor.y ?? 0),
    width: Number(decor.width ?? defaults.width),
    height: Number(decor.height ?? defaults.height),
    ...(typeof decor.rotation === "number" ? { rotation: decor.rotation } : {}),
    ...(label ? { label } : {}),
    ...(Array.isArray(decor.points) ? { points: cornersOf(decor.points) } : {}),
  };
}

/** The server's whole plan. The room on screen stays when it still exists. */
export function floorFromRooms(values: readonly unknown[], currentRoomId: string | null): Floor {
  const wire = values.map(asRecord);
  const rooms = wire.map(roomFromWire);

  return {
    rooms,
    tables: wire.flatMap((room) => asList(room.tables)).map(tableFromWire),
    decor: wire.flatMap((room) => asList(room.decor)).map(decorFromWire),
    currentRoomId: rooms.some((room) => room.id === currentRoomId) ? currentRoomId : (rooms[0]?.id ?? null),
  };
}

/**
 * The server's plan with what it does not know yet: changes that are on their way, and items whose creation waits.
 * How high a room is follows from its picture and never leaves the device.
 */
export function mergedPlan(local: Floor, server: Floor, waitingIds: ReadonlySet<string>): Floor {
  const merge = <T extends AnyItem>(own: readonly T[], theirs: readonly T[]): T[] => {
    const byId = new Map(own.map((item) => [item.id, item]));

    return [
      ...theirs.map((item) => keepingUnsent(byId.get(item.id), item)),
      ...own.filter(({ id }) => waitingIds.has(id)),
    ];
  };

  const heights = new Map(local.rooms.map(({ id, canvasHeight }) => [id, canvasHeight]));
  const rooms = merge(local.rooms, server.rooms).map((room) =>
    heights.get(room.id) ? { ...room, canvasHeight: heights.get(room.id) } : room,
  );
  const inRooms = <T extends { roomId: string }>(items: readonly T[]) =>
    items.filter(({ roomId }) => rooms.some(({ id }) => id === roomId));

  return {
    rooms,
    tables: inRooms(merge(local.tables, server.tables)),
    decor: inRooms(merge(local.decor, server.decor)),
    currentRoomId: rooms.some(({ id }) => id === local.currentRoomId) ? local.currentRoomId : (rooms[0]?.id ?? null),
  };
}

const replaced = <T extends { id: string }>(items: readonly T[], id: string, change: (item: T) => T): T[] =>
  items.map((item) => (item.id === id ? change(item) : item));

/** The floor after a change made elsewhere, or null when it changes nothing here. */
export function applyRoomEvent(floor: Floor, kind: FloorChange, payload: JsonRecord): Partial<Floor> | null {
  const id = asText(payload.roomId);
  if (!id) return null;

  const known = floor.rooms.some((room) => room.id === id);
  if (kind === "created")
    return known ? null : { rooms: [...floor.rooms, roomFromWire({ id, name: payload.name, order: payload.order })] };
  if (!known) return null;

  if (kind === "deleted") {
    if (floor.rooms.length <= 1) return null;
    const rooms = floor.rooms.filter((room) => room.id !== id);

    return {
      rooms,
      tables: floor.tables.filter((table) => table.roomId !== id),
      decor: floor.decor.filter((item) => item.roomId !== id),
      currentRoomId: floor.currentRoomId === id ? (rooms[0]?.id ?? null) : floor.currentRoomId,
    };
  }

  const changes: Partial<FloorRoom> = {
    ...present<FloorRoom>(payload, ["name", "order"]),
    ...("backgroundImage" in payload ? { backgroundUrl: asText(payload.backgroundImage) } : {}),
    ...(typeof payload.canvasWidth === "number" ? { canvasWidth: payload.canvasWidth } : {}),
    ...(Array.isArray(payload.zones) ? { zones: payload.zones as FloorZone[] } : {}),
  };

  return { rooms: replaced(floor.rooms, id, (room) => fromServer(room, changes)) };
}

export const tableChangesOf = (payload: JsonRecord): Partial<FloorTable> =>
  present<FloorTable>(payload, ["x", "y", "width", "height", "rotation", "name", "seats", "shape", "version"]);

export function applyTableEvent(floor: Floor, kind: FloorChange, payload: JsonRecord): Partial<Floor> | null {
  const id = asText(payload.tableId);
  if (!id) return null;

  const known = floor.tables.some((table) => table.id === id);

  if (kind === "created") {
    if (known) return null;
    const defaults: FloorTable = {
      id,
      roomId: floor.currentRoomId ?? "",
      name: "",
      x: 0,
      y: 0,
      seats: 1,
      width: DEFAULT_TABLE_SIZE,
      height: DEFAULT_TABLE_SIZE,
      rotation: 0,
      shape: "rect",
      version: 0,
    };

    return { tables: [...floor.tables, { ...defaults, ...present<FloorTable>(payload, TABLE_FIELDS), id }] };
  }

  if (!known) return null;
  if (kind === "deleted") return { tables: floor.tables.filter((table) => table.id !== id) };

  const changes = tableChangesOf(payload);

  return {
    tables: replaced(floor.tables, id, (table) => ({
      ...fromServer(table, changes),
      pendingSync: table.unsent !== undefined,
    })),
  };
}

export function applyDecorEvent(floor: Floor, kind: FloorChange, payload: JsonRecord): Partial<Floor> | null {
  const id = asText(payload.decorId);
  if (!id) return null;

  const known = floor.decor.some((item) => item.id === id);
  const described = decorFromWire({ ...payload, id, roomId: payload.roomId ?? floor.currentRoomId ?? "" });
  if (kind === "created") return known ? null : { decor: [...floor.decor, described] };
  if (!known) return null;
  if (kind === "deleted") return { decor: floor.decor.filter((item) => item.id !== id) };
  return { decor: replaced(floor.decor, id, (item) => keepingUnsent(item, { ...described, roomId: item.roomId })) };
}

export const overviewBackgroundOf = (payload: unknown): string | undefined =>
  isRecord(payload) ? asText(payload.backgroundImage) || undefined : undefined;
