import type { FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";

export interface RoomView {
  currentRoom?: FloorRoom;
  tablesInRoom: FloorTable[];
  decorInRoom: FloorDecor[];
  selectedTables: FloorTable[];
  selectedDecors: FloorDecor[];
  selectedHasSession: boolean;
}

/** What a screen shows of the plan: one room, and what is chosen in it. */
export function selectRoomView(
  rooms: readonly FloorRoom[],
  currentRoomId: string | null,
  tables: readonly FloorTable[],
  decor: readonly FloorDecor[],
  sessions: Readonly<Record<string, TableSession>>,
  selectedTableIds: readonly string[] = [],
  selectedDecorIds: readonly string[] = [],
): RoomView {
  const currentRoom = rooms.find(({ id }) => id === currentRoomId) ?? rooms[0];
  const tablesInRoom = tables.filter(({ roomId }) => roomId === currentRoom?.id);
  const selectedTables = tables.filter(({ id }) => selectedTableIds.includes(id));

  return {
    ...(currentRoom ? { currentRoom } : {}),
    tablesInRoom,
    decorInRoom: decor.filter(({ roomId }) => roomId === currentRoom?.id),
    selectedTables,
    selectedDecors: decor.filter(({ id }) => selectedDecorIds.includes(id)),
    selectedHasSession: selectedTables.some(({ id }) => sessions[id]),
  };
}
