import { ChevronLeft, ChevronRight } from "lucide-react";
import { type PointerEvent, type ReactNode, useRef } from "react";
import { tr } from "@/i18n";
import type { FloorRoom } from "@/tables/store/floorData";
import { cn, ds } from "@/ui/kit";
import { neighbourRoom } from "../geometry";

export interface RoomSwipeNavProps {
  rooms: readonly FloorRoom[];
  currentRoomId: string | null;
  onChange: (roomId: string) => void;
  disabled?: boolean;
  children: ReactNode;
}

const SWIPE_MIN_DX = 60;
const SWIPE_MAX_DY = 50;
const SWIPE_MAX_MS = 700;

/** The step that a swipe asks for, or null when it was none. */
export function swipeStep(dx: number, dy: number, ms: number): 1 | -1 | null {
  if (Math.abs(dx) < SWIPE_MIN_DX || Math.abs(dy) > SWIPE_MAX_DY || ms > SWIPE_MAX_MS) return null;
  return dx < 0 ? 1 : -1;
}

/** Leads from room to room, by a swipe over the plan or its two arrows. */
export function RoomSwipeNav({ rooms, currentRoomId, onChange, disabled = false, children }: RoomSwipeNavProps) {
  const press = useRef<{ pointerId: number; x: number; y: number; at: number } | null>(null);
  const swiped = useRef(false);
  const isOn = !disabled && rooms.length > 1;

  const go = (step: 1 | -1) => {
    const room = neighbourRoom(rooms, currentRoomId, step);
    if (room) onChange(room.id);
  };

  const onPointerDown = ({ pointerId, clientX: x, clientY: y, timeStamp: at }: PointerEvent) => {
    swiped.current = false;
    // Two fingers that come together pinch, or touch two tables.
    const isAlone = !press.current || at - press.current.at > SWIPE_MAX_MS;
    press.current = isOn && isAlone ? { pointerId, x, y, at } : null;
  };

  const onPointerUp = (event: PointerEvent) => {
    const from = press.current;
    if (from?.pointerId !== event.pointerId) return;

    press.current = null;
    const step = isOn && swipeStep(event.clientX - from.x, event.clientY - from.y, event.timeStamp - from.at);
    if (!step) return;

    swiped.current = true;
    go(step);
  };

  const arrow = (step: 1 | -1) => {
    const room = neighbourRoom(rooms, currentRoomId, step);
    const label =
      step === 1
        ? tr("Salle suivante : {{p0}}", { p0: room?.name })
        : tr("Salle précédente : {{p0}}", { p0: room?.name });
    const Icon = step === 1 ? ChevronRight : ChevronLeft;

    return (
      <button
        type="button"
        aria-label={label}
        title={label}
        onClick={() => go(step)}
        className={cn(
          ds.iconButton,
          "absolute top-2 rounded-full border border-border bg-surface text-main shadow-raised",
          step === 1 ? "right-2" : "left-2",
        )}
      >
        <Icon aria-hidden size={22} />
      </button>
    );
  };

  return (
    <div dir="ltr" className="relative size-full">
      <div
        className="size-full touch-pan-y"
        onPointerDown={onPointerDown}
        onPointerUp={onPointerUp}
        onPointerCancel={() => {
          press.current = null;
        }}
        // A swipe that began on a table must not choose it as well.
        onClickCapture={(event) => {
          if (swiped.current) event.stopPropagation();
          swiped.current = false;
        }}
      >
        {children}
      </div>
      {isOn && arrow(-1)}
      {isOn && arrow(1)}
    </div>
  );
}
