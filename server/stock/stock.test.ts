import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds, type StockState } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

const TONIGHT = "2026-03-03T18:00:00.000Z";
let server: TestServer;
let owner: DemoClient;
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date("2026-03-03T09:00:00Z") });
  owner = demoClient(server);
});
afterAll(() => server.dispose());
beforeEach(() => setStock({ quantity: 3, isAvailable: true, temporaryUnavailableUntil: null }));

const setStock = (stock: StockState) => kinds(server.context.store).products.patch(COMPTOIR.id, "risotto", { stock });
const move = (type: string, quantity: number, more = {}) =>
  owner("POST", "/api/admin/stock/risotto/movements", { type, quantity, ...more });

it.each([
  ["IN", 2, { quantity: 5, isAvailable: true, temporaryUnavailableUntil: null }],
  ["ADJUSTMENT", 8, { quantity: 8, isAvailable: true, temporaryUnavailableUntil: null }],
  ["ADJUSTMENT", 0, { quantity: 0, isAvailable: false, temporaryUnavailableUntil: TONIGHT }],
  ["OUT", 1, { quantity: 2, isAvailable: false, temporaryUnavailableUntil: TONIGHT }],
  ["WASTE", 5, { quantity: 0, isAvailable: false, temporaryUnavailableUntil: TONIGHT }],
])("answers %s %i with the stock, whose shortage only goods end", async (type, quantity, stock) => {
  setStock({ quantity: 3, isAvailable: false, temporaryUnavailableUntil: TONIGHT });
  expect((await move(type, quantity)).body.stock).toMatchObject(stock);
});

it("sells again what was restocked, unless the same edit keeps it off sale", async () => {
  const edit = async (update: object) => (await owner("PUT", "/api/admin/stock/risotto", update)).body.stock;
  await edit({ isAvailable: false, temporaryUnavailableUntil: TONIGHT, temporaryUnavailableReason: "Jusqu a demain" });
  expect(await edit({ lowStockThreshold: 4 })).toMatchObject({
    isAvailable: false,
    temporaryUnavailableUntil: TONIGHT,
  });
  expect(await edit({ quantity: 10, isAvailable: false })).toMatchObject({
    quantity: 10,
    isAvailable: false,
    temporaryUnavailableUntil: TONIGHT,
  });
  expect(await edit({ quantity: 12 })).toMatchObject({
    quantity: 12,
    isAvailable: true,
    temporaryUnavailableUntil: null,
    temporaryUnavailableReason: null,
  });
  await edit({ isAvailable: false, temporaryUnavailableUntil: null });
  expect(await edit({ quantity: null })).toMatchObject({ quantity: null, isAvailable: true });
});

it("sells what was off sale until a time that cannot be read, as every till does", async () => {
  setStock({ quantity: 3, isAvailable: false, temporaryUnavailableUntil: "ce soir" });
  const { data } = (await owner("GET", "/api/admin/stock/products")).body;
  expect(data.find(({ id }: { id: string }) => id === "risotto")).toMatchObject({ isAvailable: true });
});

it("makes a movement once, whoever sends it again, and finds it in the journal", async () => {
  const delivery = { id: "livraison-1", reason: "Livraison du mardi" };
  const first = await move("IN", 4, delivery);
  expect(
    (
      await demoClient(server, "karim")("POST", "/api/admin/stock/risotto/movements", {
        type: "IN",
        quantity: 4,
        ...delivery,
      })
    ).body,
  ).toEqual(first.body);
  expect(
    (await owner("POST", "/api/admin/stock/cola/movements", { type: "IN", quantity: 4, ...delivery })).status,
  ).toBe(409);
  expect((await move("IN", 0)).status).toBe(400);
  const journal = async (query: string) => (await owner("GET", `/api/admin/stock/movements?${query}`)).body;
  expect(await journal("type=IN&search=RISO&limit=1")).toMatchObject({
    totalPages: 2,
    data: [{ productName: expect.stringContaining("isotto") }],
  });
  expect(await journal("search=inconnu")).toMatchObject({ total: 0, data: [] });
  expect(
    (await owner("GET", "/api/admin/stock/risotto/movements")).body.data.filter(
      ({ id }: { id: string }) => id === delivery.id,
    ),
  ).toMatchObject([{ reason: "Livraison du mardi", createdBy: "Claire" }]);
});

