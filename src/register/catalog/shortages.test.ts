import { expect, it } from "vitest";
import type { Product } from "@/core/menu/menu";
import { shortageIn, shortagesOf, type Taken } from "./shortages";

const stock: Record<string, Partial<Product>> = {
  tart: { stock: { quantity: 1, isAvailable: true, temporaryUnavailableUntil: null } },
  soup: { stock: { quantity: 0, isAvailable: true, temporaryUnavailableUntil: null } },
  stew: { stock: { quantity: null, isAvailable: false, temporaryUnavailableUntil: null } },
  wine: {},
};
const menu = new Map(Object.entries(stock).map(([id, product]) => [id, { id, name: id, ...product } as Product]));

const dish = (menuItemId: string, quantity = 1, more: Partial<Taken> = {}): Taken => ({
  menuItemId,
  quantity,
  ...more,
});

it.each<[string, Taken[], Taken[], (string | undefined)[]]>([
  ["the last one is in this very cart", [dish("tart"), dish("wine", 9)], [], [undefined, undefined]],
  ["a colleague has sold one of two", [dish("tart", 2), dish("wine")], [], ["Plus que 1", undefined]],
  ["two lines want the last one", [dish("tart"), dish("tart")], [], ["Plus que 1", "Plus que 1"]],
  ["none is left, or it was taken off sale", [dish("soup"), dish("stew")], [], ["Rupture", "Rupture"]],
  ["the order under edit has it already", [dish("soup", 2)], [dish("soup", 2)], [undefined]],
  ["the order under edit wants one more", [dish("soup", 3)], [dish("soup", 2)], ["Plus que 2"]],
  ["it is in a combo", [dish("menu", 1, { comboSelections: [{ productId: "soup" }] })], [], ["Rupture"]],
  [
    "the order under edit has it in a combo",
    [dish("menu", 1, { comboSelections: [{ productId: "soup" }] })],
    [dish("menu", 1, { options: [{ productId: "soup" }] })],
    [undefined],
  ],
  [
    "it is an option, and one that was taken out",
    [
      dish("wine", 1, { selectedOptions: [{ productId: "soup" }, { productId: null }] }),
      dish("wine", 1, { selectedOptions: [{ productId: "soup", removed: true }] }),
    ],
    [],
    ["Rupture", undefined],
  ],
  ["it is not on the menu", [dish("custom-1")], [], [undefined]],
])("says of a line what is missing when %s", (_when, lines, ordered, said) => {
  const shortages = shortagesOf(lines, ordered, menu);
  expect(lines.map((line) => shortageIn(line, shortages))).toEqual(said);
});
