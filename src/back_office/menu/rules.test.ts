import { describe, expect, it } from "vitest";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import {
  type AdminCategory,
  type AdminProduct,
  normalizeAdminCategory,
  normalizeAdminProduct,
} from "@/back_office/shared/catalogue/records";
import { mergeShownOrder, movedTo } from "@/back_office/shared/SortableList";
import { stockChanges, stockForm } from "@/back_office/shared/stock/stockForm";
import { withTranslation } from "@/back_office/shared/TranslationFields";
import { onlyEdited } from "../../../server/kernel/edits";
import {
  filterProducts,
  nextSortState,
  reorderGroupsByCategory,
  type Sort,
  sortProducts,
  subcategoryChips,
  topCategoryChips,
} from "./articles/articleList";
import { PRODUCT_FORM_DEFAULTS, productEdit, productForm, validateProductForm } from "./editor/productForm";
import { formatMenuDays, isMenuActiveAt, slotBars, soldCatalogue, soldCategoryIds } from "./menus/availability";
import {
  countMenuProducts,
  deriveMenuCategoryIds,
  menuSelection,
  menuSelectionRows,
  toggleProduct,
  toggleRow,
} from "./menus/menuSelectionForm";
import type { CatalogueIndex } from "./tools/catalogueIndex";
import { parseMenuCsv } from "./tools/csv/parseMenuCsv";
import { rowVatRates } from "./tools/csv/rowVatRates";
import { flattenCatalogCategories, parseCatalogFile, parseVatRatesByCategory } from "./tools/json/catalogFile";
import { translationWork } from "./tools/translation/translateCatalogue";
import { categoryBody, categoryForm, newCategoryForm } from "./tree/categoryForm";
import { categoryTree, productsUnder, sharedOptionGroups } from "./tree/categoryTree";
import { readDrop } from "./tree/treeDrag";

const category = (id: string, parentId: string | null = null, rest: Partial<AdminCategory> = {}): AdminCategory =>
  normalizeAdminCategory({
    id,
    name: id,
    order: 0,
    active: true,
    description: null,
    image: null,
    parentId,
    availableDays: [],
    ...rest,
  });
const product = (id: string, categoryId: string, rest: Partial<AdminProduct> = {}): AdminProduct =>
  normalizeAdminProduct({ id, name: id, price: 10, active: true, categoryId, ...rest });
const menu = (rest: Partial<Menu>): Menu =>
  ({
    id: "m",
    name: "Midi",
    active: true,
    scheduleEnabled: false,
    categoryLinks: [],
    productOverrides: [],
    ...rest,
  }) as unknown as Menu;
const links = (...ids: string[]) => ids.map((categoryId, order) => ({ categoryId, order })) as Menu["categoryLinks"];
const entries = (...list: Array<[string, number | null, boolean?]>) =>
  list.map(([productId, priceOverride, isVisible = true]) => ({
    productId,
    priceOverride,
    isVisible,
  })) as Menu["productOverrides"];
const ids = (list: ReadonlyArray<{ id: string }>) => list.map(({ id }) => id).join(" ");

const categories = [category("plats"), category("grill", "plats"), category("soupes", "plats"), category("desserts")];
const products = [
  product("steak", "grill", { price: 22 }),
  product("veloute", "soupes", { price: 6, active: false }),
  product("salade", "plats", { price: 9 }),
  product("glace", "desserts", { price: 6, isPromo: true, promoPrice: 5, categoryLinks: [{ categoryId: "plats" }] }),
];

describe("a list that people put in order", () => {
  it.each([
    ["c", "a", "c a b d e"],
    ["a", "c", "b c a d e"],
    ["a", "a", undefined],
    ["a", "x", undefined],
  ])("moves %s to the place of %s", (id, target, order) => {
    const moved = movedTo(
      ["a", "b", "c", "d", "e"].map((each) => ({ id: each })),
      id,
      target,
    );

    expect(moved && ids(moved)).toBe(order);
  });

  it("lets what is shown exchange its own places only", () => {
    const all = ["a", "b", "c", "d"].map((id) => ({ id }));
    expect(ids(mergeShownOrder(all, [{ id: "d" }, { id: "b" }]))).toBe("a d c b");
  });
});

