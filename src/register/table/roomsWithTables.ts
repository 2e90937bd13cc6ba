import { byTableName } from "@/tables/byTableName";
import type { FloorRoom, FloorTable } from "@/tables/store/floorData";

export const sortedRooms = (rooms: readonly FloorRoom[]): FloorRoom[] => [...rooms].sort((a, b) => a.order - b.order);

/** The rooms that have tables, each with its own in the order in which people count them. */
export const roomsWithTables = (
  rooms: readonly FloorRoom[],
  tables: readonly FloorTable[],
): Array<{ room: FloorRoom; tables: FloorTable[] }> =>
  sortedRooms(rooms)
    .map((room) => ({
      room,
      tables: tables.filter((table) => table.roomId === room.id).sort((a, b) => byTableName.compare(a.name, b.name)),
    }))
    .filter(({ tables: own }) => own.length > 0);
