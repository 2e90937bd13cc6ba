import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { kinds } from "../../model";
import { saveBusinessSettings } from "../../settings/business";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

let server: TestServer;
let owner: DemoClient;
beforeAll(async () => {
  // A Tuesday morning: nothing is on offer by itself.
  server = await startTestServer({ now: () => new Date("2026-03-03T09:00:00Z") });
  owner = demoClient(server);
});
afterAll(() => server.dispose());

const sold = async (id: string) =>
  (await owner("GET", `/api/menu/${COMPTOIR.id}`)).body.products.find((product: { id: string }) => product.id === id);

it("creates, changes and deletes a product as the tills then sell it", async () => {
  const fields = {
    name: "Tajine",
    price: 17.5,
    categoryId: "viandes",
    additionalCategoryIds: ["entrees"],
    optionGroupIds: ["garniture"],
    image: `${server.url}/uploads/tajine.webp`,
  };
  const created = (await owner("POST", "/api/admin/products", fields)).body.product;
  // An address that changes must not lose the photo.
  expect(created).toMatchObject({
    image: "/uploads/tajine.webp",
    vatRate: 10,
    category: { id: "viandes" },
    optionGroups: [{ id: "garniture", name: "Garniture" }],
    categoryLinks: [{ categoryId: "entrees" }],
  });

  const twin = await owner("POST", "/api/admin/products", { ...fields, name: " TAJINE" });
  expect([twin.status, twin.body.error, twin.body.product.name]).toEqual([409, "DUPLICATE_NAME", "Tajine"]);
  expect((await owner("POST", "/api/admin/products", { ...fields, force: true })).status).toBe(200);

  await owner("PUT", `/api/admin/products/${created.id}`, {
    isPromo: true,
    promoPrice: 12,
    id: "other",
    createdAt: "1999",
  });
  expect(await sold(created.id)).toMatchObject({ price: 12, originalPrice: 17.5, priceSource: "promo" });
  expect((await owner("PUT", `/api/admin/products/${created.id}`, { price: -1 })).status).toBe(400);
  // Worked out in a spreadsheet. Tills ask for whole cents, of one as of three.
  const { id } = (await owner("POST", "/api/admin/products", { name: "Noix", price: 9.994, categoryId: "entrees" }))
    .body.product;

  expect(await sold(id)).toMatchObject({ price: 9.99 });
  await owner("DELETE", `/api/admin/products/${id}`);
  expect(
    (
      await owner("POST", "/api/admin/products/bulk", {
        action: "toggle",
        productIds: [created.id, "gone"],
        active: false,
      })
    ).body.affected,
  ).toBe(1);
  expect(await sold(created.id)).toBeUndefined();
  for (let repeat = 0; repeat < 2; repeat++)
    expect((await owner("DELETE", `/api/admin/products/${created.id}`)).status).toBe(200);
  expect((await demoClient(server, "lea")("DELETE", "/api/admin/products/expresso")).status).toBe(403);
});

it("keeps categories a tree, and what stood below a deleted one", async () => {
  const { category } = (await owner("POST", "/api/admin/categories", { name: "Brunch" })).body;
  const below = (await owner("POST", "/api/admin/categories", { name: "Œufs", parentId: category.id })).body.category;
  const product = (
    await owner("POST", "/api/admin/products", { name: "Œufs Bénédicte", price: 12, categoryId: below.id })
  ).body.product;

  expect((await owner("PUT", `/api/admin/categories/${category.id}`, { parentId: below.id })).body.code).toBe(
    "CATEGORY_LOOP",
  );
  const tree = (await owner("GET", "/api/admin/categories")).body.categories;
  expect(tree.find(({ id }: { id: string }) => id === category.id).children).toMatchObject([
    { id: below.id, products: [{ id: product.id }] },
  ]);
  const { menu } = (await owner("POST", "/api/admin/menus", { name: "Dimanche", categoryIds: ["cafes", category.id] }))
    .body;

  await owner("DELETE", `/api/admin/categories/${category.id}`);
  const inMenu = async () =>
    (await owner("GET", "/api/admin/menus")).body.menus
      .find(({ id }: { id: string }) => id === menu.id)
      .categoryLinks.map(({ categoryId }: { categoryId: string }) => categoryId);

  expect(await inMenu()).toEqual(["cafes", below.id]);
  expect(
    (await owner("GET", "/api/admin/categories")).body.categories.find(({ id }: { id: string }) => id === below.id),
  ).toMatchObject({ parentId: null });
  expect(await sold(product.id)).toBeDefined();
});