describe("the list of articles", () => {
  const filter = (rest: object) =>
    ids(
      filterProducts({
        products,
        categories,
        menus: [
          menu({ categoryLinks: links("desserts"), productOverrides: entries(["steak", 18], ["salade", 7, false]) }),
        ],
        filterMenuId: undefined,
        filterCatId: undefined,
        filterStatus: "all",
        search: "",
        ...rest,
      }),
    );

  it("filters by category, menu, status and words", () => {
    expect(filter({ filterCatId: "plats" })).toBe("steak veloute salade glace");
    expect(filter({ filterCatId: "grill" })).toBe("steak");
    expect(filter({ filterMenuId: "m" })).toBe("steak glace");
    expect(filter({ filterMenuId: "gone", filterStatus: "unavailable" })).toBe("veloute");
    expect(filter({ search: "gril" })).toBe("steak");
    const stopped = { quantity: null, isAvailable: false, temporaryUnavailableUntil: null };
    const stocked = [
      product("vide", "x", { stock: { ...stopped, quantity: 0, isAvailable: true } }),
      product("arret", "x", { stock: stopped }),
      product("revenu", "x", { stock: { ...stopped, temporaryUnavailableUntil: "2001-01-01T00:00:00Z" } }),
    ];

    expect([
      filter({ products: stocked, filterStatus: "unavailable" }),
      filter({ products: stocked, filterStatus: "available" }),
    ]).toEqual(["vide arret", "revenu"]);
  });
  it("sorts up, down, and back, with what is equal in its old order", () => {
    let sort: Sort = nextSortState(undefined, "price");
    expect(ids(sortProducts(products, categories, sort))).toBe("glace veloute salade steak");
    sort = nextSortState(sort, "price");
    expect(ids(sortProducts(products, categories, sort))).toBe("steak salade veloute glace");
    expect(nextSortState(sort, "price")).toBeUndefined();
    expect(nextSortState(sort, "name")).toEqual({ key: "name", direction: "asc" });
  });
  it("counts by main category, and orders each category by itself", () => {
    expect(topCategoryChips(categories, products).map(({ id, count }) => [id, count])).toEqual([
      ["plats", 3],
      ["desserts", 1],
    ]);
    expect(subcategoryChips(categories, products, "grill")).toMatchObject({
      parentId: "plats",
      items: [{ id: "grill" }, { id: "soupes" }],
    });
    expect(subcategoryChips(categories, products, "desserts")).toBeUndefined();
    expect(reorderGroupsByCategory(products, categories, "plats")).toEqual([
      { categoryId: "grill", productIds: ["steak"] },
      { categoryId: "soupes", productIds: ["veloute"] },
      { categoryId: "plats", productIds: ["salade"] },
    ]);
  });
});

