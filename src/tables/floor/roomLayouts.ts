import { DEFAULT_TABLE_SIZE } from "@/tables/store/defaultFloor";
import { DEFAULT_CANVAS_HEIGHT, DEFAULT_CANVAS_WIDTH, type Rect, rectsOverlap } from "./geometry";

export type RoomLayout = "grid" | "walls" | "island";

export interface TablePlace extends Rect {
  name: string;
  seats: number;
  shape: "rect" | "round";
}

export const LAYOUT_MARGIN = 40;
const PITCH = 140;
const COLUMNS = 8;
const ROWS = 5;
const SIZE = DEFAULT_TABLE_SIZE;

type Place = Pick<Rect, "x" | "y">;

function gridPlaces(count: number): Place[] {
  const columns = Math.min(COLUMNS, Math.max(1, Math.ceil(count / ROWS)));

  return Array.from({ length: count }, (_, index) => ({
    x: LAYOUT_MARGIN + (index % columns) * PITCH,
    y: LAYOUT_MARGIN + Math.min(Math.floor(index / columns), ROWS - 1) * PITCH,
  }));
}

function wallPlaces(count: number): Place[] {
  const rows = Math.max(1, Math.min(ROWS, Math.ceil(count / COLUMNS)));
  const perRow = Math.max(1, Math.ceil(count / rows));
  const spacing = rows > 1 ? (DEFAULT_CANVAS_HEIGHT - 2 * LAYOUT_MARGIN - SIZE) / (rows - 1) : 0;

  return Array.from({ length: count }, (_, index) => ({
    x: LAYOUT_MARGIN + (index % perRow) * PITCH,
    y: Math.round(LAYOUT_MARGIN + Math.floor(index / perRow) * spacing),
  }));
}

const MAX_ATTEMPTS = 5000;

const isInsideRoom = ({ x, y }: Place) =>
  x >= 0 && y >= 0 && x + SIZE <= DEFAULT_CANVAS_WIDTH && y + SIZE <= DEFAULT_CANVAS_HEIGHT;

/** A place between the tables that stand already. */
function gapBetween(placed: readonly Rect[]): Place | undefined {
  for (let y = 0; y + SIZE <= DEFAULT_CANVAS_HEIGHT; y += 10) {
    for (let x = 0; x + SIZE <= DEFAULT_CANVAS_WIDTH; x += 10) {
      if (!placed.some((other) => rectsOverlap({ x, y, width: SIZE, height: SIZE }, other))) return { x, y };
    }
  }

  return undefined;
}

/** A spiral from the middle of the room outwards; what finds no place on it fills the gaps. */
function islandPlaces(count: number): Place[] {
  const centre = { x: DEFAULT_CANVAS_WIDTH / 2, y: DEFAULT_CANVAS_HEIGHT / 2 };
  const maxRadius = Math.min(centre.x, centre.y) - LAYOUT_MARGIN - SIZE / 2;
  const placed: Rect[] = [];
  let radius = 0;
  let angle = 0;

  const turn = () => {
    angle += 0.5;
    if (radius < maxRadius) radius = Math.min(maxRadius, radius + 3);
  };

  for (let table = 0; table < count; table += 1) {
    let place: Rect = { x: 0, y: 0, width: SIZE, height: SIZE };
    let isFree = false;

    for (let attempt = 0; !isFree && attempt < MAX_ATTEMPTS; attempt += 1) {
      place = {
        ...place,
        x: Math.round(centre.x + radius * Math.cos(angle) - SIZE / 2),
        y: Math.round(centre.y + radius * Math.sin(angle) - SIZE / 2),
      };
      isFree = isInsideRoom(place) && !placed.some((other) => rectsOverlap(place, other));
      const isAtEdge = radius >= maxRadius;
      turn();
      if (isAtEdge && attempt > 0 && attempt % 13 === 0) radius += 33;
    }

    const found = isFree ? place : gapBetween(placed);
    // So many tables fit in rows only.
    if (!found) return gridPlaces(count);

    placed.push({ ...place, ...found });
    turn();
  }

  return placed;
}

const KINDS = {
  grid: { places: gridPlaces, seats: 4, shape: "rect" },
  walls: { places: wallPlaces, seats: 2, shape: "round" },
  island: { places: islandPlaces, seats: 6, shape: "round" },
} as const;

/** Tables to start a room with, on a plan of the usual size. */
export function generateRoomLayout(kind: RoomLayout, count: number): TablePlace[] {
  const { places, seats, shape } = KINDS[kind];

  return places(count).map((place, index) => ({
    x: place.x,
    y: place.y,
    width: SIZE,
    height: SIZE,
    name: `T${index + 1}`,
    seats,
    shape,
  }));
}

/**
 * Names for new tables that no other has, whatever its room: papers, and bills of the waiters' app, know a table by its
 * name alone.
 */
export function freeTableNames(tables: ReadonlyArray<{ name: string }>, count: number, from = 1): string[] {
  const taken = tables.map(({ name }) => name.trim().toUpperCase());

  return Array.from({ length: taken.length + count }, (_, index) => `T${from + index}`)
    .filter((name) => !taken.includes(name))
    .slice(0, count);
}
