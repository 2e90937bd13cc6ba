import type { Rect, Size } from "@/floor/geometry";

export type CropHandle = "move" | "nw" | "ne" | "sw" | "se";

/** A frame smaller than this could not be taken hold of. */
const MIN_SIDE = 40;

const between = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

/** One step of a hand that moves the frame, or pulls one of its corners. */
export function adjustCropRect(
  { x, y, width, height }: Rect,
  handle: CropHandle,
  dx: number,
  dy: number,
  bounds: Size,
): Rect {
  if (handle === "move")
    return {
      x: between(x + dx, 0, bounds.width - width),
      y: between(y + dy, 0, bounds.height - height),
      width,
      height,
    };

  let [left, top, right, bottom] = [x, y, x + width, y + height];
  if (handle.endsWith("w")) left = between(left + dx, 0, right - MIN_SIDE);
  else right = between(right + dx, left + MIN_SIDE, bounds.width);
  if (handle.startsWith("n")) top = between(top + dy, 0, bottom - MIN_SIDE);
  else bottom = between(bottom + dy, top + MIN_SIDE, bounds.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}
