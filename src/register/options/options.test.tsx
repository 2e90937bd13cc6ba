import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import { testProduct } from "@/core/testing/testProduct";
import { indexCatalogProducts } from "./catalogProducts";
import { OptionsModal, type OptionsModalProps } from "./OptionsModal";

afterEach(() => {
  cleanup();
  indexCatalogProducts([]);
});

const option = (name: string, changes: Partial<OptionItem> = {}): OptionItem => ({
  id: name,
  name,
  price: 0,
  isDefault: false,
  image: null,
  productId: null,
  isAvailable: true,
  ...changes,
});
const group = (name: string, items: OptionItem[], changes: Partial<OptionGroup> = {}): OptionGroup => ({
  id: name,
  name,
  type: "MULTIPLE",
  minSelect: 0,
  maxSelect: null,
  freeCount: 0,
  items,
  ...changes,
});
const product = (optionGroups: OptionGroup[], changes: Partial<Product> = {}): Product =>
  testProduct("burger", { name: "Burger", optionGroups, ...changes });

function open(item: Product, props: Partial<OptionsModalProps> = {}) {
  const onConfirm = vi.fn<OptionsModalProps["onConfirm"]>();
  render(<OptionsModal item={item} onConfirm={onConfirm} onClose={() => undefined} {...props} />);
  const user = userEvent.setup();
  const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name });

  return {
    button,
    tap: async (...names: Array<string | RegExp>) => {
      for (const name of names) await user.click(button(name));
    },
    /** The name and price of each line, and the price of the product. */
    confirm: async () => {
      await user.click(button(/Ajouter au panier|Valider/));
      const [lines, price] = onConfirm.mock.calls.at(-1) ?? [[], Number.NaN];
      return { lines: lines.map(({ name, price: amount }) => [name, amount]), price, options: lines };
    },
    heading: () => screen.getByRole("heading", { level: 3 }).textContent,
  };
}

it("leads through the groups and holds back until each has what it needs", async () => {
  const sauces = group(
    "Sauces",
    ["Mayo", "Ketchup", "Poivre", "Curry"].map((name) => option(name, { price: 0.5 })),
    { minSelect: 2, maxSelect: 3, freeCount: 1 },
  );
  const { button, tap, heading, confirm } = open(
    product([sauces, group("Extras", [option("Bacon", { price: 2 })])], { effectivePrice: 9 }),
  );

  await tap(/^Mayo/);
  expect(button("Suivant").disabled).toBe(true);
  expect(button(/Ajouter au panier/).disabled).toBe(true);
  await tap(/^Ketchup/);
  expect(heading()).toBe("Sauces");
  await tap(/^Poivre/);
  // Full: on to the next one.
  expect(heading()).toBe("Extras");
  await tap(/^Bacon/, /^Sauces/);
  expect(button(/^Curry/).disabled).toBe(true);
  const { lines, price } = await confirm();
  expect(lines).toEqual([
    ["Mayo", 0],
    ["Ketchup", 0.5],
    ["Poivre", 0.5],
    ["Bacon", 2],
  ]);
  expect(price).toBe(12);
});

it("never starts with more than a group allows", async () => {
  const isDefault = true;
  const { confirm } = open(
    product([
      group("Taille", [option("M", { isDefault }), option("L", { isDefault, price: 1 })], {
        type: "SINGLE",
        minSelect: 1,
        maxSelect: 1,
      }),
      group(
        "Sauces",
        [
          option("A", { isDefault }),
          option("B", { isDefault, isAvailable: false }),
          option("C", { isDefault }),
          option("D", { isDefault }),
        ],
        { type: "QUANTITY", maxSelect: 2 },
      ),
    ]),
  );

  expect((await confirm()).lines.map(([name]) => name)).toEqual(["M", "A", "C"]);
});

it("writes down what is left out, and finds it again when the line is edited", async () => {
  const groups = [
    group("Ingrédients", [option("Salade"), option("Oignon"), option("Tomate")], { type: "INGREDIENT" }),
    group("Sauces", [option("Mayo", { isDefault: true }), option("Ketchup", { isDefault: true })]),
  ];
  const first = open(product(groups));
  await first.tap(/^Oignon/, /^Sauces/, /^Mayo/);
  const { lines, price, options } = await first.confirm();
  expect(lines).toEqual([
    ["Sans Oignon", 0],
    ["Ketchup", 0],
    ["Sans Mayo", 0],
  ]);
  expect(price).toBe(10);
  cleanup();
  expect((await open(product(groups), { initialSelectedOptions: options }).confirm()).lines).toEqual(lines);
  cleanup();
  // The waiters' app may name the options alone, and a menu that was made anew has other ids.
  const named = options.map(({ name }) => ({ id: name, name, price: 0 }));
  expect((await open(product(groups), { initialSelectedOptions: named }).confirm()).lines).toEqual(lines);
  cleanup();
  // Only removals left of the sauces: they do not come back by themselves.
  const none: SelectedOption[] = [{ id: "Mayo", name: "Sans Mayo", price: 0, removed: true }];
  expect((await open(product(groups.slice(1)), { initialSelectedOptions: none }).confirm()).lines).toEqual([
    ["Sans Mayo", 0],
    ["Sans Ketchup", 0],
  ]);
});

