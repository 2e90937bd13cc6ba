import { describe, expect, it } from "vitest";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import {
  isSelectionCountValid,
  optionsSurcharge,
  priceOptionSelections,
  resolveOptionSelection,
  toOptionSelection,
  withRemovedOptions,
} from "./options";

const item = (id: string, price = 0, changes: Partial<OptionItem> = {}): OptionItem => ({
  id,
  name: id,
  price,
  isDefault: false,
  image: null,
  productId: null,
  isAvailable: true,
  ...changes,
});
const group = (type: OptionGroup["type"], items: OptionItem[], changes: Partial<OptionGroup> = {}): OptionGroup => ({
  id: "g",
  name: "G",
  type,
  minSelect: 0,
  maxSelect: null,
  freeCount: 0,
  items,
  ...changes,
});
const chosen = (of: OptionGroup, ...ids: string[]) => ({
  [of.id]: ids.map((id) => toOptionSelection(of, of.items.find((candidate) => candidate.id === id) as OptionItem)),
});
const prices = [item("a", 1.5), item("b", 0.5), item("c", 1)];

describe("what options cost", () => {
  it.each<{ name: string; of: OptionGroup; ids: string[]; charged: number[]; surcharge?: number }>([
    {
      name: "the dearest ones are free",
      of: group("MULTIPLE", prices, { freeCount: 2 }),
      ids: ["b", "a", "c"],
      charged: [0.5, 0, 0],
    },
    {
      name: "each unit counts",
      of: group("QUANTITY", prices, { freeCount: 1 }),
      ids: ["a", "a", "b"],
      charged: [0, 1.5, 0.5],
    },
    {
      name: "a single choice is never free",
      of: group("SINGLE", prices, { freeCount: 3 }),
      ids: ["a"],
      charged: [1.5],
    },
    {
      name: "an option that is a product neither is free nor uses the allowance",
      of: group("MULTIPLE", [item("p", 4, { productId: "x" }), ...prices], { freeCount: 1 }),
      ids: ["p", "b"],
      charged: [4, 0],
    },
    {
      name: "a price below nothing takes nothing off",
      of: group("MULTIPLE", [item("n", -2), item("b", 0.5)]),
      ids: ["n", "b"],
      charged: [0, 0.5],
    },
    { name: "ingredients add nothing", of: group("INGREDIENT", prices), ids: ["a"], charged: [1.5], surcharge: 0 },
  ])("$name", ({ of, ids, charged, surcharge = charged.reduce((sum, price) => sum + price, 0) }) => {
    expect(priceOptionSelections([of], chosen(of, ...ids))[of.id]?.map((option) => option.price)).toEqual(charged);
    expect(optionsSurcharge([of], chosen(of, ...ids))).toBeCloseTo(surcharge, 9);
  });

  it("knows how many may be chosen", () => {
    const counts = (type: OptionGroup["type"], minSelect: number, maxSelect: number | null) =>
      [0, 1, 2, 3].filter((count) => isSelectionCountValid({ type, minSelect, maxSelect }, count));

    expect(counts("SINGLE", 0, null)).toEqual([0, 1]);
    expect(counts("MULTIPLE", 1, 2)).toEqual([1, 2]);
    expect(counts("QUANTITY", 2, null)).toEqual([2, 3]);
  });
});

describe("what is left out", () => {
  const defaults = [
    item("sauce", 1, { isDefault: true }),
    item("salade", 0, { isDefault: true }),
    item("rare", 0, { isDefault: true, isAvailable: false }),
    item("autre"),
  ];

  it.each<[string, OptionGroup, string[], string[]]>([
    ["several defaults", group("MULTIPLE", defaults), ["salade", "autre"], ["salade", "autre", "Sans sauce"]],
    ["the one usual choice", group("SINGLE", defaults), [], ["Sans sauce"]],
    ["another one in its place", group("SINGLE", defaults), ["autre"], ["autre"]],
    ["what is counted", group("QUANTITY", defaults), ["salade", "salade"], ["salade", "salade", "Sans sauce"]],
    ["ingredients", group("INGREDIENT", defaults), ["salade", "autre"], ["Sans sauce"]],
  ])("%s", (_name, of, ids, lines) => {
    const kept = withRemovedOptions(of, chosen(of, ...ids)[of.id] ?? []);
    expect(kept.map((option) => option.name)).toEqual(lines);
    for (const option of kept.filter((candidate) => candidate.removed))
      expect(option).toMatchObject({ price: 0, productId: null, isDefault: false });
  });
});

it("says which one was chosen of more defaults than the group takes", () => {
  const sauces = ["blanche", "piquante"].map((name) => item(name, 0, { isDefault: true }));
  const flags = (type: OptionGroup["type"]) =>
    sauces.map((sauce) => toOptionSelection(group(type, sauces), sauce).isDefault);

  expect([flags("SINGLE"), flags("MULTIPLE")]).toEqual([
    [true, false],
    [true, true],
  ]);
});

describe("what the customer asks for on the display", () => {
  const sauces = group(
    "MULTIPLE",
    [item("mayo", 1, { isDefault: true }), item("aioli", 2), item("gone", 1, { isAvailable: false })],
    { id: "sauces", maxSelect: 2 },
  );
  const ingredients = group("INGREDIENT", [item("oignon"), item("salade")], { id: "ingredients" });
  const extras = group("QUANTITY", [item("bacon", 1.5)], { id: "extras", maxQtyPerItem: 2 });
  const product = { price: 12, effectivePrice: 10, optionGroups: [sauces, ingredients, extras] } as Product;

  it.each<[string, Array<{ id: string; removed?: true }>, [number, string[]] | null]>([
    ["nothing", [], [10, ["Sans mayo"]]],
    [
      "choices and a removal",
      [{ id: "aioli" }, { id: "mayo" }, { id: "oignon", removed: true }],
      [13, ["mayo", "aioli", "Sans oignon"]],
    ],
    ["twice what is counted", [{ id: "bacon" }, { id: "bacon" }], [13, ["Sans mayo", "bacon", "bacon"]]],
    ["more of it than one may have", [{ id: "bacon" }, { id: "bacon" }, { id: "bacon" }], null],
    ["twice what is only ticked", [{ id: "aioli" }, { id: "aioli" }], [12, ["aioli", "Sans mayo"]]],
    ["what is out of stock", [{ id: "gone" }], null],
    ["what nobody knows", [{ id: "caviar" }], null],
    ["leaving out what cannot be", [{ id: "bacon", removed: true }], null],
  ])("%s", (_name, references, expected) => {
    const resolved = resolveOptionSelection(product, references);
    expect(resolved && [resolved.price, resolved.selectedOptions.map((option) => option.name)]).toEqual(expected);
  });

  it("takes two scoops of one flavour as the two that the dish needs", () => {
    const scoops = group("QUANTITY", [item("vanille"), item("fraise")], { minSelect: 2, maxSelect: 2 });
    const ask = (count: number) =>
      resolveOptionSelection(
        { price: 6, optionGroups: [scoops] },
        Array.from({ length: count }, () => ({ id: "vanille" })),
      );

    expect([1, 2, 3].map((count) => ask(count)?.selectedOptions.length)).toEqual([undefined, 2, undefined]);
  });

  it("refuses too many and takes a product without options as it is", () => {
    expect(
      resolveOptionSelection({ ...product, optionGroups: [{ ...sauces, maxSelect: 1, items: prices }] }, [
        { id: "a" },
        { id: "b" },
      ]),
    ).toBeNull();
    expect(resolveOptionSelection({ price: 4, optionGroups: [] }, [])).toEqual({ price: 4, selectedOptions: [] });
  });
});
