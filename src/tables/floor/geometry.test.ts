import { expect, it } from "vitest";
import {
  clampToRoom,
  collidesWithOthers,
  defaultZoneRect,
  findFreeTableSlot,
  itemsInRect,
  layoutHasOverlap,
  nextCanvasWidth,
  polywallBounds,
  snapToGrid,
} from "./geometry";
import { generateRoomLayout, type RoomLayout } from "./roomLayouts";

const table = (id: string, x: number, y: number, size = 110) => ({ id, x, y, width: size, height: size });

it("keeps eight pixels between things", () => {
  const first = table("a", 40, 40);
  expect([157, 158].map((x) => collidesWithOthers(table("b", x, 40), "b", [first]))).toEqual([true, false]);
  expect(collidesWithOthers(first, "a", [first])).toBe(false);
  expect(findFreeTableSlot([first])).toEqual({ x: 180, y: 40 });
  expect(findFreeTableSlot([{ ...first, width: 700, height: 140_000 }])).toEqual({ x: 40, y: 180 });
});

it("holds things inside the room", () => {
  expect(clampToRoom(table("a", -50, 5000), {})).toEqual({ x: 0, y: 690 });
  expect(clampToRoom(table("a", 50, 50, 2000), {})).toEqual({ x: 0, y: 0 });
  expect([29, 30, 31].map((value) => snapToGrid(value, 20))).toEqual([20, 40, 40]);
  expect(
    polywallBounds([
      { x: 100, y: 50 },
      { x: 300, y: 50 },
      { x: 300, y: 250 },
    ]),
  ).toEqual({
    x: 100,
    y: 50,
    width: 200,
    height: 200,
    points: [
      { x: 0, y: 0 },
      { x: 200, y: 0 },
      { x: 200, y: 200 },
    ],
  });
});

it("moves a group onto free ground only, though some of it stood on top of something before", () => {
  const [a, b, c] = [table("a", 0, 0), table("b", 118, 0), table("c", 400, 0)];
  const right = (by: number) => [a, b].map((item) => ({ ...item, x: item.x + by }));
  expect(layoutHasOverlap(right(118), [c], [a, b])).toBe(false);
  expect(layoutHasOverlap(right(200), [c], [a, b])).toBe(true);
  const carpet = { id: "carpet", x: 0, y: 0, width: 300, height: 300 };
  expect(layoutHasOverlap(right(20), [carpet], [a, b])).toBe(false);
  expect(layoutHasOverlap([...right(20), { ...carpet, x: 20 }], [], [a, b, carpet])).toBe(false);
});

it("steps the plan's width as far as everything still fits", () => {
  expect([nextCanvasWidth(1200, -1, []), nextCanvasWidth(3000, 1, []), nextCanvasWidth(1200, 1, [])]).toEqual([
    1200, 3000, 1500,
  ]);
  expect([1650, 1690, 800].map((x) => nextCanvasWidth(1800, -1, [table("a", x, 0)]))).toEqual([1500, 1800, 1500]);
  expect(
    itemsInRect([table("in", 0, 0), table("out", 60, 0)], { x: 0, y: 0, width: 110, height: 110 }).map(({ id }) => id),
  ).toEqual(["in"]);
  expect(defaultZoneRect("z", "Terrasse", { width: 1200, height: 800 }, 6)).toMatchObject({
    x: 340,
    y: 320,
    width: 600,
    height: 240,
  });
});

it("lays out a new room inside its plan, without collisions", () => {
  for (const kind of ["grid", "walls", "island"] satisfies RoomLayout[]) {
    for (const count of [1, 10, 21, 33, 40]) {
      const tables = generateRoomLayout(kind, count).map((place, index) => ({ ...place, id: String(index) }));
      expect([
        tables.length,
        layoutHasOverlap(tables, []),
        tables.filter((place) => clampToRoom(place, {}).x !== place.x || clampToRoom(place, {}).y !== place.y),
      ]).toEqual([count, false, []]);
    }
  }

  expect(generateRoomLayout("island", 4).map(({ x, y }) => [x, y])).toEqual([
    [545, 345],
    [535, 468],
    [413, 344],
    [536, 204],
  ]);
  expect(new Set(generateRoomLayout("walls", 10).map(({ y }) => y))).toEqual(new Set([40, 650]));
  expect(new Set(generateRoomLayout("grid", 12).map(({ x }) => x)).size).toBe(3);
});
