import { type Rect, roomSize, type Size } from "@/tables/floor/geometry";
import type { FloorRoom } from "@/tables/store/floorData";

export type { Rect, Size };

/** The plan of all rooms together, which is no room of its own. */
export const OVERVIEW_ROOM_ID = "__overview__";

/** A room's plan; with a background image it has the image's proportions. */
export function planSize(
  room: Pick<FloorRoom, "canvasWidth" | "canvasHeight"> | undefined,
  imageAspect: number | null,
): Size {
  const { width, height } = roomSize(room);
  return { width, height: imageAspect === null ? height : Math.round(width * imageAspect) };
}

/** What must be seen of a room: its plan, and whatever stands beside it since its picture became smaller. */
export function roomRect(plan: Size, items: readonly Rect[]): Rect {
  return {
    x: 0,
    y: 0,
    width: Math.max(plan.width, ...items.map(({ x, width }) => x + width)),
    height: Math.max(plan.height, ...items.map(({ y, height }) => y + height)),
  };
}

/** The view that centres a rectangle lying at the origin; the caller shifts it by the rectangle's own position. */
export function fitToViewport(box: Size, rect: Size, margin = 0.03): { x: number; y: number; zoom: number } {
  if (box.width <= 0 || box.height <= 0 || rect.width <= 0 || rect.height <= 0) return { x: 0, y: 0, zoom: 1 };
  const zoom = Math.min(box.width / rect.width, box.height / rect.height) * (1 - 2 * margin);
  return { x: (box.width - rect.width * zoom) / 2, y: (box.height - rect.height * zoom) / 2, zoom };
}

/** The neighbouring room, round and round; a room that is gone counts as the first. */
export function neighbourRoom<T extends { id: string }>(
  rooms: readonly T[],
  currentRoomId: string | null | undefined,
  step: 1 | -1,
): T | undefined {
  const index = Math.max(
    0,
    rooms.findIndex((room) => room.id === currentRoomId),
  );

  return rooms[(index + step + rooms.length) % rooms.length];
}
