import { afterEach, expect, it } from "vitest";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { editingOrderStore } from "../editing/editingOrderStore";
import { warnOfStock } from "./stockWarning";

const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const ring = (menuItemId: string) => CartStore.getState().addItem({ menuItemId, name: menuItemId, price: 5 });

const left = (stock: Record<string, number | null>) =>
  catalogStore.setState({
    menuItemById: new Map(
      Object.entries(stock).map(([id, quantity]) => [id, { id, name: id, stock: { quantity } } as unknown as Product]),
    ),
  });

const stop = warnOfStock();
afterEach(() => {
  CartStore.getState().clear();
  editingOrderStore.setState({ editingOrder: null });
  notifStore.setState({ notifs: [] });
});

it("says once that more is rung up than is left, and rings it up all the same", () => {
  left({ fondant: 2, soupe: null });
  for (const dish of ["fondant", "soupe", "soupe", "soupe", "fondant"]) ring(dish);
  expect(toasts()).toEqual([]);
  CartStore.getState().addComboItem({ id: "menu", name: "Menu" }, [{ productId: "fondant" } as never], 12);
  ring("fondant");
  expect(toasts()).toEqual(["fondant : il n'en reste que 2."]);
  notifStore.setState({ notifs: [] });
  const [first] = CartStore.getState().items;
  CartStore.getState().updateQuantity(first?.cartId ?? "", 2);
  ring("soupe");
  expect(toasts()).toEqual([]);
});

it("counts what the order that is being changed has already", () => {
  left({ fondant: 1 });
  editingOrderStore.setState({ editingOrder: { items: [{ menuItemId: "fondant", quantity: 2 }] } as unknown as Order });
  for (const dish of ["fondant", "fondant", "fondant"]) ring(dish);
  expect(toasts()).toEqual([]);
  ring("fondant");
  expect(toasts()).toEqual(["fondant : il n'en reste que 3."]);
  stop();
});
