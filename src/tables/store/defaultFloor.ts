import { isRecord, toNumber } from "@/core/lib/json";
import type { FloorDecor, FloorRoom, FloorTable } from "./floorData";
import type { TableData } from "./tableData";

export const DEFAULT_TABLE_SIZE = 110;

/** The grid on which tables without a place stand: five to a row. */
const gridPosition = (index: number) => ({ x: 40 + (index % 5) * 140, y: 40 + Math.floor(index / 5) * 140 });

export const DEFAULT_ROOM: Readonly<FloorRoom> = { id: "room-default", name: "Salle principale", order: 0 };

export const DEFAULT_TABLES: readonly FloorTable[] = Array.from({ length: 10 }, (_, index) => ({
  id: `default-t${index + 1}`,
  name: `T${index + 1}`,
  seats: 4,
  roomId: DEFAULT_ROOM.id,
  ...gridPosition(index),
  width: DEFAULT_TABLE_SIZE,
  height: DEFAULT_TABLE_SIZE,
  shape: "rect",
}));

function placed(table: FloorTable, index: number, rooms: readonly FloorRoom[]): FloorTable {
  const hasRoom = rooms.some((room) => room.id === table.roomId);
  const hasPlace = [table.x, table.y, table.width, table.height, table.shape].every(
    (value) => value !== undefined && value !== null,
  );

  if (hasRoom && hasPlace) return table;

  const grid = gridPosition(index);

  return {
    id: table.id,
    name: table.name,
    seats: table.seats,
    roomId: hasRoom ? table.roomId : (rooms[0]?.id ?? DEFAULT_ROOM.id),
    x: table.x ?? grid.x,
    y: table.y ?? grid.y,
    width: table.width ?? DEFAULT_TABLE_SIZE,
    height: table.height ?? DEFAULT_TABLE_SIZE,
    shape: table.shape ?? "rect",
    ...(table.rotation === undefined ? {} : { rotation: table.rotation }),
  };
}

/** The corners of a drawn wall, whether they are written as points, as pairs or as one row of numbers. */
export function cornersOf(points: readonly unknown[]): NonNullable<FloorDecor["points"]> {
  const row = points.flatMap((point): unknown => (isRecord(point) ? [point.x, point.y] : point));
  return row.flatMap((x, index) => (index % 2 === 0 ? [{ x: toNumber(x), y: toNumber(row[index + 1]) }] : []));
}

/** The entries of a list that have these texts: what is drawn cannot do without them. */
const withTexts = <T>(list: readonly T[], ...fields: Array<keyof T & string>): T[] =>
  list.filter((entry) => isRecord(entry) && fields.every((field) => typeof entry[field] === "string"));

/** Mends a stored record part by part. Sessions are money that is owed: whoever stores them sees to them. */
export function normalizeTableData(value: unknown): TableData {
  const data: Partial<TableData> = isRecord(value) ? value : {};
  const stored = Array.isArray(data.rooms) ? withTexts(data.rooms, "id", "name") : [];
  const rooms = stored.length > 0 ? stored : [DEFAULT_ROOM];
  const tables = Array.isArray(data.tables) ? withTexts(data.tables, "id", "name") : DEFAULT_TABLES;
  const decor = Array.isArray(data.decor) ? withTexts(data.decor, "id") : [];

  return {
    rooms,
    tables: tables.map((table, index) => placed(table, index, rooms)),
    decor: decor.map((item) => (Array.isArray(item.points) ? { ...item, points: cornersOf(item.points) } : item)),
    sessions: data.sessions ?? {},
    currentRoomId: data.currentRoomId ?? rooms[0]?.id ?? null,
    history: Array.isArray(data.history) ? withTexts(data.history, "tableName", "closedAt") : [],
  };
}