it("counts units, and takes an edited option at today's price", async () => {
  const extras = group("Extras", [option("Œuf", { price: 1 }), option("Bacon", { price: 2 })], {
    type: "QUANTITY",
    maxSelect: 3,
    freeCount: 1,
  });
  const { button, tap, confirm } = open(product([extras]), {
    initialSelectedOptions: [{ id: "Œuf", name: "Œuf", price: 0 }],
  });

  await tap(/^Œuf/, /^Œuf/);
  expect(button(/^Bacon/).disabled).toBe(true);
  expect((await confirm()).price).toBe(12);
  await tap("Retirer un Œuf", /^Bacon/);
  expect(await confirm()).toMatchObject({
    lines: [
      ["Œuf", 1],
      ["Œuf", 1],
      ["Bacon", 0],
    ],
    price: 12,
  });
});

it("takes each option as often as its group lets it, or as it does itself", async () => {
  const extras = group("Extras", [option("Œuf"), option("Bacon", { maxQuantity: 1 })], {
    type: "QUANTITY",
    maxQtyPerItem: 2,
  });
  const line = ["Œuf", "Œuf", "Œuf"].map((name) => ({ id: name, name, price: 0 }));
  const { tap, confirm } = open(product([extras]), { initialSelectedOptions: line });
  await tap(/^Œuf/, /^Bacon/, /^Bacon/);
  expect((await confirm()).lines.map(([name]) => name)).toEqual(["Œuf", "Œuf", "Bacon"]);
});

it("empties an optional choice at the second tap, and keeps a required one", async () => {
  const items = [option("Rouge"), option("Blanc")];
  const { button, tap, confirm } = open(
    product([
      group("Vin", items, { type: "SINGLE" }),
      group("Taille", [option("Verre")], { type: "SINGLE", minSelect: 1 }),
    ]),
  );

  await tap(/^Rouge/, /^Rouge/, "Passer", /^Verre/, /^Verre/);
  expect(button(/^Verre/).getAttribute("aria-pressed")).toBe("true");
  expect((await confirm()).lines).toEqual([["Verre", 0]]);
});

it("composes an option that is a product with options, and reports only the outer choices", async () => {
  const salad = product(
    [group("Sauces", [option("Vinaigrette", { price: 0.5 }), option("Olives", { isDefault: true })])],
    { id: "salade", name: "Salade", price: 6 },
  );

  indexCatalogProducts([{ id: "c", name: "C", parentId: null, image: null, items: [salad] }]);
  const side = group("Accompagnement", [option("Petite salade", { price: 2, productId: "salade" }), option("Frites")], {
    type: "SINGLE",
    minSelect: 1,
    freeCount: 1,
  });
  const onSelectionChange = vi.fn<NonNullable<OptionsModalProps["onSelectionChange"]>>();
  const { tap, confirm } = open(product([side]), { onSelectionChange });
  await tap(/^Petite salade/, "Retour", /^Petite salade/, /^Vinaigrette/, /^Olives/);
  expect(onSelectionChange).toHaveBeenCalledTimes(1);
  await tap("Valider");
  expect(onSelectionChange).toHaveBeenLastCalledWith(
    expect.objectContaining({ activeGroupId: "Accompagnement", totalPrice: 12.5 }),
  );
  const { lines, price, options } = await confirm();
  expect(lines).toEqual([["Petite salade · Vinaigrette, Sans Olives", 2.5]]);
  expect(price).toBe(12.5);
  expect(options[0]?.subOptions).toHaveLength(2);
  cleanup();
  expect(onSelectionChange).toHaveBeenLastCalledWith();
});

it("asks what nobody was asked of a usual side, and opens a side again with what was chosen of it", async () => {
  const sauce = (name: string) => group(name, [option("Mayo"), option("Ketchup")], { type: "SINGLE", minSelect: 1 });
  const [fries, salad] = ["Frites", "Salade"].map((name) => product([sauce(`Sauce ${name}`)], { id: name, name }));
  indexCatalogProducts([{ id: "c", name: "C", parentId: null, image: null, items: [fries, salad] as Product[] }]);
  const side = (id: string, name: string) =>
    group(id, [option(id, { name, productId: name, isDefault: true })], { type: "SINGLE", minSelect: 1 });
  const { tap, confirm } = open(product([side("1", "Frites"), side("2", "Salade")]));

  await tap(/Ajouter au panier/, /^Mayo/, "Valider", /^Ketchup/);
  const { lines, options } = await confirm();
  expect(lines.map(([name]) => name)).toEqual(["Frites · Mayo", "Salade · Ketchup"]);
  cleanup();

  const again = open(product([side("1", "Frites"), side("2", "Salade")]), { initialSelectedOptions: options });
  await again.tap(/^Frites/);
  expect(again.button(/^Mayo/).getAttribute("aria-pressed")).toBe("true");
  await again.tap("Valider");
  expect((await again.confirm()).lines).toEqual(lines);
});