describe("the tree of categories", () => {
  const tree = (rest: object = {}) =>
    categoryTree({
      variant: "overview",
      categories,
      products,
      menus: [menu({ categoryLinks: links("plats"), productOverrides: entries(["steak", 18], ["salade", 7, false]) })],
      filterMenuId: null,
      search: "",
      ...rest,
    });

  it("shows a product wherever it is listed, and at the price of the chosen menu", () => {
    const [plats] = tree().cards;
    expect([ids(plats?.products ?? []), ids(productsUnder(plats!))]).toEqual([
      "salade glace",
      "salade glace steak veloute",
    ]);
    const chosen = tree({ filterMenuId: "m" });
    expect(chosen.displayedProducts.map(({ id, price }) => [id, price])).toEqual([
      ["steak", 18],
      ["veloute", 6],
      ["salade", 9],
      ["glace", 6],
    ]);
    // Only the ice cream touches the desserts, which the menu does not have.
    expect(ids(chosen.cards.map((card) => card.category))).toBe("plats desserts");
    expect(ids(tree({ variant: "children-only" }).cards.map((card) => card.category))).toBe("grill soupes");
    expect(tree({ search: "rien du tout" }).cards.map((card) => productsUnder(card).length)).toEqual([0, 0]);
  });
  it("keeps a subcategory in sight whose parent is gone", () => {
    expect(ids(tree({ categories: categories.slice(1) }).cards.map((card) => card.category))).toBe(
      "grill soupes desserts",
    );
  });
  it("names the options that all the products have", () => {
    const group = (id: string) => ({ id, name: id });
    expect(
      ids(
        sharedOptionGroups([
          product("a", "x", { optionGroups: [group("1"), group("2")] }),
          product("b", "x", { optionGroups: [group("2"), group("3")] }),
        ]),
      ),
    ).toBe("2");
    expect(sharedOptionGroups([])).toEqual([]);
  });

  const drop = (dragged: Parameters<typeof readDrop>[0], over: Parameters<typeof readDrop>[1], rest: object = {}) =>
    readDrop(dragged, over, { cards: tree(rest).cards, products, categories });

  it("reads what a drop means", () => {
    const steak = { kind: "product", id: "steak", listedIn: "grill" } as const;
    expect(drop(steak, { kind: "zone", id: "desserts" })).toEqual({
      kind: "move",
      productId: "steak",
      categoryId: "desserts",
    });
    // The row under the finger is listed in "plats", but belongs to the desserts.
    expect(drop(steak, { kind: "product", id: "glace", listedIn: "plats" })).toMatchObject({ categoryId: "desserts" });
    expect(drop(steak, { kind: "subcategory", id: "grill", cardId: "plats" })).toBeUndefined();
    expect(
      drop(
        { kind: "subcategory", id: "soupes", cardId: "plats" },
        { kind: "subcategory", id: "grill", cardId: "plats" },
      ),
    ).toMatchObject({ kind: "sort-categories", categories: [{ id: "soupes" }, { id: "grill" }] });
    expect(drop({ kind: "card", id: "desserts" }, { kind: "card", id: "plats" })).toMatchObject({
      categories: [{ id: "desserts" }, { id: "plats" }],
    });
  });
  it("keeps hidden products in their places when the shown ones are sorted", () => {
    const many = ["a1", "b", "a2", "c", "a3"].map((id) => product(id, "grill", { name: id }));
    const cards = categoryTree({
      variant: "overview",
      categories,
      products: many,
      menus: [],
      filterMenuId: null,
      search: "",
    }).cards;
    const shownOnly = cards.map((card) => ({
      ...card,
      children: card.children.map((child) => ({
        ...child,
        products: child.products.filter(({ id }) => id.startsWith("a")),
      })),
    }));
    const sorted = readDrop(
      { kind: "product", id: "a3", listedIn: "grill" },
      { kind: "product", id: "a1", listedIn: "grill" },
      { cards: shownOnly, products: many, categories },
    );

    expect(sorted?.kind === "sort-products" && ids(sorted.products)).toBe("a3 b a1 c a2");

    // "guest" is listed there as well, in front of the others.
    const listed = [
      product("guest", "desserts", { categoryLinks: [{ categoryId: "grill" }] }),
      product("x", "grill"),
      product("y", "grill"),
    ];
    const withGuest = categoryTree({
      variant: "overview",
      categories,
      products: listed,
      menus: [],
      filterMenuId: null,
      search: "",
    }).cards;
    const exchanged = readDrop(
      { kind: "product", id: "y", listedIn: "grill" },
      { kind: "product", id: "x", listedIn: "grill" },
      { cards: withGuest, products: listed, categories },
    );

    expect(exchanged?.kind === "sort-products" && ids(exchanged.products)).toBe("y x");
  });
});

describe("the form of a product", () => {
  it.each([
    [{}, ["name", "categoryId", "price"]],
    [{ name: " ", categoryId: "x", price: "abc" }, ["name", "price"]],
    [{ name: "Pain", categoryId: "x", price: "-1" }, ["price"]],
    [{ name: "Pain", categoryId: "x", price: "0" }, []],
    [{ name: "Pain", categoryId: "x", price: "8,90", takeawayPrice: "8" }, []],
    // Rounded, it would sell at a price that nobody wanted.
    [{ name: "Pain", categoryId: "x", price: "8.909", takeawayPrice: "7,555" }, ["price", "takeawayPrice"]],
  ])("misses of %j: %j", (fields, missing) => {
    expect(validateProductForm({ ...PRODUCT_FORM_DEFAULTS, ...fields })).toEqual(missing);
  });

  it("tells what was edited from the rest of what it sends", () => {
    const productChanges = (...forms: Parameters<typeof productEdit>) => {
      const { ours, ...fields } = productEdit(...forms);
      return { ...(onlyEdited({ ...fields, ...ours }) as object), startedFrom: undefined };
    };

    const loaded = productForm(
      product("steak", "grill", {
        optionGroups: [
          { id: "1", name: "" },
          { id: "2", name: "" },
        ],
        categoryLinks: [{ categoryId: "plats" }],
        happyHourLabel: "Happy",
      }),
    );

    expect(productChanges(loaded, loaded)).toEqual({});
    expect(
      productChanges({ ...loaded, price: "12,50", optionGroupIds: ["2", "1"], description: "  " }, loaded),
    ).toEqual({ price: 12.5, optionGroupIds: ["2", "1"] });
    // What becomes the main category is no further one.
    expect(productChanges({ ...loaded, categoryId: "plats" }, loaded)).toEqual({
      categoryId: "plats",
      additionalCategoryIds: [],
    });
  });

  it("drops a language of which nothing is left", () => {
    const translations = { en: { name: "Bread" }, es: { name: "Pan", description: "x" } };
    expect(withTranslation(translations, "en", "name", " ")).toEqual({ es: translations.es });
    expect(withTranslation(translations, "es", "name", "")).toEqual({ en: translations.en, es: { description: "x" } });
  });
});