it("takes a count for the moment when somebody stood at the shelf, whatever was sold and told since", async () => {
  const sell = (more = {}) =>
    owner("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "tartare", quantity: 1 }],
      ...more,
    });
  const sellOffline = (offlineCreatedAt: string) =>
    sell({ offlineCreatedAt, idempotencyKey: `tartare-${offlineCreatedAt}` });

  const count = async (quantity: number, minutesAgo: number) => {
    const late = demoClient(server, "claire", undefined, { "x-waited-ms": String(minutesAgo * 60_000) });

    return (await late("POST", "/api/admin/stock/tartare/movements", { type: "ADJUSTMENT", quantity })).body.stock
      .quantity;
  };

  const left = () => kinds(server.context.store).products.get(COMPTOIR.id, "tartare").stock?.quantity;
  const hourAgo = demoClient(server, "claire", undefined, { "x-waited-ms": String(60 * 60_000) });
  await hourAgo("PUT", "/api/admin/stock/tartare", { quantity: 30 });
  await sell();
  expect(await count(24, 30)).toBe(23);
  await sellOffline("2026-03-03T08:20:00.000Z");
  expect(left()).toBe(23);
  await sellOffline("2026-03-03T08:40:00.000Z");
  expect(left()).toBe(22);
  // A colleague's count of before arrives after it.
  expect(await count(50, 50)).toBe(22);

  // A count typed in the article's stock tab is one too.
  await owner("PUT", "/api/admin/stock/tartare", { quantity: 15 });
  await sellOffline("2026-03-03T08:45:00.000Z");
  expect(left()).toBe(15);
  await hourAgo("PUT", "/api/admin/stock/tartare", { quantity: 40 });
  expect(left()).toBe(15);

  // An ingredient is counted by its own form.
  const { entry } = (await owner("POST", "/api/admin/option-catalog", { name: "Câpres", stock: 9 })).body;
  const { optionMovements } = kinds(server.context.store);
  optionMovements.put(COMPTOIR.id, {
    id: "capres-vendues",
    catalogId: entry.id,
    itemName: "Câpres",
    type: "OUT",
    quantity: 2,
    reason: "",
    createdAt: "2026-03-03T08:50:00.000Z",
    createdBy: null,
  });
  const late = demoClient(server, "claire", undefined, { "x-waited-ms": String(30 * 60_000) });
  expect((await late("PUT", `/api/admin/option-catalog/${entry.id}`, { stock: 20 })).body.entry.stock).toBe(18);
});

it("links a product to its supplier until that one is deleted", async () => {
  const { data: supplier } = (await owner("POST", "/api/admin/stock/suppliers", { name: "Rizerie du Port" })).body;
  await owner("PUT", "/api/admin/stock/risotto/supplier", { supplierId: supplier.id });
  const row = async () =>
    (await owner("GET", "/api/admin/stock/products")).body.data.find(({ id }: { id: string }) => id === "risotto");

  expect(await row()).toMatchObject({ quantity: 3, supplierId: supplier.id, supplierName: "Rizerie du Port" });
  expect((await owner("PUT", `/api/admin/stock/suppliers/${supplier.id}`, { phone: "04" })).body.data).toMatchObject({
    name: "Rizerie du Port",
    phone: "04",
    productCount: 1,
  });
  expect((await owner("PUT", `/api/admin/stock/suppliers/${supplier.id}`, { email: "x" })).status).toBe(400);
  expect((await owner("PUT", `/api/admin/stock/suppliers/${supplier.id}`, { email: null })).status).toBe(200);
  await owner("DELETE", `/api/admin/stock/suppliers/${supplier.id}`);
  expect(await row()).toMatchObject({ supplierId: null, supplierName: null });
});

