import type { CSSProperties } from "react";
import type { FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { tr } from "@/i18n";
import { EmptyState } from "@/ui/kit";
import { planSize, type Rect } from "../geometry";
import { DecorItem } from "./DecorItem";
import { TableCard } from "./TableCard";
import { useFittedView } from "./useFittedView";
import { useImageAspect } from "./useImageAspect";

export interface FloorCanvasProps {
  currentRoom?: FloorRoom;
  tablesInRoom: readonly FloorTable[];
  decorInRoom: readonly FloorDecor[];
  /** The part of the plan to show; the whole of it without one. */
  focusRect?: Rect | null;
  sessions: Readonly<Record<string, TableSession>>;
  reservationByTableId: ReadonlyMap<string, { time: string; partySize: number }>;
  focusedTableId?: string | null;
  onTableClick: (table: FloorTable) => void;
}

const placeOf = ({ x, y, width, height, rotation }: Rect & { rotation?: number }): CSSProperties => ({ left: x, top: y, width, height, ...(rotation ? { rotate: `${rotation}deg` } : {}) });

/** One room as a picture that always fits its place; a tap on a table chooses it. */
export function FloorCanvas({ currentRoom, tablesInRoom, decorInRoom, focusRect, sessions, reservationByTableId, focusedTableId, onTableClick }: FloorCanvasProps) {
  const backgroundUrl = currentRoom?.backgroundUrl;
  const { aspect, onLoad } = useImageAspect(backgroundUrl);
  const plan = planSize(currentRoom, aspect);
  const { ref, view } = useFittedView(focusRect ?? { x: 0, y: 0, ...plan });

  return (
    // The plan is a map: its left stays left in every language.
    <div ref={ref} dir="ltr" className="relative size-full overflow-hidden">
      {view && (
        <div className="absolute start-0 top-0 origin-top-left" style={{ width: plan.width, height: plan.height, transform: `translate(${view.x}px, ${view.y}px) scale(${view.zoom})` }}>
          {backgroundUrl ? (
            <img src={backgroundUrl} alt="" draggable={false} onLoad={onLoad} className="pointer-events-none absolute inset-0 size-full" />
          ) : (
            <div className="absolute inset-0 rounded-lg border-2 border-border bg-background" />
          )}
          {decorInRoom.map((item) => (
            <div key={item.id} className="pointer-events-none absolute" style={placeOf(item)}>
              <DecorItem item={item} />
            </div>
          ))}
          {tablesInRoom.map((table) => (
            <div key={table.id} className="absolute" style={placeOf(table)}>
              <TableCard table={table} session={sessions[table.id]} reservation={reservationByTableId.get(table.id)} isFocused={table.id === focusedTableId} onClick={() => onTableClick(table)} />
            </div>
          ))}
        </div>
      )}
      {tablesInRoom.length === 0 && decorInRoom.length === 0 && (
        <div className="absolute inset-0 flex items-center justify-center">
          <EmptyState title={tr("Cette salle est vide")} description={tr("Ajoute une table pour commencer a organiser cette salle.")} />
        </div>
      )}
    </div>
  );
}
