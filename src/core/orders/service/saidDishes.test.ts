import { expect, it } from "vitest";
import { orderFrom, withSaid } from "./saidDishes";

it("leaves a remark with its dish where the server writes all lines of an order anew", () => {
  const steak = (id: string, name: string, note?: string) => ({
    id,
    productId: "steak",
    quantity: 1,
    selectedOptions: [{ name }],
    ...(note ? { note } : {}),
  });
  const notes = (...items: object[]) => orderFrom({ id: "o1", items }).items.map(({ note }) => note);

  notes(steak("1", "Saignant", "ALLERGIE ail"), steak("2", "À point"));
  expect(notes(steak("3", "Saignant", "ALLERGIE ail"), steak("4", "À point"))).toEqual(["ALLERGIE ail", undefined]);
  // Another till has changed the cooking of the first: no server is told its remark.
  expect(notes(steak("4", "À point"), steak("5", "Bleu"))).toEqual([undefined, "ALLERGIE ail"]);
});

it("keeps apart two options that the server calls the same", () => {
  const without = { id: "onions", name: "Sans Oignons", price: 0, removed: true as const };
  const selectedOptions = [
    { id: "first", name: "Burger · Sans Oignons", price: 0, subOptions: [without] },
    { id: "second", name: "Burger", price: 0 },
  ];
  const named = selectedOptions.map(({ id }) => ({ id, name: "Burger" }));
  const items = [{ id: "6", productId: "menu", quantity: 1, selectedOptions: named }];
  const order = orderFrom({ id: "o2", items }, [{ productId: "menu", quantity: 1, selectedOptions }]);
  // Whoever shows it lays that in again with every remark.
  for (const shown of [order, withSaid(order)])
    expect(shown.items[0]?.options?.map(({ name }) => name)).toEqual(["Burger · Sans Oignons", "Burger"]);
});
