import { beforeEach, expect, it, vi } from "vitest";
import type { Order } from "@/core/orders/order";

const coffee = { menuItemId: "coffee", name: "Café", price: 2.5 };
const tea = { menuItemId: "tea", name: "Thé", price: 3 };
const cake = { menuItemId: "cake", name: "Gâteau", price: 6 };

/** The register of a page that was just opened. */
async function openPage() {
  vi.resetModules();
  const { CartStore } = await import("../cart/CartStore");
  const { editingOrderStore } = await import("./editingOrderStore");
  const { trainingModeStore } = await import("@/core/training/trainingMode");
  const { serviceModeStore } = await import("../serviceModeStore");
  const { clearSoldCart } = await import("../checkout/earlier/endedSales");

  return {
    endSale: clearSoldCart,
    cart: () => CartStore.getState(),
    names: () => CartStore.getState().items.map(({ name }) => name),
    edit: () => editingOrderStore.getState(),
    train: () => trainingModeStore.getState().toggle(),
    mode: serviceModeStore,
  };
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it.each([false, true])(
  "after training the register holds what it held before; reloaded meanwhile: %s",
  async (isReloaded) => {
    let page = await openPage();
    page.cart().addItem(coffee);
    page.cart().setGuestName("Zoé");
    const { id } = page.cart();
    page.train();
    expect(page.names()).toEqual(["Café"]);
    page.cart().addItem(tea);
    page.mode.getState().setMode("TAKEAWAY");
    if (isReloaded) page = await openPage();
    expect(page.names()).toEqual(["Café", "Thé"]);
    // Paid for practice.
    page.cart().removeSold(page.cart());
    if (isReloaded) page = await openPage();
    page.cart().addItem(tea);
    page.train();
    expect([page.names(), page.cart().id, page.cart().guestName, page.mode.getState().mode]).toEqual([
      ["Café"],
      id,
      "Zoé",
      "DINE_IN",
    ]);

    page.cart().clear();
    page.train();
    page.cart().addItem(tea);
    page.train();
    expect([page.names(), localStorage.getItem("caisse_cart")]).toEqual([[], "[]"]);
  },
);

it("an order under edit, and the sale that was set aside for it, are there after training too", async () => {
  const page = await openPage();
  page.cart().addItem(coffee);
  page.edit().enterEditMode({ id: "order-1", serviceMode: "DINE_IN", items: [] } as unknown as Order);
  page.cart().addItem(cake);
  page.cart().setEditedOrder({ id: "order-1", unresolvedLines: [] });
  page.train();
  page.cart().clear();
  page.edit().exitEditMode();
  page.cart().clear();
  page.train();
  expect([page.names(), page.edit().editingOrder?.id]).toEqual([["Gâteau"], "order-1"]);
  const next = await openPage();
  expect([next.names(), next.edit().editingOrder?.id]).toEqual([["Gâteau"], "order-1"]);
  next.cart().clear();
  next.edit().exitEditMode();
  expect(next.names()).toEqual(["Café"]);
});

it.each(["before", "in", "never"])(
  "a sale that waits behind an order under edit is sold once, though the order is left in training; booked %s training",
  async (booked) => {
    let page = await openPage();
    page.cart().addItem(coffee);
    const sale = { cart: page.cart(), editedOrder: null, serviceMode: "DINE_IN" } as const;
    page.edit().enterEditMode({ id: "order-1", serviceMode: "DINE_IN", items: [] } as unknown as Order);
    page.cart().addItem(cake);
    page.cart().setEditedOrder({ id: "order-1", unresolvedLines: [] });
    if (booked === "before") page.endSale(sale);
    page.train();
    page = await openPage();
    page.edit().exitEditMode();
    if (booked === "in") page.endSale(sale);
    page.train();
    expect([page.names(), page.edit().editingOrder?.id]).toEqual([["Gâteau"], "order-1"]);
    page.cart().clear();
    page.edit().exitEditMode();
    expect(page.names()).toEqual(booked === "never" ? ["Café"] : []);
  },
);

it("leaves nothing to who signs in after a logout in training", async () => {
  const page = await openPage();
  page.cart().addItem(coffee);
  page.train();
  const { switchRestaurantSession } = await import("@/core/session/restaurantSession");
  switchRestaurantSession("bistro", null);
  expect([page.names(), (await openPage()).names()]).toEqual([[], []]);
});
