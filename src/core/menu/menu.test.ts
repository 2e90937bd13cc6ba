import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { kinds } from "../../../server/model";
import { getAvailabilityStatus, toDatetimeLocalValue } from "./availability";
import { resolveApiImageUrl } from "./imageUrl";
import { fetchCombos, fetchMenu } from "./menuService";
import { normalizeProduct } from "./normalizeProduct";

let backEnd: BackEnd;
const R = "bistro";

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember(R, "ana@bistro.test");
  const { categories, products, optionGroups } = kinds(backEnd.context.store);
  const createdAt = "2026-01-01T00:00:00Z";
  const category = {
    description: null,
    image: null,
    active: true,
    parentId: null,
    availableFrom: null,
    availableTo: null,
    availableDays: [],
    createdAt,
  };

  categories.create(R, { ...category, id: "plats", name: "Plats", order: 0 });
  categories.create(R, { ...category, id: "grill", name: "Grillades", order: 1, parentId: "plats" });
  categories.create(R, { ...category, id: "midi", name: "Midi", order: 2 });
  const item = { image: null, isDefault: false, active: true, productId: null, maxQuantity: null, catalogId: null };
  optionGroups.create(R, {
    id: "cuisson",
    name: "Cuisson",
    description: null,
    type: "SINGLE",
    minSelect: 1,
    maxSelect: 1,
    freeCount: 0,
    maxQtyPerItem: null,
    items: [{ ...item, id: "bleu", name: "Bleu", price: 1.5, order: 0 }],
    categoryIds: [],
    order: 0,
    createdAt,
  });
  optionGroups.create(R, {
    id: "sauces",
    name: "Sauces",
    description: null,
    type: "MULTIPLE",
    minSelect: 0,
    maxSelect: null,
    freeCount: 1,
    maxQtyPerItem: null,
    items: [{ ...item, id: "mayo", name: "Mayo", price: 0.5, order: 0 }],
    categoryIds: ["grill"],
    order: 1,
    createdAt,
  });
  const product = {
    description: null,
    takeawayPrice: null,
    vatRate: 10,
    image: null,
    categoryLinks: [],
    optionGroupIds: [],
    active: true,
    allergens: [],
    pricingType: "UNIT" as const,
    tieredPricing: null,
    createdAt,
  };

  products.create(R, {
    ...product,
    id: "steak",
    name: "Steak",
    price: 22,
    categoryId: "grill",
    order: 0,
    optionGroupIds: ["cuisson"],
    categoryLinks: [{ categoryId: "midi", order: 2 }],
    image: "/uploads/steak.jpg",
  });
  products.create(R, {
    ...product,
    id: "soupe",
    name: "Soupe",
    price: 6,
    categoryId: "plats",
    order: 1,
    categoryLinks: [{ categoryId: "midi", order: 1 }],
  });
  products.create(R, { ...product, id: "salade", name: "Salade", price: 7, categoryId: "midi", order: 2 });
  products.create(R, {
    ...product,
    id: "ancien",
    name: "Ancien",
    price: 7,
    categoryId: "midi",
    order: 3,
    active: false,
  });
});
beforeEach(async () => {
  const { token, user } = await loginWithPassword("", "ana@bistro.test", PASSWORD);
  authStore.getState().setAuth(token, user, "");
});
afterAll(() => backEnd.dispose());

const outline = (menu: Awaited<ReturnType<typeof fetchMenu>>) =>
  menu.map(({ id, items, children }) => [id, items.map((product) => product.id), children?.map((child) => child.id)]);

