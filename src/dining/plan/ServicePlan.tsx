import { FloorCanvas, type FloorCanvasProps } from "@/floor/canvas/FloorCanvas";
import { RoomSwipeNav } from "@/floor/canvas/RoomSwipeNav";
import { tr } from "@/i18n";
import type { FloorRoom, FloorTable, FloorZone } from "@/tables/store/floorData";
import type { TableViewMode } from "@/tables/store/tableViewMode";
import { RoomBar } from "./RoomBar";
import { TableStatusList } from "./TableStatusList";
import type { TableStatusRow } from "./tableStatusRows";
import { ZoneBar } from "./ZoneBar";

export interface ServicePlanProps extends Omit<FloorCanvasProps, "focusRect" | "focusedTableId"> {
  view: TableViewMode;
  rooms: readonly FloorRoom[];
  /** Of all rooms. */
  tables: readonly FloorTable[];
  onRoom: (roomId: string) => void;
  /** Given to those who may change the plan. */
  onAddRoom?: () => void;
  /** The part of the room that is shown; the whole of it without one. */
  zone: FloorZone | null;
  onZone: (zoneId: string | null) => void;
  rows: readonly TableStatusRow[];
  now: Date;
}

/** The tables of one room during service: as a list, on the plan, or both. */
export function ServicePlan({
  view,
  rooms,
  tables,
  onRoom,
  onAddRoom,
  zone,
  onZone,
  rows,
  now,
  ...canvas
}: ServicePlanProps) {
  const { currentRoom, onTableClick } = canvas;
  const zones = currentRoom?.zones ?? [];
  const place = zone?.id ?? currentRoom?.id;

  const chooseById = (id: string) => {
    const table = tables.find((each) => each.id === id);
    if (table) onTableClick(table);
  };

  return (
    <>
      <div className="flex shrink-0 flex-wrap gap-2 px-4 pt-2 sideways:flex-nowrap sideways:px-2 sideways:*:shrink">
        <RoomBar
          rooms={rooms}
          tables={tables}
          currentRoomId={currentRoom?.id}
          onChoose={onRoom}
          {...(onAddRoom ? { onAdd: onAddRoom } : {})}
        />
        {zones.length > 0 && <ZoneBar zones={zones} activeZoneId={zone?.id ?? null} onChoose={onZone} />}
      </div>
      {view === "list" ? (
        <div className="min-h-0 flex-1 overflow-y-auto px-4 py-3 sideways:col-span-2">
          <div className="mx-auto flex max-w-6xl flex-col gap-2">
            <TableStatusList key={place} rows={rows} now={now} onPick={chooseById} />
          </div>
        </div>
      ) : (
        <div className="flex min-h-0 flex-1 gap-3 px-4 py-2 max-md:flex-col sideways:col-span-2 sideways:px-2 sideways:pb-0">
          {view === "both" && (
            <section
              aria-label={tr("Liste des tables")}
              className="flex flex-col gap-1.5 overflow-y-auto p-1 max-md:max-h-2/5 md:w-80 md:shrink-0"
            >
              <TableStatusList key={place} rows={rows} now={now} isCompact onPick={chooseById} />
            </section>
          )}
          <div className="min-h-0 min-w-0 flex-1">
            <RoomSwipeNav rooms={rooms} currentRoomId={currentRoom?.id ?? null} onChange={onRoom}>
              <FloorCanvas {...canvas} focusRect={zone} />
            </RoomSwipeNav>
          </div>
        </div>
      )}
    </>
  );
}
