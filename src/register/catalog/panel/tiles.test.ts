import { describe, expect, it } from "vitest";
import { computeTileGrid, HEADING_HEIGHT, maxFittingTiles, nameLines } from "./tileGrid";
import { tilePrice } from "./tilePrice";
import { drawnPart, rowTop, tileRange } from "./tileWindow";
import { fitsTwoLines, hasWideWord } from "./titleRoom";

const area = { width: 800, height: 600 };

it.each([
  [
    "photo tiles while they fit",
    { itemCount: 12 },
    { columns: 4, rows: 3, tileWidth: 194, tileHeight: 194, compact: false, titleSize: 16, scrolls: false },
  ],
  [
    "a single tile at its own proportion",
    { itemCount: 1 },
    { columns: 4, rows: 1, tileWidth: 194, tileHeight: 258, compact: false, titleSize: 16, scrolls: false },
  ],
  [
    "text tiles when photos do not fit",
    { itemCount: 30 },
    { columns: 5, rows: 6, tileWidth: 153, tileHeight: 93, compact: true, titleSize: 13, scrolls: false },
  ],
  [
    "text tiles when photos are off",
    { itemCount: 12, showImages: false },
    { columns: 4, rows: 3, tileWidth: 194, tileHeight: 133, compact: true, titleSize: 16, scrolls: false },
  ],
  [
    "the smallest tiles when nothing fits",
    { itemCount: 80 },
    { columns: 7, rows: 12, tileWidth: 104, tileHeight: 72, compact: true, titleSize: 11, scrolls: true },
  ],
  [
    "one column in a sliver",
    { itemCount: 3, width: 90 },
    { columns: 1, rows: 3, tileWidth: 104, tileHeight: 72, compact: true, titleSize: 11, scrolls: true },
  ],
  ["no layout without room", { itemCount: 3, height: 0 }, null],
])("lays out %s", (_, input, layout) => {
  expect(computeTileGrid({ ...area, ...input })).toEqual(layout);
});

it("tells how many tiles an area shows", () => {
  expect(maxFittingTiles(800, 600, "photo")).toEqual({ count: 18, columns: 6, rows: 3 });
  expect(maxFittingTiles(800, 600, "text")).toEqual({ count: 49, columns: 7, rows: 7 });
});

it("keeps sub-categories on the screen by letting several begin in one row", () => {
  const input = { itemCount: 12, starts: [1, 6, 9] };
  expect(computeTileGrid({ width: 692, height: 358, ...input })).toMatchObject({ columns: 4, rows: 3, scrolls: false });
  expect(computeTileGrid({ ...area, ...input })).toMatchObject({ columns: 4, tileHeight: 174, compact: false });
});

it.each([
  ["without sub-categories", []],
  ["with some", [3, 40, 41, 900]],
])("always draws the tiles in view, and never many more: %s", (_, starts) => {
  const layout = computeTileGrid({ ...area, itemCount: 2000 });
  if (!layout) throw new Error("no layout");

  const { columns, tileHeight } = layout;
  const tops = Array.from({ length: Math.ceil(2000 / columns) }, (_row, row) => rowTop(layout, starts, row));

  for (const isSearch of [false, true]) {
    for (let scrollTop = 0; scrollTop < (tops.at(-1) ?? 0) - area.height; scrollTop += 37) {
      const { from, to, offset } = tileRange(layout, 2000, starts, drawnPart(scrollTop, area.height, isSearch));
      const firstInView = tops.findIndex((top) => top + HEADING_HEIGHT + tileHeight > scrollTop);
      const endInView = tops.findIndex((top) => top >= scrollTop + area.height);

      expect(from).toBeLessThanOrEqual(firstInView * columns);
      expect(to).toBeGreaterThanOrEqual(endInView * columns);
      expect(to - from).toBeLessThan(130);
      expect(offset).toBe(tops[from / columns]);
    }
  }
});

describe("the price on a tile", () => {
  it.each([
    ["plain", { price: 10 }, { shown: 10, struck: null, isSpecial: false, badge: null }],
    [
      "lower by a menu",
      { price: 10, effectivePrice: 8, priceSource: "menu", priceLabel: "Prix menu" },
      { shown: 8, struck: 10, isSpecial: true, badge: "Prix menu" },
    ],
    [
      "higher than usual",
      { price: 10, effectivePrice: 12, priceSource: "takeaway" },
      { shown: 12, struck: null, isSpecial: false, badge: "A emporter" },
    ],
    [
      "of a happy hour",
      { price: 10, effectivePrice: 7, isHappyHour: true },
      { shown: 7, struck: 10, isSpecial: true, badge: "Happy Hour" },
    ],
    ["on offer", { price: 10, originalPrice: 12 }, { shown: 10, struck: 12, isSpecial: true, badge: "PROMO" }],
    [
      "on a named offer",
      { price: 10, effectivePrice: 10, originalPrice: 12, offerBadge: "-2 €", priceSource: "promo" },
      { shown: 10, struck: 12, isSpecial: true, badge: "-2 €" },
    ],
  ])("%s", (_, item, price) => {
    expect(tilePrice({ priceLabel: null, ...item })).toEqual(price);
  });
});

it.each([
  ["Saumon grillé 2", true],
  ["Fondant au chocolat", true],
  ["Saumon à l'ancienne 182", false],
  ["Croustillantissimo", false],
  ["WWWW MMMM WWWW", false],
])("leaves only names without a clip that surely show whole: %s", (name, isWhole) => {
  expect(fitsTwoLines(name, 86 / 11)).toBe(isWhole);
});

it.each([
  ["Coquillettes au jambon", true],
  ["Moules marinières", false],
])("draws a word narrower only where it would break in two: %s", (name, isWide) => {
  expect(hasWideWord(name, 74 / 11)).toBe(isWide);
});

it.each([
  [72, 11, 3],
  [72, 13, 2],
  [96, 12, 4],
])(
  "gives a name all lines that a tile %i px high has room for, in letters of %i px",
  (tileHeight, titleSize, lines) => {
    expect(nameLines({ compact: true, tileHeight, titleSize })).toBe(lines);
  },
);
