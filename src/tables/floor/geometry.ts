import { DEFAULT_TABLE_SIZE } from "@/tables/store/defaultFloor";
import type { FloorRoom, FloorZone } from "@/tables/store/floorData";

/** Where things may stand on a plan. All in pixels of the plan; x grows to the right and y downwards. */

export const DEFAULT_CANVAS_WIDTH = 1200;
export const DEFAULT_CANVAS_HEIGHT = 800;
export const CANVAS_WIDTHS: readonly number[] = [1200, 1500, 1800, 2400, 3000];
/** What stands closer than this to something else collides with it. */
export const OVERLAP_MARGIN = 8;

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Point, Size {}

export interface PlacedItem extends Rect {
  id: string;
}

const TABLE: Size = { width: DEFAULT_TABLE_SIZE, height: DEFAULT_TABLE_SIZE };
const GRID = { origin: 40, pitch: 140, columns: 5, candidates: 1000 };

export const rectsOverlap = (a: Rect, b: Rect, margin = OVERLAP_MARGIN): boolean =>
  a.x < b.x + b.width + margin &&
  a.x + a.width + margin > b.x &&
  a.y < b.y + b.height + margin &&
  a.y + a.height + margin > b.y;

export const collidesWithOthers = (rect: Rect, ownId: string | null, items: readonly PlacedItem[]): boolean =>
  items.some((item) => item.id !== ownId && rectsOverlap(rect, item));

/** The first free place of a grid; below everything when the grid is full. */
export function findFreeTableSlot(items: readonly Rect[], size: Size = TABLE): Point {
  const { origin, pitch, columns, candidates } = GRID;

  for (let index = 0; index < candidates; index += 1) {
    const place = { x: origin + (index % columns) * pitch, y: origin + Math.floor(index / columns) * pitch };
    if (!items.some((item) => rectsOverlap({ ...place, width: size.width, height: size.height }, item))) return place;
  }

  const lastRow = Math.max(-1, ...items.map(({ y }) => Math.floor((y - origin) / pitch)));
  return { x: origin, y: origin + (lastRow + 1) * pitch };
}

export const roomSize = (room: Pick<FloorRoom, "canvasWidth" | "canvasHeight"> | undefined): Size => ({
  width: room?.canvasWidth ?? DEFAULT_CANVAS_WIDTH,
  height: room?.canvasHeight ?? DEFAULT_CANVAS_HEIGHT,
});

/** The nearest place inside the room; what is larger than the room stands at its corner. */
export function clampToRoom(
  { x, y, width, height }: Rect,
  room: Pick<FloorRoom, "canvasWidth" | "canvasHeight"> | undefined,
): Point {
  const plan = roomSize(room);

  return {
    x: Math.max(0, Math.min(plan.width - width, Math.round(x))),
    y: Math.max(0, Math.min(plan.height - height, Math.round(y))),
  };
}

export const snapToGrid = (value: number, step: number): number => Math.round(value / step) * step;

/** The box around a drawn wall, and its corners from the box's own corner. */
export function polywallBounds(points: readonly Point[]): Rect & { points: Point[] } {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [x, y] = [Math.min(...xs), Math.min(...ys)];

  return {
    x,
    y,
    width: Math.max(1, Math.max(...xs) - x),
    height: Math.max(1, Math.max(...ys) - y),
    points: points.map((point) => ({ x: point.x - x, y: point.y - y })),
  };
}

/**
 * Whether items that move together would come to stand in the way of each other or of what stays. `before` is where
 * they stand now: a table on a carpet, or inside a drawn wall, may go on standing there.
 */
export function layoutHasOverlap(
  moved: readonly PlacedItem[],
  others: readonly PlacedItem[],
  before: readonly PlacedItem[] = [],
): boolean {
  const places = new Map(before.map((item) => [item.id, item]));

  const isNew = (a: PlacedItem, b: PlacedItem) => {
    const [wasA, wasB] = [places.get(a.id), places.get(b.id) ?? b];
    return rectsOverlap(a, b) && !(wasA && rectsOverlap(wasA, wasB));
  };

  return moved.some(
    (item, index) =>
      others.some((other) => other.id !== item.id && isNew(item, other)) ||
      moved.slice(index + 1).some((other) => isNew(item, other)),
  );
}

/** The next plan width upwards, or the largest smaller one in which everything still finds its place. */
export function nextCanvasWidth(current: number, direction: 1 | -1, items: readonly Rect[]): number {
  if (direction === 1) return CANVAS_WIDTHS.find((width) => width > current) ?? current;
  const fits = (width: number) => items.every((item) => (item.x * width) / current + item.width <= width);
  return CANVAS_WIDTHS.findLast((width) => width < current && fits(width)) ?? current;
}

/** The items whose centre lies in the rectangle. */
export const itemsInRect = <T extends Rect>(items: readonly T[], rect: Rect): T[] =>
  items.filter(({ x, y, width, height }) => {
    const [centreX, centreY] = [x + width / 2, y + height / 2];
    return centreX >= rect.x && centreX <= rect.x + rect.width && centreY >= rect.y && centreY <= rect.y + rect.height;
  });

/** A new zone in the middle of the plan; the next ones a little further on, so that none hides another. */
export function defaultZoneRect(id: string, name: string, plan: Size, index: number): FloorZone {
  const width = Math.round(plan.width * 0.5);
  const height = Math.round(plan.height * 0.3);
  const offset = (index % 5) * 40;

  return {
    id,
    name,
    width,
    height,
    x: Math.max(0, Math.round((plan.width - width) / 2) + offset),
    y: Math.max(0, Math.round((plan.height - height) / 2) + offset),
  };
}
