import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { kinds } from "../../../../server/model";
import { isUnpaidKitchenOrder } from "../classifyOrders";
import { buildOfflineOrder } from "../offlineOrder";
import type { Order } from "../order";
import { isDeferredUnpaid } from "../orderCapabilities";
import {
  cacheOrder,
  cacheOrders,
  forgetOrder,
  queryCachedOrders,
  readActiveOrdersCache,
  readDebts,
  readUnpaidOrders,
  refreshActiveOrdersCache,
  replaceCachedOrder,
} from "./orderCaches";
import { createOrder, fetchActiveOrders, fetchOrder, fetchOrders, updateOrderItems } from "./orderService";

let backEnd: BackEnd;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
});
beforeEach(() => signIn());
afterAll(() => backEnd.dispose());

const sale = (name: string) => ({
  restaurantId: "bistro",
  items: [{ menuItemId: `custom-${name}`, name, price: 4.5, quantity: 1 }],
});
const order = (id: string, fields: Partial<Order> = {}): Order => ({
  ...buildOfflineOrder(id, sale(id), "CASH"),
  ...fields,
});
const ids = (orders: readonly Order[]) => orders.map(({ id }) => id);

it("keeps every open order within reach, also on a busy evening, and when the server goes away", async () => {
  const orders = await Promise.all(Array.from({ length: 120 }, (_, index) => createOrder(sale(`n${index}`))));
  cacheOrder(order("offline-1"));
  expect(await fetchActiveOrders()).toHaveLength(121);

  const page = await fetchOrders(1, 5, "n11");
  expect([page.orders.length, page.total]).toEqual([5, 11]);
  expect(readActiveOrdersCache()).toHaveLength(121);

  await backEnd.stop();
  expect(await fetchActiveOrders()).toHaveLength(121);
  expect(await fetchOrders(9, 50)).toMatchObject({ page: 3, totalPages: 3, total: 121 });
  await backEnd.restart();
  await expect(updateOrderItems("unknown", { remove: [] }, "edit-1")).rejects.toMatchObject({
    response: { status: 404 },
  });
  expect(orders).toHaveLength(120);
}, 60_000);

it("loses no open order when one is closed between two pages", async () => {
  const store = kinds(backEnd.context.store).orders;
  const before = ids(await fetchActiveOrders());
  const [newest, ...others] = before.filter((id) => !id.startsWith("offline-"));
  let isClosed = false;

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("status=ACTIVE") && !isClosed) store.patch("bistro", newest ?? "", { status: "COMPLETED" });
    isClosed = true;
    return false;
  };

  const read = ids(await fetchActiveOrders());
  backEnd.faults.dropAnswer = () => false;
  expect(others.filter((id) => !read.includes(id))).toEqual([]);
});

it("keeps what it hears of orders while the list of the open ones is on its way", async () => {
  const [paid, removed, late] = await Promise.all(
    ["Daube", "Gratin", "Tarte"].map(async (name) => (await createOrder(sale(name))).order),
  );

  if (!paid || !removed || !late) throw new Error("no orders");

  backEnd.faults.dropAnswer = ({ url }) => {
    if (!url.includes("status=ACTIVE")) return false;
    cacheOrders([
      { ...paid, paymentStatus: "SUCCEEDED" },
      order("just-ordered", { status: "PREPARING", paymentStatus: "PENDING" }),
      { ...late, status: "CANCELLED", updatedAt: "2020-01-01T00:00:00.000Z" },
    ]);
    forgetOrder(removed.id);
    return false;
  };

  const read = ids(await fetchActiveOrders());
  backEnd.faults.dropAnswer = () => false;
  const known = [paid.id, removed.id, late.id, "just-ordered"];
  expect(known.map((id) => read.includes(id))).toEqual([true, false, true, true]);
  const owed = ids(readUnpaidOrders());
  expect(known.map((id) => owed.includes(id))).toEqual([false, false, true, true]);
});

