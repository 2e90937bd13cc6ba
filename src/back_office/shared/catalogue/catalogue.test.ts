/*
 * Drives the catalogue's client functions against a back end that the tests stop, restart and look
 * into, then checks the price, search and merging helpers on their own. What a function returns is
 * compared with the admin cache and with the server's own records, which can differ while changes
 * wait in the queue. The tests share one signed-in member, one back end and one cache, so records
 * of earlier tests are still there in later ones, and a test that stops the server has to start it
 * again.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { authStore } from "@/core/session/authStore";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { kinds } from "../../../../server/model";
import { backOnSale, OFF_SALE, updateStockQuantity } from "../stock/products";
import { readAdminCache } from "./adminCache";
import { createCategory, deleteCategory, fetchCategories, reorderCategories } from "./categories";
import { mergeFlatOptionItems } from "./flatOptionItems";
import { createMenu, fetchMenuOverrides, fetchMenus, type Menu, updateMenu, upsertMenuOverride } from "./menus";
import { createOptionGroup, createOptionItem, updateOptionItem } from "./optionGroups";
import { parseOptionalPrice, parsePrice } from "./prices";
import { createProduct, deleteProduct, fetchAdminProducts, updateProduct } from "./products";
import type { AdminProduct } from "./records";
import { matchesSearch } from "./search";

const backEnd = await openPageOnBackEnd();
backEnd.addMember("bistro", "ana@bistro.test");
/** A restarted back end opens its file anew. */
const records = () => kinds(backEnd.context.store);
/**
 * Looks past the client into the server's records. It goes by name, because a create that was
 * queued gave back a temporary id.
 */
const stored = (name: string) =>
  records()
    .products.list("bistro")
    .find((product) => product.name === name);

beforeAll(() => signIn());
afterAll(() => backEnd.dispose());

describe("without the server", () => {
  it("edits what was last seen, and sends it in order when the server is back", async () => {
    const drinks = await createCategory({ name: "Boissons" });
    const cola = await createProduct({ name: "Cola", price: 3, categoryId: drinks.id });
    const lunch = await createMenu({ name: "Midi", productIds: [cola.id] });
    await upsertMenuOverride(lunch.id, { productId: cola.id, priceOverride: 2, isVisible: true });
    await fetchMenus();
    await backEnd.stop();

    await updateMenu(lunch.id, { name: "Déjeuner" });
    // The same price is the text "2.00" here and the number 2 in the server's record further down;
    // MenuProductOverride allows both forms.
    expect(await fetchMenus()).toMatchObject([
      { name: "Déjeuner", productOverrides: [{ productId: cola.id, priceOverride: "2.00" }] },
    ]);
    // This menu has an id from the server, so its entries are asked for there and not taken from
    // the cache, as they would be for a temporary id.
    await expect(fetchMenuOverrides(lunch.id)).rejects.toThrow();

    // These three changes lean on each other: the product names the temporary id of the category,
    // and the price change that of the product. They only arrive if the queue keeps their order
    // and puts the real ids in.
    const wines = await createCategory({ name: "Vins", parentId: drinks.id });
    const red = await createProduct({ name: "Rouge", price: 5, categoryId: wines.id });
    await updateProduct(red.id, { price: 6 });
    expect((await fetchAdminProducts()).map(({ name, price }) => [name, price])).toEqual([
      ["Cola", 3],
      ["Rouge", 6],
    ]);
    // A subcategory is in the list twice: among the children of its parent and as an entry of its
    // own.
    expect((await fetchCategories()).map(({ name, children }) => [name, children?.map((child) => child.name)])).toEqual(
      [
        ["Boissons", ["Vins"]],
        ["Vins", []],
      ],
    );

    await backEnd.restart();
    await replayAdminMutations();
    // Price 6 rather than 5 shows that the update was sent too, after the create it depends on.
    await vi.waitFor(() => expect(stored("Rouge")).toMatchObject({ price: 6 }));
    expect(records().menus.list("bistro")).toMatchObject([
      { name: "Déjeuner", overrides: [{ productId: cola.id, priceOverride: 2 }] },
    ]);
    // Takes the category's id from the server's record, since `wines.id` dates from the time
    // without a server.
    await deleteCategory(stored("Rouge")?.categoryId ?? "");
    expect((await fetchAdminProducts()).map(({ name }) => name)).toEqual(["Cola"]);
  });

  it("says that a menu could not be read rather than showing an empty one", async () => {
    // Signing out and in again leaves no list that was seen before. With one, both reads below
    // would answer from it instead of failing.
    authStore.getState().logout();
    await signIn();
    await backEnd.stop();
    await expect(fetchAdminProducts()).rejects.toThrow();
    await expect(fetchMenus()).rejects.toThrow();
    await backEnd.restart();
  });
});