describe("the form of a product's stock", () => {
  const on = stockForm({ quantity: 3, isAvailable: true, lowStockThreshold: 2 });
  const off = stockForm({
    quantity: 0,
    isAvailable: false,
    temporaryUnavailableUntil: "2026-03-02T08:00:00.000Z",
    temporaryUnavailableReason: "2h",
  });

  it.each([
    ["only the threshold", on, { threshold: "5" }, { lowStockThreshold: 5 }],
    ["nothing left, on sale", on, { quantity: "0" }, { quantity: null }],
    ["sold out, and saved as it is on sale", stockForm({ quantity: 0, isAvailable: true }), {}, { quantity: null }],
    [
      "only the threshold of what is sold out",
      stockForm({ quantity: 0, isAvailable: true }),
      { threshold: "5" },
      { lowStockThreshold: 5 },
    ],
    [
      "back on sale with nothing counted",
      off,
      { isAvailable: true },
      { isAvailable: true, quantity: null, temporaryUnavailableUntil: null, temporaryUnavailableReason: null },
    ],
    [
      "off sale for a while",
      on,
      { isAvailable: false, until: "2026-03-02T09:00", reason: "1h" },
      {
        isAvailable: false,
        temporaryUnavailableUntil: new Date("2026-03-02T09:00").toISOString(),
        temporaryUnavailableReason: "1h",
      },
    ],
    ["goods that came in, still off sale", off, { quantity: "12" }, { quantity: 12, isAvailable: false }],
    [
      "a later return, the reason kept",
      off,
      { until: "2026-03-03T09:00" },
      { temporaryUnavailableUntil: new Date("2026-03-03T09:00").toISOString() },
    ],
  ])("sends %s", (_what, loaded, edit, sent) => {
    expect(stockChanges({ ...loaded, ...edit }, loaded)).toEqual(sent);
  });
});

describe("the form of a category", () => {
  it("clears the hours that are switched off, and keeps the one that is set", () => {
    const form = categoryForm(category("a", null, { availableTo: "11:00" }));
    expect(form.hasSchedule).toBe(true);
    expect(categoryBody(form)).toMatchObject({ availableFrom: null, availableTo: "11:00", availableDays: [] });
    expect(categoryBody({ ...form, hasSchedule: false })).toMatchObject({ availableTo: null });
    expect(
      categoryBody({
        ...newCategoryForm(""),
        name: " Thés ",
        translations: { en: { name: " Teas " }, es: { name: " " } },
      }),
    ).toMatchObject({ name: "Thés", parentId: null, translations: { en: { name: "Teas" } } });
  });
});