it("puts a product that is moved behind those of its new category", async () => {
  const names = async () =>
    (await owner("GET", "/api/admin/products")).body.products
      .filter(({ categoryId }: { categoryId: string }) => categoryId === "salades")
      .map(({ id }: { id: string }) => id);
  const before = await names();
  await owner("PUT", "/api/admin/products/expresso", { categoryId: "salades" });
  await owner("POST", "/api/admin/products/bulk", {
    action: "move",
    productIds: ["the", "creme"],
    categoryId: "salades",
  });
  expect(await names()).toEqual([...before, "expresso", "the", "creme"]);
});

it("attaches options to products and categories, and takes them off the menu when the ingredient runs out", async () => {
  const { group } = (await owner("POST", "/api/admin/options", { name: "Coulis", type: "SINGLE" })).body;
  const { item } = (await owner("POST", `/api/admin/options/${group.id}/items`, { name: "Framboise", price: 1 })).body;
  expect((await owner("POST", `/api/admin/options/${group.id}/items`, { name: "framboise" })).body).toMatchObject({
    error: "DUPLICATE_NAME",
    item: { name: "Framboise" },
  });
  const assigned = (
    await owner("PUT", `/api/admin/options/${group.id}`, { categoryIds: ["glaces"], productIds: ["creme-brulee"] })
  ).body.group;

  expect(assigned).toMatchObject({
    categories: [{ categoryId: "glaces" }],
    products: [{ productId: "creme-brulee" }],
    items: [{ id: item.id }],
  });
  for (const id of ["dame-blanche", "creme-brulee"])
    expect((await sold(id)).optionGroups.at(-1)).toMatchObject({
      id: group.id,
      items: [{ name: "Framboise", isAvailable: true }],
    });

  const { entry } = (
    await owner("POST", "/api/admin/option-catalog/promote", {
      name: "Coulis de framboise",
      price: 1,
      optionItemIds: [item.id],
    })
  ).body;

  await owner("PUT", `/api/admin/option-catalog/${entry.id}`, { stock: 1 });
  const order = {
    restaurantId: COMPTOIR.id,
    items: [{ productId: "dame-blanche", quantity: 1, selectedOptions: [{ id: item.id }] }],
  };

  expect((await owner("POST", "/api/orders", order)).body.order.total).toBe(9.2);
  expect((await sold("dame-blanche")).optionGroups.at(-1).items[0].isAvailable).toBe(false);
  const { data } = (await owner("GET", "/api/admin/option-catalog/movements?search=FRAMBOISE")).body;
  expect(data.map(({ type, quantity }: { type: string; quantity: number }) => [type, quantity])).toEqual(
    expect.arrayContaining([
      ["OUT", 1],
      ["ADJUSTMENT", 1],
    ]),
  );

  await owner("DELETE", `/api/admin/options/${group.id}`);
  expect((await sold("creme-brulee")).optionGroups).toEqual([]);
});

it("sells the special of the day at its price, on its day", async () => {
  const special = { productId: "risotto", discountPercent: 20, badge: "Chef" };
  const { dailySpecial } = (await owner("POST", "/api/admin/daily-specials", { ...special, dayOfWeek: 2 })).body;
  expect(await sold("risotto")).toMatchObject({ price: 14, originalPrice: 17.5, offerBadge: "Chef" });
  await owner("PUT", "/api/admin/products/risotto", { takeawayPrice: 13 });
  const toTakeAway = { serviceMode: "TAKEAWAY", items: [{ productId: "risotto", quantity: 1 }] };
  const { body } = await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, ...toTakeAway });
  expect(body.order.total).toBe(14);
  await owner("PUT", `/api/admin/daily-specials/${dailySpecial.id}`, { dayOfWeek: null, date: "2026-03-04" });
  expect((await sold("risotto")).originalPrice).toBeUndefined();
});