it("keeps what it hears of an order while a page of them is on its way", async () => {
  const { order: table } = await createOrder(sale("Soupe"));

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("limit=99"))
      cacheOrder({ ...table, paymentStatus: "SUCCEEDED", updatedAt: "2100-01-01T00:00:00.000Z" });
    return false;
  };

  await fetchOrders(1, 99);
  backEnd.faults.dropAnswer = () => false;
  expect(ids(readUnpaidOrders())).not.toContain(table.id);
});

it("leaves the next restaurant nothing of a list that was on its way at the sign-out", async () => {
  await refreshActiveOrdersCache(async () => {
    authStore.getState().logout();
    return [order("of-before", { status: "PREPARING", paymentStatus: "PENDING" })];
  });
  expect([readActiveOrdersCache(), readUnpaidOrders()]).toEqual([[], []]);
});

it("shows the server's open orders, and what it hears of them, although the storage is full", async () => {
  const known = (await fetchActiveOrders()).length;
  const full = vi.spyOn(storage, "set").mockReturnValue(false);
  const { order: table } = await createOrder(sale("plein"));
  expect(await fetchActiveOrders()).toHaveLength(known + 1);
  cacheOrder({ ...table, paymentStatus: "SUCCEEDED" });
  globalThis.dispatchEvent(new Event("pagehide"));
  expect(ids(readUnpaidOrders())).not.toContain(table.id);
  full.mockRestore();
});

it("adds to an order once, though the answer was lost", async () => {
  backEnd.knowAdditions();
  const store = kinds(backEnd.context.store);
  const product = {
    id: "cafe",
    name: "Café",
    description: null,
    price: 2,
    takeawayPrice: null,
    vatRate: 10,
    image: null,
    categoryId: "c",
    categoryLinks: [],
    optionGroupIds: [],
    active: true,
    order: 0,
    allergens: [],
  };

  store.products.create("bistro", { ...product, pricingType: "UNIT", tieredPricing: null, createdAt: "2026-01-01" });
  const { order: taken } = await createOrder(sale("thé"));
  const edit = { add: [{ productId: "cafe", quantity: 1 }] };
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/items");
  await expect(updateOrderItems(taken.id, edit, "edit-2")).rejects.toThrow();
  backEnd.faults.dropAnswer = () => false;
  expect((await updateOrderItems(taken.id, edit, "edit-2")).items).toHaveLength(2);
  expect((await updateOrderItems(taken.id, edit, "edit-3")).items).toHaveLength(3);
});

it("forgets a tip that another till has taken off: a plain server then names none", async () => {
  const { order: made } = await createOrder({ ...sale("tipped"), tip: 3 });
  const { orders } = kinds(backEnd.context.store);
  orders.put("bistro", { ...orders.get("bistro", made.id), tip: 0 });
  expect([made.tip, (await fetchOrder(made.id)).tip]).toEqual([3, undefined]);
});

it("drops closed orders from the open ones and swaps an offline sale for the server's order", () => {
  authStore.getState().logout();
  const at = (minute: number) => ({ createdAt: `2026-03-02T10:${String(minute).padStart(2, "0")}:00.000Z` });
  cacheOrder(order("a", at(1)));
  cacheOrder(order("offline-b", { ...at(3), kioskName: "Borne" }));
  cacheOrder(order("c", at(2)));
  expect(ids(readActiveOrdersCache())).toEqual(["offline-b", "c", "a"]);
  cacheOrder(order("a", { ...at(1), status: "COMPLETED" }));
  replaceCachedOrder("offline-b", order("b", { ...at(3), kioskName: "Borne" }));
  expect(ids(readActiveOrdersCache())).toEqual(["b", "c"]);
  expect(ids(queryCachedOrders(1, 10).orders)).toEqual(["b", "c", "a"]);
  expect(ids(queryCachedOrders(1, 10, undefined, { origin: "KIOSK" }).orders)).toEqual(["b"]);
  expect(ids(queryCachedOrders(1, 10, " completed ", { status: "ALL" }).orders)).toEqual(["a"]);
  globalThis.dispatchEvent(new Event("pagehide"));
  expect(JSON.parse(localStorage.getItem("caisse_history_orders_cache") ?? "")).toHaveLength(3);
  cacheOrder(order("d"));
  authStore.getState().logout();
  expect(queryCachedOrders(1, 10).total).toBe(0);
});