describe("the menus", () => {
  const catalogue = { categories, products };
  it("links a category when all of it is chosen", () => {
    const opened = menuSelection(menu({ categoryLinks: links("plats") }), entries(["steak", 18]), catalogue);
    expect(opened).toEqual({ categoryIds: ["plats"], productIds: ["steak", "veloute", "salade", "glace"] });
    const without = toggleProduct(opened, "steak", catalogue);
    // The ice cream, all of the desserts, is also listed with the dishes: it does not bring the desserts along.
    expect(without).toEqual({ categoryIds: [], productIds: ["veloute", "salade", "glace"] });
    expect(toggleProduct(without, "steak", catalogue).categoryIds).toEqual(["plats", "desserts"]);
  });
  it("holds nothing by a link to a subcategory, which the register does not show", () => {
    expect(menuSelection(menu({ categoryLinks: links("grill") }), entries(["veloute", 4]), catalogue)).toEqual({
      categoryIds: [],
      productIds: ["veloute"],
    });
  });
  it("counts no article that was deleted since", () => {
    const chosen = menu({ categoryLinks: links("grill"), productOverrides: entries(["veloute", 4], ["gone", 5]) });
    expect(countMenuProducts(chosen, catalogue)).toBe(1);
  });
  it("chooses what a search shows, and no more", () => {
    const [row] = menuSelectionRows(catalogue, " STEAK ");
    const chosen = toggleRow({ categoryIds: [], productIds: [] }, row!, catalogue);
    expect(chosen).toEqual({ categoryIds: [], productIds: ["steak"] });
    expect(toggleRow(chosen, row!, catalogue).productIds).toEqual([]);
    const empty = { categories: [category("vide")], products: [] };
    expect(
      deriveMenuCategoryIds(
        toggleRow({ categoryIds: [], productIds: [] }, menuSelectionRows(empty, "")[0]!, empty),
        empty,
      ),
    ).toEqual(["vide"]);
  });
  it.each([
    // 2 March 2026 is a Monday.
    ["12:00", "14:00", [1], "2026-03-02T12:00", true],
    ["12:00", "14:00", [1], "2026-03-02T14:00", false],
    ["22:00", "02:00", [5], "2026-03-06T23:30", true],
    ["22:00", "02:00", [5], "2026-03-07T01:00", false],
    ["22:00", "02:00", [], "2026-03-07T01:00", true],
    ["08:00", "08:00", [1], "2026-03-02T03:00", true],
    [null, null, [1], "2026-03-03T03:00", false],
  ])("is in force from %s to %s on %j at %s: %s", (scheduleFrom, scheduleTo, scheduleDays, moment, expected) => {
    expect(
      isMenuActiveAt(menu({ scheduleEnabled: true, scheduleFrom, scheduleTo, scheduleDays }), new Date(moment)),
    ).toBe(expected);
  });
  it("keeps the other categories off the register, as the register does", () => {
    const sold = (rest: Partial<Menu>) =>
      [...soldCategoryIds(soldCatalogue(categories, products), [menu(rest)])].filter((id) => !id.startsWith("_"));

    expect(sold({ categoryLinks: links("desserts") })).toEqual(["desserts"]);
    expect(sold({ productOverrides: entries(["steak", null]) })).toEqual(["plats", "grill"]);
    // It would bring nothing to sell.
    expect(sold({ categoryLinks: links("soupes") })).toEqual(["plats", "grill", "soupes", "desserts"]);
  });
  it("writes days and hours as people read them", () => {
    expect([formatMenuDays([5, 1, 3]), formatMenuDays([0, 6]), formatMenuDays([])]).toEqual([
      "L, M, V",
      "S, D",
      "Tous les jours",
    ]);
    expect([slotBars("12:00", "18:00"), slotBars("18:00", "06:00"), slotBars("00:00", "00:00")]).toEqual([
      [{ start: 0.5, end: 0.75 }],
      [
        { start: 0.75, end: 1 },
        { start: 0, end: 0.25 },
      ],
      [{ start: 0, end: 1 }],
    ]);
  });
});

describe("a menu out of a spreadsheet", () => {
  it.each([
    [
      "Catégorie;Nom;Prix TTC;TVA\nBurgers;Classic;9,90;10\n;Eau;1€50;\n;;3;\nX;Cher;beaucoup;\nX;Taxé;3;120",
      [
        ["Burgers", "Classic", 9.9, 10],
        ["Sans categorie", "Eau", 1.5, undefined],
      ],
      2,
    ],
    [
      'name,price,description\n"Steak, frites","12,50","Un ""vrai"" steak\net des frites"\r\nThé,2,',
      [
        ["Sans categorie", "Steak, frites", 12.5, undefined],
        ["Sans categorie", "Thé", 2, undefined],
      ],
      0,
    ],
    ["\uFEFFProduit\tTarif\nPain\t1.2", [["Sans categorie", "Pain", 1.2, undefined]], 0],
    // A sign of inches, or half a quotation, spoils its own line at most.
    [
      'nom;prix\n"Le" grand;9\n"Le petit;8\nPizza 12";7\n"Cola; frais";3',
      [
        ["Sans categorie", "Le grand", 9, undefined],
        ["Sans categorie", "Le petit", 8, undefined],
        ["Sans categorie", 'Pizza 12"', 7, undefined],
        ["Sans categorie", "Cola; frais", 3, undefined],
      ],
      0,
    ],
    // What the restaurant pays, or the price before VAT, is not what guests pay.
    ["Nom;Prix d'achat;Prix\nPain;0,40;1,20", [["Sans categorie", "Pain", 1.2, undefined]], 0],
    ["Nom;Prix HT;Prix TTC\nPain;1;1,10", [["Sans categorie", "Pain", 1.1, undefined]], 0],
    ["nom;prix_ht;prix_ttc\nPain;1;1,10", [["Sans categorie", "Pain", 1.1, undefined]], 0],
    ["Nom;Prix H.T.;Prix hors taxes;Prix\nPain;1;1;1,10", [["Sans categorie", "Pain", 1.1, undefined]], 0],
    ["Nom;Prix HT\nPain;1", [["Sans categorie", "Pain", 1, undefined]], 0],
    ["Designation;Prix\nPain;1", [], 0],
    ["nom;prix", [], 0],
  ])("reads %j", (text, rows, skipped) => {
    const read = parseMenuCsv(text);
    expect(read.rows.map(({ category: name, name: dish, price, vatRate }) => [name, dish, price, vatRate])).toEqual(
      rows,
    );
    expect(read.skipped).toBe(skipped);
  });
});

