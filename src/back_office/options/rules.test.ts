import { expect, it } from "vitest";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { mergedSelection } from "@/core/lib/edits";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import {
  FORMULA_DEFAULTS,
  type FormulaDraft,
  normalizeFormulaPayload,
  parseDecimalInput,
  summarizeFormula,
  validateFormula,
} from "./formulas/formulaForm";
import { productsOfGroup, visiblePickerCategories } from "./formulas/groupArticles";
import { attachmentLabel, offeringProductIds } from "./groups/attachments";
import { groupRules, rulesForm } from "./groups/groupRules";
import { catalogItemForm, isCatalogItemValid, planGroups } from "./items/catalogItemForm";
import { catalogItemStatus, nextSortState, resolveCatalogEntryId, sortCatalogItems } from "./items/catalogRows";
import { discountFault } from "./offers/offerForm";
import { countOfferTargets, formatOfferSlot } from "./offers/offerList";
import { menuCatalogue } from "./shared/catalogueTree";
import {
  buildMonthGrid,
  isDailySpecialFormValid,
  emptyDailySpecialForm,
  specialsForDay,
} from "./specials/dailySpecialForm";

const group = (name: string, more: Partial<FormulaGroup> = {}): FormulaGroup => ({
  role: "COMPONENT",
  name,
  quantity: 1,
  categoryIds: ["c"],
  productIds: [],
  ...more,
});
const fixed = (more: Partial<FormulaDraft>): FormulaDraft => ({
  ...FORMULA_DEFAULTS("FIXED_PRICE"),
  name: "Midi",
  price: 12,
  groups: [group("Plat")],
  ...more,
});
const buyGet = (more: Partial<FormulaDraft>): FormulaDraft => ({
  ...FORMULA_DEFAULTS("BUY_X_GET_Y"),
  name: "Tournée",
  groups: [group("Bières")],
  ...more,
});
const percent = (more: Partial<FormulaDraft>): FormulaDraft => ({
  ...FORMULA_DEFAULTS("PERCENT"),
  name: "Moitié",
  groups: [group("Dessert", { role: "TARGET" })],
  ...more,
});

it.each<[FormulaDraft, string | undefined]>([
  [fixed({}), undefined],
  [fixed({ price: 0 }), undefined],
  [fixed({ name: "  " }), "name"],
  [fixed({ price: Number.NaN }), "price"],
  [fixed({ price: -1 }), "price"],
  [fixed({ groups: [] }), "composition"],
  [fixed({ groups: [group("Plat", { categoryIds: [] })] }), "composition"],
  [fixed({ groups: [group("Plat", { optional: true })] }), "composition"],
  [fixed({ groups: [group("Plat"), group("Dessert", { optional: true, addOnPrice: Number.NaN })] }), "composition"],
  [fixed({ availableFrom: "09:00" }), "schedule"],
  [fixed({ availableFrom: "22:00", availableTo: "02:00" }), undefined],
  [buyGet({}), undefined],
  [buyGet({ buyQuantity: 1.5 }), "buyQuantity"],
  [buyGet({ getQuantity: -1 }), "getQuantity"],
  // Blank stays blank; what cannot be read must not make the articles free.
  [buyGet({ getPercent: null }), undefined],
  [buyGet({ getPercent: Number.NaN }), "getPercent"],
  [percent({}), undefined],
  [percent({ percent: 101 }), "percent"],
  [percent({ groups: [group("Plat", { role: "TRIGGER" })] }), "composition"],
])("finds what keeps a formula from being saved %#", (draft, where) => {
  const fault = validateFormula(draft);
  expect(fault && (fault.field ?? fault.section)).toBe(where);
});

it("says a formula in one line, and sends it without what is blank", () => {
  const set = fixed({
    groups: [group("Burger"), group("Boisson", { quantity: 2 }), group("Dessert", { optional: true, addOnPrice: 2.5 })],
  });

  expect(summarizeFormula(set, "€")).toBe("Burger + 2× Boisson = 12.00 € (+ Dessert 2.50)");
  expect(summarizeFormula(buyGet({ buyQuantity: 2, getPercent: 50 }))).toBe("2 acheté(s) = 1 à -50 % · Bières");
  expect(
    summarizeFormula(
      percent({ percent: 20, groups: [group("Plat", { role: "TRIGGER" }), group("Dessert", { role: "TARGET" })] }),
    ),
  ).toBe("Plat acheté = -20 % sur Dessert");
  expect(
    normalizeFormulaPayload(fixed({ name: " Midi ", description: "  ", groups: [group(" Plat ")] })),
  ).toMatchObject({ name: "Midi", description: null, groups: [{ name: "Plat" }] });
  expect(["", " 12,50 ", "12abc", "1e3", "0x10", "-3"].map(parseDecimalInput)).toEqual([
    null,
    12.5,
    Number.NaN,
    Number.NaN,
    Number.NaN,
    -3,
  ]);
});

