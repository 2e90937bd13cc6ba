import type { GroupMove } from "@/tables/floor/editActions";
import { type Point, snapToGrid } from "@/tables/floor/geometry";
import type { FloorDecor, FloorTable } from "@/tables/store/floorData";

export const SNAP_STEP = 20;

export const snapped = ({ x, y }: Point, isOn: boolean): Point =>
  isOn ? { x: snapToGrid(x, SNAP_STEP), y: snapToGrid(y, SNAP_STEP) } : { x, y };

const inPlan = ({ x, y }: Point): Point => ({ x: Math.max(0, x), y: Math.max(0, y) });

/** Where a thing that was let go there is put. */
export const dropPlace = (place: Point, isSnapOn: boolean): Point => inPlan(snapped(place, isSnapOn));

/**
 * Where a whole selection goes when one of its things was let go `at` a place. The plan keeps it together at its edges.
 */
export function groupMoves(
  dropped: Point & { id: string },
  selected: ReadonlyArray<FloorTable | FloorDecor>,
  isSnapOn: boolean,
): GroupMove[] {
  const from = selected.find(({ id }) => id === dropped.id);
  if (!from) return [];
  const [dx, dy] = [dropped.x - from.x, dropped.y - from.y];

  return selected.map((item) => ({
    id: item.id,
    kind: "seats" in item ? "table" : "decor",
    ...snapped({ x: item.x + dx, y: item.y + dy }, isSnapOn),
  }));
}