it("sells the last portion to one of two tills, and what was sold offline to both", async () => {
  setStock({ quantity: 1, isAvailable: true, temporaryUnavailableUntil: null });
  const sell = (member: string) =>
    demoClient(server, member)("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "risotto", quantity: 1 }],
    });
  const answers = await Promise.all([sell("lea"), sell("hugo")]);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect(answers.find(({ status }) => status === 409)?.body).toMatchObject({
    code: "OUT_OF_STOCK",
    errors: [expect.stringMatching(/isotto.* : 0$/)],
  });
  const { order } = answers.find(({ status }) => status === 200)?.body ?? {};
  const { data } = (await owner("GET", "/api/admin/stock/movements?type=OUT&search=risotto")).body;
  expect(data.filter(({ orderId }: { orderId?: string }) => orderId === order.id)).toMatchObject([
    { quantity: 1, reason: `Vente #${order.displayOrderNumber}` },
  ]);
  // The order keeps its portion when something else about it changes.
  expect(
    (await owner("PATCH", `/api/orders/${order.id}/items`, { remove: [], add: [{ productId: "the", quantity: 1 }] }))
      .status,
  ).toBe(200);
  expect(
    (
      await owner("PATCH", `/api/orders/${order.id}/items`, {
        remove: [],
        add: [{ productId: "risotto", quantity: 1 }],
      })
    ).status,
  ).toBe(409);

  const offline = {
    restaurantId: COMPTOIR.id,
    offlineCreatedAt: "2026-03-03T08:59:00Z",
    idempotencyKey: "vente-hors-ligne",
    items: [{ productId: "risotto", quantity: 1 }],
  };

  expect((await owner("POST", "/api/orders", offline)).status).toBe(200);

  // Nor is anything refused that a delivery service has taken the money for.
  const outside = { source: "DELIVERY", serviceMode: "TAKEAWAY", items: offline.items };
  const come = async (idempotencyKey: string, isPaid: boolean) =>
    (await owner("POST", "/api/outside/orders", { ...outside, idempotencyKey, isPaid })).status;

  expect([await come("plateforme-1", false), await come("plateforme-2", true)]).toEqual([409, 200]);
});

it("takes what a dish is made with out of the stock, unless it was left out or had run out", async () => {
  const { entry } = (
    await owner("POST", "/api/admin/option-catalog/promote", { name: "Tomate", price: 0, optionItemIds: ["i-tomate"] })
  ).body;

  await owner("PUT", `/api/admin/option-catalog/${entry.id}`, { stock: 2 });
  const left = () => kinds(server.context.store).optionCatalog.get(COMPTOIR.id, entry.id).stock;
  const burger = (more = {}) => ({ productId: "burger-vegetal", quantity: 1, ...more });
  const sell = async (line = burger()) =>
    (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [line] })).body.order;

  await sell(burger({ selectedOptions: [{ id: "i-tomate", removed: true }] }));
  expect(left()).toBe(2);
  const first = await sell();
  const last = await sell();
  expect(left()).toBe(0);
  const { data } = (await owner("GET", "/api/admin/option-catalog/movements?search=tomate&type=OUT")).body;
  expect(data.map(({ quantity, reason }: { quantity: number; reason: string }) => [quantity, reason]).sort()).toEqual(
    [first, last].map(({ displayOrderNumber }) => [1, `Vente #${displayOrderNumber}`]).sort(),
  );
  const [item] = (await owner("GET", `/api/menu/${COMPTOIR.id}`)).body.products
    .find(({ id }: { id: string }) => id === "burger-vegetal")
    .optionGroups[0].items.filter(({ id }: { id: string }) => id === "i-tomate");

  expect(item.isAvailable).toBe(false);

  // The burger is still sold, without; and the one that has the last tomato keeps it when a tea is added.
  await sell();
  expect(left()).toBe(0);
  await owner("PATCH", `/api/orders/${last.id}/full-edit`, {
    items: [burger({ note: "Bien chaud" }), { productId: "the", quantity: 1 }],
    tip: 0,
  });
  expect(left()).toBe(0);
  await owner("PUT", `/api/admin/kds/${last.id}/status`, { status: "CANCELLED" });
  expect(left()).toBe(1);
});
