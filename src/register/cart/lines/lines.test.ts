import { expect, it } from "vitest";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { groupCartLinesByFormula } from "./groupCartLines";
import { holdLabel, holdMenuPlace } from "./hold";

const lines = [
  { cartId: "burger", quantity: 1, total: 12 },
  { cartId: "eau", quantity: 1, total: 2 },
  { cartId: "frites", quantity: 2, total: 8 },
];
const menu = (allocations: Record<string, number>, saving = 2, formulaId = "menu"): FormulaApplication => ({
  formulaId,
  name: formulaId,
  saving,
  allocations: Object.entries(allocations).map(([key, quantity]) => ({
    key,
    quantity,
  })) as FormulaApplication["allocations"],
});
/** Each entry as its lines, and for a frame its count, regular price and price. */
const shown = (...applications: FormulaApplication[]) =>
  groupCartLinesByFormula(lines, applications, (line) => line.total).map((entry) =>
    entry.kind === "item"
      ? entry.item.cartId
      : [entry.items.map((line) => line.cartId).join("+"), entry.count, entry.regular, entry.price],
  );

it.each([
  [
    "whole lines stand in one frame, where the first stood",
    [menu({ burger: 1, frites: 2 })],
    [["burger+frites", 1, 20, 18], "eau"],
  ],
  [
    "applied twice, it is still one frame",
    [menu({ burger: 1, frites: 1 }), menu({ frites: 1 })],
    [["burger+frites", 2, 20, 16], "eau"],
  ],
  [
    "a line taken in part stays outside, and the saving is not taken off the rest",
    [menu({ burger: 1, frites: 1 })],
    [["burger", 1, 12, 12], "eau", "frites"],
  ],
  [
    "a line that two formulas share stays outside",
    [menu({ burger: 1, frites: 1 }), menu({ eau: 1, frites: 1 }, 1, "goûter")],
    [["burger", 1, 12, 12], ["eau", 1, 2, 2], "frites"],
  ],
])("%s", (_, applications, expected) => {
  expect(shown(...applications)).toEqual(expected);
});

it("tells when a line goes to the kitchen", () => {
  expect([holdLabel(false, 60), holdLabel(true, 60), holdLabel(true, 7), holdLabel(true, null)]).toEqual([
    "Maintenant",
    "Dans 1h",
    "Plus tard",
    "Plus tard",
  ]);
});

it("opens the hold menu where it has room", () => {
  expect(holdMenuPlace({ top: 700, bottom: 736 }, 800)).toEqual({ opensUp: true, maxHeight: 692 });
  expect(holdMenuPlace({ top: 100, bottom: 136 }, 800)).toEqual({ opensUp: false, maxHeight: 656 });
  expect(holdMenuPlace({ top: 60, bottom: 96 }, 200)).toEqual({ opensUp: false, maxHeight: 120 });
});
