import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import type { Product } from "@/core/menu/menu";
import { CartStore } from "../cart/CartStore";
import { useProductPicker } from "./useProductPicker";

const product = (id: string) =>
  ({ id, name: id, price: 5, optionGroups: [{ id: "sauce", name: "Sauce", items: [] }] }) as unknown as Product;

it("asks for the options of each product scanned in a row", () => {
  const { result } = renderHook(useProductPicker);
  const confirm = () =>
    act(() => {
      const { picked, confirmOptions } = result.current;
      if (picked) confirmOptions(picked, [], 5);
    });

  act(() => ["burger", "wrap"].forEach((id) => result.current.addCatalogProduct(product(id))));
  confirm();
  expect(result.current.picked?.product.id).toBe("wrap");
  confirm();
  expect(result.current.picked).toBeNull();
  expect(CartStore.getState().items.map(({ menuItemId }) => menuItemId)).toEqual(["burger", "wrap"]);
});
