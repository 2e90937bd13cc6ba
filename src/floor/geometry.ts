import type { FloorRoom } from "@/tables/store/floorData";

export const DEFAULT_CANVAS_WIDTH = 1200;
export const DEFAULT_CANVAS_HEIGHT = 800;

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  x: number;
  y: number;
}

/** A room's plan; with a background image it has the image's proportions. */
export function planSize(room: Pick<FloorRoom, "canvasWidth" | "canvasHeight"> | undefined, imageAspect: number | null): Size {
  const width = room?.canvasWidth ?? DEFAULT_CANVAS_WIDTH;
  return { width, height: imageAspect === null ? (room?.canvasHeight ?? DEFAULT_CANVAS_HEIGHT) : Math.round(width * imageAspect) };
}

/** The view that centres a rectangle lying at the origin; the caller shifts it by the rectangle's own position. */
export function fitToViewport(box: Size, rect: Size, margin = 0.03): { x: number; y: number; zoom: number } {
  if (box.width <= 0 || box.height <= 0 || rect.width <= 0 || rect.height <= 0) return { x: 0, y: 0, zoom: 1 };
  const zoom = Math.min(box.width / rect.width, box.height / rect.height) * (1 - 2 * margin);
  return { x: (box.width - rect.width * zoom) / 2, y: (box.height - rect.height * zoom) / 2, zoom };
}

/** The neighbouring room, round and round; a room that is gone counts as the first. */
export function neighbourRoom<T extends { id: string }>(rooms: readonly T[], currentRoomId: string | null | undefined, step: 1 | -1): T | undefined {
  const index = Math.max(0, rooms.findIndex((room) => room.id === currentRoomId));
  return rooms[(index + step + rooms.length) % rooms.length];
}