const product = (id: string, categoryId: string, links: string[] = []): AdminProduct =>
  ({
    id,
    name: id,
    categoryId,
    categoryLinks: links.map((link) => ({ categoryId: link })),
    price: 1,
  }) as unknown as AdminProduct;
const category = (id: string, parentId: string | null = null) => ({ id, name: id, parentId }) as never;
const catalogue = menuCatalogue(
  [product("cola", "sodas"), product("steak", "plats", ["sodas"]), product("pain", "")],
  [category("boissons"), category("sodas", "boissons"), category("plats")],
);

it("takes a group's articles with everything below its categories", () => {
  const ids = (group_: Pick<FormulaGroup, "categoryIds" | "productIds">) =>
    productsOfGroup(group_, catalogue).map(({ id }) => id);

  expect(ids({ categoryIds: ["boissons"], productIds: [] })).toEqual(["cola", "steak"]);
  expect(ids({ categoryIds: ["plats"], productIds: ["pain", "steak"] })).toEqual(["steak", "pain"]);
  const rows = (search: string) => visiblePickerCategories(catalogue.categories, search, new Set()).map(({ id }) => id);
  expect([rows(""), rows("SODA")]).toEqual([
    ["boissons", "plats"],
    ["boissons", "sodas"],
  ]);
});

it.each([
  [{ type: "SINGLE", isRequired: true }, 0, [1, 1, 0, null]],
  [{ type: "SINGLE", isRequired: false }, 2, [0, 1, 0, null]],
  [{ type: "MULTIPLE", isRequired: true, maxSelect: "2" }, 3, [2, 2, 0, null]],
  [{ type: "MULTIPLE", isRequired: true, maxSelect: "" }, 0, [1, null, 0, null]],
  [{ type: "QUANTITY", maxSelect: "0", freeCount: "2.9", maxQtyPerItem: "3" }, 0, [0, null, 2, 3]],
  [{ type: "INGREDIENT", isRequired: true, maxSelect: "2", freeCount: "1", maxQtyPerItem: "3" }, 1, [0, null, 0, null]],
] as const)(
  "gives the register the rules of each type %#",
  (form, stored, [minSelect, maxSelect, freeCount, maxQtyPerItem]) => {
    const blank = rulesForm({ type: "SINGLE", minSelect: 0, maxSelect: null, freeCount: 0, maxQtyPerItem: null });
    expect(groupRules({ ...blank, ...form }, stored)).toEqual({
      type: form.type,
      minSelect,
      maxSelect,
      freeCount,
      maxQtyPerItem,
    });
  },
);

it("knows who offers a group, and keeps what others have changed", () => {
  expect(
    offeringProductIds(
      { categories: [{ categoryId: "sodas" }], products: [{ productId: "gone" }] },
      catalogue.products,
    ),
  ).toEqual(["gone", "cola", "steak"]);
  expect(mergedSelection(["a", "b"], ["b", "c"], ["a", "b", "d"])).toEqual(["b", "d", "c"]);
  expect(attachmentLabel({ categories: ["A"], products: ["b", "c", "d", "e"] })).toBe("Catégorie A, b +3");
});

const item = (name: string, more: Partial<FlatOptionItem> = {}): FlatOptionItem => ({
  sampleId: name,
  name,
  price: 1,
  image: null,
  catalogId: null,
  productId: null,
  optionItemIds: [name],
  usedInGroups: [],
  isAvailable: true,
  ...more,
});
const entry = (id: string, name: string, price: number, stock: number | null = null) =>
  ({ id, name, price, stock }) as OptionCatalogEntry;

it("finds the entry of an option, sorts, and tells a shortage", () => {
  expect(
    resolveCatalogEntryId(item("Mangue", { price: 1.5 }), [
      entry("a", "Mangue", 1.5),
      entry("b", "Mangue", 1.5),
      entry("c", "mangue", 1.5),
    ]),
  ).toBe("b");
  const rows = [item("b"), item("É"), item("a", { price: 2 }), item("f")];
  expect(sortCatalogItems(rows, { key: "price", direction: "desc" }).map(({ name }) => name)).toEqual([
    "a",
    "b",
    "É",
    "f",
  ]);
  expect(sortCatalogItems(rows, { key: "name", direction: "asc" }).map(({ name }) => name)).toEqual([
    "a",
    "b",
    "É",
    "f",
  ]);
  expect(nextSortState({ key: "name", direction: "desc" }, "name")).toBeUndefined();
  expect(catalogItemStatus(item("a"), entry("a", "a", 1, 0))).toBe("out_of_stock");
  expect(catalogItemStatus(item("a", { isAvailable: false, temporaryUnavailableUntil: "2001-01-01" }), undefined)).toBe(
    "available",
  );
});