it("names the dish of a special and of a suggestion after it was taken off the menu", async () => {
  const { product } = (
    await owner("POST", "/api/admin/products", { name: "Cassoulet", price: 16, categoryId: "viandes" })
  ).body;
  const { dailySpecial } = (await owner("POST", "/api/admin/daily-specials", { productId: product.id, dayOfWeek: 1 }))
    .body;
  const { rule } = (await owner("POST", "/api/admin/upsell", { name: "Hiver", suggestedProductIds: [product.id] }))
    .body;

  await owner("DELETE", `/api/admin/products/${product.id}`);
  const { dailySpecials } = (await owner("GET", "/api/admin/daily-specials")).body;
  expect(dailySpecials.find(({ id }: { id: string }) => id === dailySpecial.id).product.name).toBe("Cassoulet");
  const { rules } = (await owner("GET", "/api/admin/upsell")).body;
  expect(rules.find(({ id }: { id: string }) => id === rule.id).suggestedProducts).toEqual([
    { id: product.id, name: "Cassoulet" },
  ]);
  await owner("DELETE", `/api/admin/upsell/${rule.id}`);
});

it("gives a credit note for part of an order, once, and says what is left of it", async () => {
  const { order } = (
    await owner("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [
        { productId: "the", quantity: 1 },
        { productId: "fondant", quantity: 1 },
      ],
    })
  ).body;
  const issue = (amount: number) =>
    owner("POST", "/api/admin/credit-notes", {
      orderId: order.id,
      amount,
      reason: "Trop cuit",
      itemIds: [order.items[1].id],
    });

  expect((await issue(8.5)).body.code).toBe("ORDER_NOT_PAID");
  await owner("POST", "/api/payments/counter", { orderId: order.id });
  await owner("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  expect((await issue(50)).body.code).toBe("AMOUNT_TOO_HIGH");
  const { creditNote } = (await issue(8.5)).body;
  expect((await issue(1)).body.code).toBe("ALREADY_REFUNDED");
  expect((await owner("POST", `/api/admin/orders/${order.id}/refund`, {})).body.refundAmount).toBe(3.9);

  const next = (
    await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "the", quantity: 1 }] })
  ).body.order;

  await owner("POST", "/api/payments/counter", { orderId: next.id });
  await owner("POST", "/api/payments/counter/confirm", {
    orderId: next.id,
    paymentMethod: "CREDIT_NOTE",
    paymentDetails: { creditNoteCode: creditNote.code },
  });
  const check = await owner(
    "GET",
    `/api/admin/credit-notes/${encodeURIComponent(` ${creditNote.code.toLowerCase()} `)}/validate`,
  );

  expect(check.body).toMatchObject({ valid: true, creditNote: { amount: 8.5, remainingAmount: 4.6 } });
  expect((await owner("GET", "/api/admin/credit-notes/NOPE/validate")).body).toEqual({
    valid: false,
    message: "Avoir introuvable",
  });
  expect((await owner("GET", "/api/admin/credit-notes?status=ACTIVE")).body).toMatchObject({
    total: 1,
    data: [{ code: creditNote.code, orderNumber: order.displayOrderNumber }],
  });
});

it("sells an offer on the days of the restaurant", async () => {
  const offer = { discountType: "PERCENT", discountValue: 10, productIds: ["linguine"] };
  // It is ten in the morning of the 3rd in Lyon, and still the 2nd in Honolulu.
  const { offer: made } = (
    await owner("POST", "/api/admin/offers", {
      name: "Jour",
      ...offer,
      startsAt: "2026-03-03T00:00:00.000Z",
      endsAt: "2026-03-03T00:00:00.000Z",
    })
  ).body;
  const isOn = async () => (await sold("linguine")).originalPrice !== undefined;
  expect(await isOn()).toBe(true);
  saveBusinessSettings(server.context.store, COMPTOIR.id, { timeZone: "Pacific/Honolulu" });
  expect(await isOn()).toBe(false);
  saveBusinessSettings(server.context.store, COMPTOIR.id, { timeZone: "Europe/Paris" });
  await owner("PUT", `/api/admin/offers/${made.id}`, {
    startsAt: "2026-03-01T00:00:00.000Z",
    endsAt: "2026-03-02T00:00:00.000Z",
  });
  expect(await isOn()).toBe(false);
});

