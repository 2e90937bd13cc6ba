import { type CSSProperties, useEffect } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { cn, EmptyState } from "@/ui/kit";
import { SIDEWAYS_PHONE, useMediaQuery } from "@/ui/page/useMediaQuery";
import { OVERVIEW_ROOM_ID, planSize, type Rect, roomRect } from "../geometry";
import { DecorItem } from "./DecorItem";
import { type PlanBill, type PlanReservation, TableCard } from "./TableCard";
import { useFittedView } from "./useFittedView";
import { useImageAspect } from "./useImageAspect";

export interface FloorCanvasProps {
  currentRoom?: FloorRoom;
  tablesInRoom: readonly FloorTable[];
  decorInRoom: readonly FloorDecor[];
  /** The part of the plan to show; the whole of it without one. */
  focusRect?: Rect | null;
  sessions: Readonly<Record<string, TableSession>>;
  reservationByTableId: ReadonlyMap<string, PlanReservation>;
  /** The bill of a table that a waiter serves with the app, the same for as long as it does not change. */
  billOf?: (table: FloorTable) => PlanBill | null;
  focusedTableId?: string | null;
  /** Best the same function at each render: every table is drawn anew for another. */
  onTableClick: (table: FloorTable) => void;
}

/** The height of a room follows its picture: what is moved on the plan must know where the plan ends. */
export function useRoomHeight(room: FloorRoom | undefined, height: number, isKnown: boolean): void {
  const id = room?.id;
  const isNew = isKnown && room?.canvasHeight !== height;
  useEffect(() => {
    if (id && isNew && id !== OVERVIEW_ROOM_ID) floorPlan.updateRoom(id, { canvasHeight: height });
  }, [id, isNew, height]);
}

/** From here on what stands under a table's name could not be read. */
export const FAR_ZOOM = 0.4;

/** A small table is as large as a fingertip. */
const TOUCH_ZOOM = 0.55;

const placeOf = ({ x, y, width, height, rotation }: Rect & { rotation?: number }): CSSProperties => ({
  left: x,
  top: y,
  width,
  height,
  ...(rotation ? { rotate: `${rotation}deg` } : {}),
});

/** One room as a picture that always fits its place; a tap on a table chooses it. */
export function FloorCanvas({
  currentRoom,
  tablesInRoom,
  decorInRoom,
  focusRect,
  sessions,
  reservationByTableId,
  billOf,
  focusedTableId,
  onTableClick,
}: FloorCanvasProps) {
  const backgroundUrl = resolveApiImageUrl(currentRoom?.backgroundUrl) ?? undefined;
  const { aspect, onLoad } = useImageAspect(backgroundUrl);
  const plan = planSize(currentRoom, aspect);
  useRoomHeight(currentRoom, plan.height, aspect !== null);
  const shown = focusRect ?? roomRect(plan, [...tablesInRoom, ...decorInRoom]);
  // Held sideways, a phone would show it whole with tables too small for a finger: there it scrolls.
  const scrolls = useMediaQuery(SIDEWAYS_PHONE);
  const { ref, view } = useFittedView(shown, scrolls);

  const picture = (
    // The plan is a map: its left stays left in every language.
    <div
      ref={ref}
      dir="ltr"
      className={cn("relative w-full overflow-hidden", scrolls ? "min-h-full" : "h-full")}
      style={
        scrolls ? { aspectRatio: `${shown.width} / ${shown.height}`, maxHeight: shown.height * TOUCH_ZOOM } : undefined
      }
    >
      {view && (
        <div
          data-far={view.zoom < FAR_ZOOM || undefined}
          className="absolute start-0 top-0 origin-top-left"
          style={
            {
              width: plan.width,
              height: plan.height,
              transform: `translate(${view.x}px, ${view.y}px) scale(${view.zoom})`,
              "--plan-zoom": view.zoom,
            } as CSSProperties
          }
        >
          {backgroundUrl ? (
            <img
              src={backgroundUrl}
              alt=""
              draggable={false}
              onLoad={onLoad}
              className="pointer-events-none absolute inset-0 size-full"
            />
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
              <TableCard
                table={table}
                session={sessions[table.id]}
                reservation={reservationByTableId.get(table.id)}
                bill={billOf?.(table) ?? null}
                isFocused={table.id === focusedTableId}
                onPick={onTableClick}
              />
            </div>
          ))}
        </div>
      )}
      {tablesInRoom.length === 0 && decorInRoom.length === 0 && (
        <div className="absolute inset-0 flex items-center justify-center">
          <EmptyState
            title={tr("Cette salle est vide")}
            description={tr("Ajoute une table pour commencer a organiser cette salle.")}
          />
        </div>
      )}
    </div>
  );

  return scrolls ? <div className="size-full overflow-y-auto">{picture}</div> : picture;
}