it("changes only what it names of an option, and of a product's stock", async () => {
  const group = await createOptionGroup({ name: "Sauces", type: "SINGLE" });
  const mayo = await createOptionItem(group.id, { name: "Mayo", price: 0.5 });
  expect(await updateOptionItem(mayo.id, { isDefault: true })).toMatchObject({
    name: "Mayo",
    price: 0.5,
    isDefault: true,
  });

  const category = await createCategory({ name: "Snacks" });
  const chips = await createProduct({ name: "Chips", price: 2, categoryId: category.id });
  await updateStockQuantity(chips.id, { quantity: 10, lowStockThreshold: 3 });
  // Two were sold since the screen was read.
  const { products } = records();
  const record = products.get("bistro", chips.id);
  // Written straight into the server's records, so the client still believes in 10 while 8 are
  // left. None of the updates that follow may bring the 10 back.
  products.put("bistro", {
    ...record,
    stock: { quantity: 8, isAvailable: true, temporaryUnavailableUntil: null, lowStockThreshold: 3 },
  });
  await updateStockQuantity(chips.id, OFF_SALE);
  await updateStockQuantity(chips.id, { lowStockThreshold: 5 });
  // The outdated 10 is passed in on purpose: the answer must keep the 8, and also the threshold of
  // 5 from the call before.
  expect((await updateStockQuantity(chips.id, backOnSale({ quantity: 10 }))).data).toMatchObject({
    quantity: 8,
    isAvailable: true,
    lowStockThreshold: 5,
  });
  // With a count of 0, going back on sale also sets the quantity to null, so that the product is
  // not available with nothing left.
  expect(backOnSale({ quantity: 0 })).toEqual({ isAvailable: true, quantity: null });
  expect(
    readAdminCache<AdminProduct[]>("caisse_admin_products_cache", []).find(({ id }) => id === chips.id)?.stock
      ?.quantity,
  ).toBe(8);
  await deleteProduct(chips.id);
});

it("keeps the order of categories that are sorted, and everything below them", async () => {
  const [a, b] = [await createCategory({ name: "A" }), await createCategory({ name: "B" })];
  await reorderCategories([b.id, a.id]);
  // Earlier tests leave categories of their own in the cache, hence the filter.
  const names = () =>
    readAdminCache<Menu[]>("caisse_admin_categories_cache", [])
      .map(({ name }) => name)
      .filter((name) => name === "A" || name === "B");

  expect(names()).toEqual(["B", "A"]);
  // The check above sees the order that `reorderCategories` put in the cache; the one below sees
  // it after a fresh read.
  await fetchCategories();
  expect(names()).toEqual(["B", "A"]);
});

// NaN marks text that is refused. Where both marks occur, the last one is the decimal mark:
// "1.234,5" and "1,234.5" both give 1234.5. "2.63,10" is refused, as 63 is no group of three
// digits.
it.each([
  ["1 234,50 €", 1234.5],
  ["1.234,5", 1234.5],
  ["1,234.5", 1234.5],
  ["12€50", 12.5],
  ["12 € 5", 12.5],
  ["€12", 12],
  ["1.234.567", 1234.567],
  ["1'234.50", 1234.5],
  ["12,50 € TTC", 12.5],
  ["EUR 12", 12],
  ["8;90", Number.NaN],
  ["8/90", Number.NaN],
  ["2 x 5", Number.NaN],
  ["2.63,10", Number.NaN],
  ["2 63,10", Number.NaN],
  ["12,5.0", Number.NaN],
  ["12 .50", 12.5],
  ["12.", 12],
  ["-3", -3],
  ["0", 0],
  [",5", Number.NaN],
  ["", Number.NaN],
  ["gratuit", Number.NaN],
])("reads the price %j", (text, price) => {
  // `toBe` compares with `Object.is`, so an expected NaN matches NaN.
  expect(parsePrice(text)).toBe(price);
  // Only refused text becomes null; "0" stays the number 0.
  expect(parseOptionalPrice(text)).toBe(Number.isNaN(price) ? null : price);
});

// Accents do not count, one letter may be missing in "burgr", and the words of a query may be
// found in different fields. Each word has to be found, though: "tomates cerise" does not match
// "Tomate".
it.each([
  ["cafe", ["Café crème"], true],
  ["burgr", ["burger"], true],
  ["creme cafe", ["Café", null, "crème"], true],
  ["tom", ["Tomate"], true],
  ["tim", ["Tomate"], false],
  ["tomates cerise", ["Tomate"], false],
  ["", [null], true],
  ["thé", [null, ""], false],
])("finds %j in %j: %s", (query, fields, found) => {
  expect(matchesSearch(fields, query)).toBe(found);
});

it("lists an ingredient once, however often it was typed", () => {
  const row = { price: 1, catalogId: null, productId: null, image: null, usedInGroups: [] };
  const merged = mergeFlatOptionItems([
    {
      ...row,
      sampleId: "a",
      name: "Crème",
      image: "http://old/uploads/c.png",
      optionItemIds: ["a"],
      usedInGroups: [{ id: "g", name: "G", price: 1 }],
    },
    {
      ...row,
      sampleId: "b",
      name: "creme",
      image: "/uploads/c.png",
      optionItemIds: ["b"],
      usedInGroups: [{ id: "h", name: "H", price: 1 }],
    },
    { ...row, sampleId: "c", name: "Chantilly", catalogId: "x", optionItemIds: ["b", "c"] },
    { ...row, sampleId: "d", name: "Crème", price: 2, optionItemIds: ["d"] },
  ]);

  // Rows a and b meet through their name and price, despite accent and capital. Row c has another
  // name but shares item "b", so it joins them and brings catalogue id "x". Row d costs 2 and
  // stays apart.
  expect(
    merged.map(({ name, optionItemIds, usedInGroups, catalogId }) => [
      name,
      optionItemIds,
      usedInGroups.length,
      catalogId,
    ]),
  ).toEqual([
    ["Crème", ["a", "b", "c"], 2, "x"],
    ["Crème", ["d"], 0, null],
  ]);
});
