import { useCallback, useState } from "react";
import { useStore } from "zustand";
import { FloorCanvas } from "@/floor/canvas/FloorCanvas";
import { RoomSwipeNav } from "@/floor/canvas/RoomSwipeNav";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { SegmentButton, SegmentedControl } from "@/ui/kit";
import { sortedRooms } from "./roomsWithTables";
import { useServedElsewhere } from "./useServedElsewhere";

export interface TablePlanPickerProps {
  selectedTableId?: string | null;
  onPick: (table: FloorTable) => void;
}

const NO_RESERVATIONS: ReadonlyMap<string, never> = new Map<string, never>();

/** The floor plan, to point at a table. */
export function TablePlanPicker({ selectedTableId = null, onPick }: TablePlanPickerProps) {
  const allRooms = useStore(tableStore, (state) => state.rooms);
  const tables = useStore(tableStore, (state) => state.tables);
  const decor = useStore(tableStore, (state) => state.decor);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const servedElsewhere = useServedElsewhere();
  const billOf = useCallback((table: FloorTable) => servedElsewhere.get(table.id) ?? null, [servedElsewhere]);
  const [roomId, setRoomId] = useState(
    () => tables.find((table) => table.id === selectedTableId)?.roomId ?? tableStore.getState().currentRoomId,
  );

  const rooms = sortedRooms(allRooms);
  const room = rooms.find(({ id }) => id === roomId) ?? rooms[0];
  if (!room) return null;

  return (
    <div className="flex size-full min-h-0 flex-col gap-2">
      <SegmentedControl className="shrink-0">
        {rooms.map(({ id, name }) => (
          <SegmentButton key={id} active={id === room.id} onClick={() => setRoomId(id)} className="h-11 px-4">
            {name}
          </SegmentButton>
        ))}
      </SegmentedControl>
      <div className="min-h-0 flex-1">
        <RoomSwipeNav rooms={rooms} currentRoomId={room.id} onChange={setRoomId}>
          <FloorCanvas
            currentRoom={room}
            tablesInRoom={tables.filter((table) => table.roomId === room.id)}
            decorInRoom={decor.filter((item) => item.roomId === room.id)}
            sessions={sessions}
            reservationByTableId={NO_RESERVATIONS}
            billOf={billOf}
            focusedTableId={selectedTableId}
            onTableClick={onPick}
          />
        </RoomSwipeNav>
      </div>
    </div>
  );
}