it("sells from the last menu, and from newer edits of the back office with their options, while the server is away", async () => {
  const menu = await fetchMenu(R);
  expect(outline(menu)).toEqual([
    ["plats", ["soupe"], ["grill"]],
    ["midi", ["salade", "soupe", "steak"], []],
  ]);
  await backEnd.stop();
  expect(await fetchMenu(R)).toEqual(menu);
  await expect(fetchMenu("ailleurs")).rejects.toThrow(/hors-ligne sans cache|offline/);

  const edited = {
    id: "steak",
    categoryId: "grill",
    name: "Steak",
    price: "24",
    optionGroups: [
      { id: "cuisson", name: "Cuisson" },
      { id: "new", name: "Sauce" },
    ],
    tieredPricing: [{ minQty: 2, price: 20 }],
  };

  localStorage.setItem(
    "caisse_admin_categories_cache",
    JSON.stringify([
      { id: "plats", name: "Plats", children: [{ id: "grill", parentId: "plats", name: "Grillades" }] },
      { id: "old", name: "Vieux", active: false },
    ]),
  );
  localStorage.setItem(
    "caisse_admin_products_cache",
    JSON.stringify([edited, { id: "x", categoryId: "grill", name: "Agneau", price: 20 }]),
  );
  const grill = (await fetchMenu(R))[0]?.children?.[0];
  expect(grill?.items.map(({ name, price }) => [name, price])).toEqual([
    ["Agneau", 20],
    ["Steak", 24],
  ]);
  const known = menu[0]?.children?.[0]?.items[0]?.optionGroups ?? [];
  expect(known.map(({ items }) => [items[0]?.name, items[0]?.price])).toEqual([
    ["Bleu", 1.5],
    ["Mayo", 0.5],
  ]);
  expect(grill?.items[1]?.optionGroups).toEqual([
    ...known,
    { id: "new", name: "Sauce", type: "SINGLE", minSelect: 0, maxSelect: null, freeCount: 0, items: [] },
  ]);
  expect(grill?.items[1]?.tieredPricing).toEqual([{ minQty: 2, price: 20 }]);
  expect(await fetchCombos(R)).toEqual([]);
  await backEnd.restart();
});

it("keeps every dish in its place when the server goes away, and puts a new one among them by its name", async () => {
  const dish = (id: string) => ({ id, name: id, categoryId: "tartes", price: 5, optionGroups: [] });
  const category = { id: "tartes", name: "Tartes", parentId: null, image: null };
  localStorage.setItem(
    "caisse_menu_cache",
    JSON.stringify({
      restaurantId: "fournil",
      categories: [{ ...category, items: ["poire", "citron", "pomme"].map(dish) }],
    }),
  );
  localStorage.setItem("caisse_admin_categories_cache", JSON.stringify([category]));
  localStorage.setItem("caisse_admin_products_cache", JSON.stringify(["citron", "figue", "poire", "pomme"].map(dish)));
  await backEnd.stop();
  expect(outline(await fetchMenu("fournil"))).toEqual([["tartes", ["figue", "poire", "citron", "pomme"], []]]);
  await backEnd.restart();
});

it("reads what the server says of a product in whatever form it comes", () => {
  const product = normalizeProduct({
    id: "p",
    price: "4.5",
    vatRate: "5.5",
    optionGroups: [{ optionGroup: { id: "g", type: "WHEEL", items: [{ id: "i", name: "I" }] } }],
  });

  expect(product).toMatchObject({
    price: 4.5,
    vatRate: 5.5,
    takeawayPrice: null,
    allergens: [],
    optionGroups: [{ id: "g", name: "", type: "SINGLE", items: [{ price: 0, isAvailable: true }] }],
  });
  expect(normalizeProduct({ id: "p", vatRate: "dix" })).not.toHaveProperty("vatRate");
});

it("finds pictures on the session's server", () => {
  authStore.setState({ apiUrl: "https://till.test/" });
  expect(
    ["uploads/a.png", "/uploads/a.png", "a.png", "data:image/png;base64,", "", null].map(resolveApiImageUrl),
  ).toEqual([
    "https://till.test/uploads/a.png",
    "https://till.test/uploads/a.png",
    "a.png",
    "data:image/png;base64,",
    null,
    null,
  ]);
});

it.each([
  [{ active: false, stock: { quantity: 5 } }, "disabled"],
  [{}, "available"],
  [{ stock: { quantity: 0, isAvailable: false } }, "out_of_stock"],
  [{ stock: { quantity: null, isAvailable: false } }, "temporary_unavailable"],
  [{ stock: { quantity: null, isAvailable: false, temporaryUnavailableUntil: "2026-03-02T11:59:00Z" } }, "available"],
  [
    { stock: { quantity: null, isAvailable: false, temporaryUnavailableUntil: "2026-03-02T12:01:00Z" } },
    "temporary_unavailable",
  ],
  [{ stock: { quantity: null, isAvailable: false, temporaryUnavailableUntil: "ce soir" } }, "available"],
])("says whether %j can be sold", (product, status) => {
  expect(getAvailabilityStatus(product, new Date("2026-03-02T12:00:00Z"))).toBe(status);
});

it("turns a moment into what a date field holds", () => {
  const local = toDatetimeLocalValue("2026-03-02T12:00:00Z");
  expect([new Date(local).toISOString(), toDatetimeLocalValue("demain")]).toEqual(["2026-03-02T12:00:00.000Z", ""]);
});