it("asks the article's price for an option that is one, unless it is included", async () => {
  const { item } = (
    await owner("POST", "/api/admin/options/supplements/items", {
      name: "Frites",
      price: 1,
      productId: "frites",
      maxQuantity: 2,
    })
  ).body;

  await owner("PUT", "/api/admin/options/supplements", { maxQtyPerItem: 3 });
  const group = async () =>
    (await sold("burger-comptoir")).optionGroups.find(({ id }: { id: string }) => id === "supplements");
  const option = async () => (await group()).items.find(({ id }: { id: string }) => id === item.id);
  const { price } = await sold("frites");
  expect(price).toBeGreaterThan(1);
  expect([(await group()).maxQtyPerItem, await option()]).toMatchObject([3, { price, maxQuantity: 2 }]);
  await owner("PUT", `/api/admin/options/items/${item.id}`, { includedFree: true });
  expect((await option()).price).toBe(0);
});

it("counts an ingredient once, however many groups offer it", async () => {
  const count = async () => (await owner("GET", "/api/admin/menu/counts")).body.items;
  const before = await count();
  const { entry } = (await owner("POST", "/api/admin/option-catalog", { name: "Comté", price: 2 })).body;
  for (const group of ["supplements", "sauces"])
    await owner("POST", `/api/admin/options/${group}/items`, { name: "Comté", price: 2, catalogId: entry.id });
  expect(await count()).toBe(before + 1);
});

it("takes for an option's own article only what stands in the category of the options", async () => {
  const isOwn = async (name: string) => {
    const { category } = (await owner("POST", "/api/admin/categories", { name })).body;
    const { product } = (
      await owner("POST", "/api/admin/products", { name: `De ${name}`, price: 12, categoryId: category.id })
    ).body;
    const { item } = (
      await owner("POST", "/api/admin/options/supplements/items", { name: product.name, productId: product.id })
    ).body;
    const { items } = (await owner("GET", "/api/admin/option-catalog/items-flat")).body;
    return items.find(({ sampleId }: { sampleId: string }) => sampleId === item.id).productInOptionsCategory;
  };

  expect([await isOwn("OPTIONS "), await isOwn("Options végétariennes"), await isOwn("Optionnel")]).toEqual([
    true,
    false,
    false,
  ]);
});

it("writes down who changed a price, through whatever editor", async () => {
  const { entry } = (await owner("POST", "/api/admin/option-catalog", { name: "Cheddar affiné", price: 1 })).body;
  const { group } = (await owner("POST", "/api/admin/options", { name: "Fromages" })).body;
  const { item } = (
    await owner("POST", `/api/admin/options/${group.id}/items`, {
      name: "Cheddar affiné",
      price: 1,
      catalogId: entry.id,
    })
  ).body;

  await owner("PUT", "/api/admin/products/expresso", { price: 2.5 });
  await owner("PUT", `/api/admin/options/items/${item.id}`, { price: 1.2 });
  await owner("PUT", `/api/admin/option-catalog/${entry.id}`, {
    groupAssignments: [{ groupId: group.id, price: 1.5 }],
  });
  await owner("PUT", `/api/admin/option-catalog/${entry.id}`, { lowStockThreshold: 3 });
  const notes = kinds(server.context.store)
    .traces.list(COMPTOIR.id)
    .filter(({ action }) => action === "PRICE_CHANGED");

  expect(notes.map(({ by, label, detail }) => [by, label, detail?.reason]).sort()).toEqual([
    ["Claire", "Cheddar affiné, Fromages", "1.20 → 1.50"],
    ["Claire", "Cheddar affiné", "1.00 → 1.20"],
    ["Claire", "Expresso", "2.20 → 2.50"],
  ]);
});
