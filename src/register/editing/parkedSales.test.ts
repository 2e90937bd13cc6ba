import { afterEach, beforeEach, expect, it, vi } from "vitest";

let CartStore: (typeof import("../cart/CartStore"))["CartStore"];
let parkedSales: typeof import("./parkedSales");
let saleKey: typeof import("../checkout/earlier/saleKey");

/** What this window does when it goes. Those before it are gone. */
let farewells: Array<(event: Event) => void> = [];
const hide = () => farewells.forEach((listener) => listener(new Event("pagehide")));

async function openWindow() {
  vi.resetModules();
  farewells = [];
  ({ CartStore } = await import("../cart/CartStore"));
  parkedSales = await import("./parkedSales");
  saleKey = await import("../checkout/earlier/saleKey");
}

/** The other one is there already, with a cart of its own. */
async function goToOtherWindow() {
  sessionStorage.clear();
  localStorage.removeItem("caisse_cart_draft");
  localStorage.removeItem("caisse_cart");
  await openWindow();
}

const payPart = () =>
  CartStore.getState().setSplit({ payments: [{ method: "CASH", amount: 2, group: 1 }], legs: [], selection: {} });
const offered = () => parkedSales.parkedSalesStore.getState().sales;

beforeEach(async () => {
  vi.spyOn(globalThis, "addEventListener").mockImplementation((type: string, listener: unknown) => {
    if (type === "pagehide") farewells.push(listener as () => void);
  });
  await openWindow();
  CartStore.getState().addItem({ menuItemId: "cafe", name: "Café", price: 2 });
  CartStore.getState().addItem({ menuItemId: "cafe", name: "Café", price: 2 });
});

afterEach(() => void vi.restoreAllMocks());

it("offers the sale of a closed window, with the money that a guest has given there", async () => {
  payPart();
  hide();
  await goToOtherWindow();
  const [sale] = offered();
  if (sale) parkedSales.resumeParkedSale(sale);
  expect(CartStore.getState()).toMatchObject({ items: [{ quantity: 2 }], split: { payments: [{ amount: 2 }] } });
  expect(offered()).toEqual([]);
});

it("offers no sale that goes on where it was, that nobody has paid for, or that the server may have", async () => {
  hide();
  expect(offered()).toEqual([]);

  payPart();
  hide();
  expect(offered()).toHaveLength(1);
  await openWindow();
  expect([CartStore.getState().items.length, offered()]).toEqual([1, []]);

  saleKey.idempotencyKeyFor({ restaurantId: "bistro", items: [], serviceMode: "DINE_IN" }, CartStore.getState().id);
  hide();
  await goToOtherWindow();
  expect(offered()).toEqual([]);
});

it("leaves the sale to the tills when the screen of the orders that are ready opens, or is closed", async () => {
  payPart();
  location.hash = "#/queue";
  await openWindow();
  hide();
  expect(offered()).toEqual([]);

  location.hash = "";
  await openWindow();
  hide();
  location.hash = "#/queue";
  await openWindow();
  expect(offered()).toHaveLength(1);
  location.hash = "";
});

it("still offers the sale after somebody has practised with it and reloaded the page", async () => {
  payPart();
  hide();
  await goToOtherWindow();
  localStorage.setItem("caisse_training_mode", "true");
  await openWindow();
  const [sale] = offered();
  if (sale) parkedSales.resumeParkedSale(sale);
  await openWindow();
  expect(CartStore.getState().items).toHaveLength(1);
  expect(offered()).toHaveLength(1);
  localStorage.removeItem("caisse_training_mode");
});

it.each([
  ["a refused sale waits", null, "soupe", "cafe"],
  ["a refused change of an order stays", { id: "o", unresolvedLines: [] }, "cafe", "soupe"],
])(
  "parts the dishes of two customers when the first payment comes to nothing: %s",
  async (_which, editedOrder, stays, waits) => {
    const { checkoutStore } = await import("../checkout/checkoutStore");
    const dishes = () => CartStore.getState().items.map(({ menuItemId }) => menuItemId);
    CartStore.getState().setEditedOrder(editedOrder);
    checkoutStore.setState({ isProcessing: true });
    CartStore.getState().addItem({ menuItemId: "soupe", name: "Soupe", price: 8 });
    checkoutStore.setState({ isProcessing: false });
    expect([dishes(), CartStore.getState().editedOrder]).toEqual([[stays], editedOrder]);

    CartStore.getState().clear();
    const [sale] = offered();
    if (sale) parkedSales.resumeParkedSale(sale);
    expect([dishes(), CartStore.getState().editedOrder]).toEqual([[waits], null]);
  },
);
