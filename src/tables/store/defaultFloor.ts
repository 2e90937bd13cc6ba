import { isRecord } from "@/core/lib/json";
import type { FloorRoom, FloorTable } from "./floorData";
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

/** Mends a stored record part by part. Sessions and history are money owed and taken: they stay as they are. */
export function normalizeTableData(value: unknown): TableData {
  const data: Partial<TableData> = isRecord(value) ? value : {};
  const rooms = Array.isArray(data.rooms) && data.rooms.length > 0 ? data.rooms : [DEFAULT_ROOM];
  const tables = Array.isArray(data.tables) ? data.tables : DEFAULT_TABLES;

  return {
    rooms,
    tables: tables.map((table, index) => placed(table, index, rooms)),
    decor: Array.isArray(data.decor) ? data.decor : [],
    sessions: data.sessions ?? {},
    currentRoomId: data.currentRoomId ?? rooms[0]?.id ?? null,
    history: Array.isArray(data.history) ? data.history : [],
  };
}
