import { expect, it } from "vitest";
import type { OptionGroup, Product } from "@/core/menu/menu";
import { resolveOrderLineOptions } from "./orderLineToCart";

it("finds a dish that is an option by its id, with what was chosen of it, and the right one of two groups", () => {
  const item = (id: string, name: string) => ({ id, name, price: 0, isDefault: false });
  const group = (id: string, ...items: Array<ReturnType<typeof item>>) => ({ id, name: "Au choix", items });
  const groups = [group("1", item("frites-1", "Frites"), item("riz-1", "Riz")), group("2", item("frites-2", "Frites"))];
  const product = { optionGroups: groups as unknown as OptionGroup[] } as Product;
  const subOptions = [{ id: "sel", name: "Sans sel", price: 0, removed: true }];
  const fries = { id: "frites-2", name: "Frites · Sans sel", price: 2, groupName: "Au choix", subOptions };

  expect(resolveOrderLineOptions({ options: [fries] }, product)).toEqual({
    options: [{ ...fries, groupId: "2" }],
    unresolved: false,
  });
  expect(resolveOrderLineOptions({ options: [{ name: "Riz", price: 0 }] }, product).options?.[0]?.id).toBe("riz-1");
});