it("keeps what is still owed however much is sold after it", () => {
  const at = (second: number) => new Date(Date.parse("2026-03-02T10:00:00Z") + second * 1000).toISOString();
  const unpaid = { status: "PREPARING" as const, paymentStatus: "PENDING" };
  cacheOrder(order("round", { ...unpaid, createdAt: at(0) }));
  cacheOrder(order("debt", { ...unpaid, createdAt: at(1), customerName: "Thomas" }));
  cacheOrders(Array.from({ length: 1100 }, (_, index) => order(`sale-${index}`, { createdAt: at(2 + index) })));
  expect(ids(readUnpaidOrders())).toEqual(["debt", "round"]);
  expect(readDebts()).toEqual(["debt"]);
  // Whoever signs in tomorrow asks for it too.
  authStore.getState().logout();
  expect(readDebts()).toEqual(["debt"]);
  cacheOrder(order("debt", { createdAt: at(1), customerName: "Thomas", paymentStatus: "SUCCEEDED" }));
  expect(readDebts()).toEqual([]);
  authStore.getState().logout();
});

it("stores a busy minute at once, and a sale that only this device knows immediately", () => {
  vi.useFakeTimers();
  const write = vi.spyOn(storage, "set");
  const stored = () => ids(JSON.parse(localStorage.getItem("caisse_active_orders_cache") ?? "[]") as Order[]).sort();

  try {
    for (let moved = 0; moved < 20; moved += 1)
      cacheOrder(order("busy", { status: moved % 2 ? "READY" : "PREPARING" }));
    expect([write.mock.calls.length, readActiveOrdersCache()[0]?.status]).toEqual([0, "READY"]);
    cacheOrder(order("offline-1"));
    expect(stored()).toEqual(["busy", "offline-1"]);
    // Another window sold in between: its order stays.
    cacheOrder(order("late"));
    localStorage.setItem("caisse_active_orders_cache", JSON.stringify([order("other")]));
    vi.advanceTimersByTime(60_000);
    expect(stored()).toEqual(["late", "other"]);
  } finally {
    write.mockRestore();
    vi.useRealTimers();
    authStore.getState().logout();
  }
});

it("shows a sale made offline with its price, its notes and the choices of its combos", () => {
  vi.setSystemTime("2026-03-02T10:00:00Z");
  const items = [
    { menuItemId: "p", name: "Plat", price: 2.5, quantity: 2, note: "sans noix" },
    {
      menuItemId: "c1",
      comboMenuId: "c1",
      name: "Menu midi",
      price: 1.2,
      quantity: 1,
      comboSelections: [{ stepId: "s", productId: "cola" }],
    },
  ];

  localStorage.setItem(
    "caisse_combos_cache",
    JSON.stringify([
      {
        id: "c1",
        steps: [
          { id: "s", name: "Boisson", products: [{ productId: "cola", extraPrice: 0.5, product: { name: "Cola" } }] },
        ],
      },
    ]),
  );
  const offline = buildOfflineOrder(
    "offline-00c9e41b",
    { restaurantId: "bistro", items, discount: { type: "percent", value: 10 }, tip: 1, serviceMode: "TAKEAWAY" },
    "CARD",
  );

  expect(offline).toMatchObject({
    orderNumber: "OFF-C9E41B",
    totalAmount: 6.58,
    paymentMethod: "COUNTER",
    status: "PAID",
    serviceMode: "TAKEAWAY",
    createdAt: "2026-03-02T10:00:00.000Z",
  });
  // Its money is in the drawer, however far the kitchen is.
  for (const status of ["PAID", "PREPARING", "READY"] as const)
    expect([isUnpaidKitchenOrder({ ...offline, status }), isDeferredUnpaid({ ...offline, status })]).toEqual([
      false,
      false,
    ]);
  expect(offline.items).toMatchObject([
    { totalPrice: 5, note: "sans noix" },
    { options: [{ name: "Cola", price: 0.5, groupName: "Boisson" }] },
  ]);
  vi.useRealTimers();
});