it("keeps the price of an item in its groups, unless another one is typed", () => {
  const sample = item("Bacon", {
    usedInGroups: [
      { id: "a", name: "A", price: 2 },
      { id: "b", name: "B", price: 3 },
    ],
  });
  const form = { ...catalogItemForm(undefined, sample), price: "9" };
  const plan = (changes: object, removes = true, formerPrice?: number) =>
    planGroups({ ...form, ...changes }, sample.usedInGroups, { removes, ...(formerPrice ? { formerPrice } : {}) });
  const kept = [
    { groupId: "a", price: 2 },
    { groupId: "b", price: 3 },
  ];

  expect(plan({})).toEqual({ additions: [], assignments: kept });
  expect(plan({ groupIds: ["a", "b", "c"] })).toEqual({
    additions: [{ groupId: "c", price: 9 }],
    assignments: [...kept, { groupId: "c", price: 9 }],
  });
  expect(plan({ groupIds: ["b"], groupPrices: { b: "3,50" } }).assignments).toEqual([{ groupId: "b", price: 3.5 }]);
  expect(plan({ groupIds: ["b"] }, false).assignments).toEqual(kept);
  // The one that asked the reference price follows it, and nobody gives anything away by emptying that field.
  expect(plan({}, true, 2).assignments).toEqual([{ groupId: "a", price: 9 }, kept[1]]);
  expect(plan({ price: "" }, true, 2).assignments).toEqual(kept);
  expect(
    [{}, { price: "-1" }, { price: "" }, { name: " " }, { groupPrices: { z: "cher" } }].map((changes) =>
      isCatalogItemValid({ ...form, ...changes }),
    ),
  ).toEqual([true, false, true, false, false]);
});

it("refuses a reduction that cannot be read, and takes a blank one for none", () => {
  const faulty = (discountType: "PERCENT" | "FIXED" | null, discountValue: string) =>
    discountFault({ discountType, discountValue }) !== undefined;

  expect([faulty("PERCENT", "12,5 %"), faulty("PERCENT", ""), faulty("FIXED", "250"), faulty(null, "abc")]).toEqual([
    false,
    false,
    false,
    false,
  ]);
  expect([faulty("PERCENT", "abc"), faulty("PERCENT", "101"), faulty("FIXED", "-1")]).toEqual([true, true, true]);
  expect(formatOfferSlot({ availableFrom: "17:00", availableTo: "19:00", availableDays: [1, 3, 5] })).toBe(
    "17:00-19:00 (LMV)",
  );
  expect(formatOfferSlot({ availableFrom: "17:00", availableTo: null, availableDays: [] })).toBe("");
  expect(formatOfferSlot({ availableFrom: null, availableTo: null, availableDays: [4, 0] })).toBe("jeudi, dimanche");
  expect(countOfferTargets({ productIds: ["gone"], categoryIds: [] }, [], [])).toEqual({ products: 0, categories: 0 });
});

it("puts each special on its days, whatever the device's time zone", () => {
  expect([
    buildMonthGrid("2026-02").indexOf("2026-02-01"),
    buildMonthGrid("2026-08").indexOf("2026-08-01"),
    buildMonthGrid("2024-02").filter(Boolean).length,
  ]).toEqual([0, 6, 29]);
  const specials = [
    { id: "dated", date: "2026-06-15T00:00:00.000Z", dayOfWeek: null },
    { id: "monday", date: null, dayOfWeek: 1 },
  ] as never[];

  expect(specialsForDay(specials, "2026-06-15").map(({ id }) => id)).toEqual(["dated", "monday"]);
  expect(specialsForDay(specials, "2026-06-14")).toEqual([]);
  const form = { ...emptyDailySpecialForm("2026-06-15"), productId: "x" };
  expect(
    [
      form,
      { ...form, specialPrice: "cher" },
      { ...form, discountPercent: "120" },
      { ...form, specialType: "recurring" as const },
    ].map(isDailySpecialFormValid),
  ).toEqual([true, false, false, false]);
});