it.each([
  ["the one that is missing as the others", ["Bar;20", "Bar;20", "Bar;"], [20, 20, 20]],
  ["most as usual, where the file names the exceptions", ["Bar;20", "bar;", "Bar;"], [20, undefined, undefined]],
  ["as usual where the others differ", ["Bar;20", "Bar;5.5", "Bar;10", "Bar;"], [20, 5.5, 10, undefined]],
  ["as the menu does, where the file names none", ["Vins;", "Bar;"], [20, undefined]],
  ["as the menu does, where the file names a few", ["Vins;20", "Vins;", "Vins;", "Vins;"], [20, 20, 20, 20]],
  ["what has no category as usual", [";20", ";20", ";"], [20, 20, undefined]],
])("taxes the lines of a spreadsheet without VAT: %s", (_, lines, rates) => {
  const { rows } = parseMenuCsv(["categorie;tva;nom;prix", ...lines.map((line) => `${line};Suze;4`)].join("\n"));
  const onMenu = { sharedVatRate: (name: string) => (name === "vins" ? 20 : undefined) } as CatalogueIndex;
  expect(rowVatRates(rows, onMenu)).toEqual(rates);
});

describe("a menu out of another till", () => {
  it.each([
    ["", "Le fichier est vide."],
    ["{", "Ce n'est pas du JSON valide."],
    ["3", "Le contenu ne ressemble pas a un catalogue."],
    ["[]", "Il manque le numero de version du format (champ « version »)."],
    ['{"version":"1","categories":[]}', "Il manque le numero de version du format (champ « version »)."],
    ['{"version":2,"data":{"version":1,"categories":[]}}', "Il manque la liste des categories (champ « categories »)."],
  ])("refuses %j", (text, error) => {
    expect(parseCatalogFile(text)).toEqual({ ok: false, error });
  });
  it("finds the wrapped one, and what has no VAT", () => {
    const inner = {
      version: 1,
      categories: [{ name: "A", items: [{}, { vatRate: 0 }], children: [{ name: "B", items: [{ vatRate: null }] }] }],
    };

    expect(parseCatalogFile(JSON.stringify({ data: { ...inner, extra: 1, source: 3 } }))).toEqual({
      ok: true,
      catalog: inner,
    });
    expect(flattenCatalogCategories(inner.categories)).toEqual([
      { name: "A", path: "A", itemCount: 2, missingVatCount: 1 },
      { name: "B", path: "A > B", itemCount: 1, missingVatCount: 1 },
    ]);
    expect([parseVatRatesByCategory({ A: " 5,5", B: "120", C: "" }), parseVatRatesByCategory({ A: "x" })]).toEqual([
      { A: 5.5 },
      undefined,
    ]);
  });
});

it("translates what is missing in any of the languages", () => {
  const done = product("a", "x", { translations: { en: { name: "A" } } });
  const work = (languages: string[], onlyMissing = true) =>
    ids(
      translationWork({ languages, products: [done, product("b", "x")], categories: [category("c")], onlyMissing }).map(
        ({ item }) => item,
      ),
    );

  expect([work(["en"]), work(["en", "es"]), work(["en"], false)]).toEqual(["b c", "a b c", "a b c"]);
});
