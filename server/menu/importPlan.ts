/*
 * Turns the catalogue file of another till into a plan of categories, products and option groups,
 * with findings for whoever imports it. planImport walks the categories depth first and then the
 * formulas; small readers turn unusable values into undefined or a default, and each entry is
 * compared with the current menu and with what is already planned. Its inner functions share the
 * plan and several maps, so a parent is planned before its children and the first of two
 * duplicates wins. The finished plan is then summed up for display.
 */
import { foldText } from "@/core/lib/text";
import type { CategoryRecord, OptionGroupRecord, ProductRecord } from "../model";

/** A menu out of another till, as its file has it: anything may be missing or of another kind. */
export interface CatalogueFile {
  version: number;
  source?: string | undefined;
  categories: unknown[];
  formulas?: unknown[] | undefined;
}

export interface ImportOptions {
  catalog: CatalogueFile;
  mode: "merge" | "replace";
  vatRateByCategory?: Record<string, number> | undefined;
  defaultVatRate?: number | undefined;
  /** A first look at a file asks no rates. */
  requireVat: boolean;
  /** For what has no rate by itself and is not asked for one. */
  restaurantVatRate: number;
}

type Severity = "error" | "warning" | "info";
export interface ImportFinding {
  severity: Severity;
  code: string;
  message: string;
  path?: string;
}

/**
 * Points to the very category and group objects that the plan lists, not to copies: object
 * identity links a product to records that have no id yet.
 */
interface PlannedProduct {
  category: PlannedCategory;
  fields: Pick<
    ProductRecord,
    "name" | "price" | "vatRate" | "description" | "takeawayPrice" | "image" | "allergens" | "active"
  >;
  optionGroups: PlannedGroup[];
  isFormula: boolean;
}
export interface PlannedCategory {
  name: string;
  description: string | null;
  parent: PlannedCategory | undefined;
  /** The one of the menu that it completes. */
  existingId: string | undefined;
}
export interface PlannedGroup {
  fields: Pick<OptionGroupRecord, "name" | "type" | "minSelect" | "maxSelect" | "freeCount">;
  items: Array<{ name: string; price: number }>;
  existingId: string | undefined;
}
export interface ImportPlan {
  categories: PlannedCategory[];
  products: PlannedProduct[];
  optionGroups: PlannedGroup[];
  notImported: string[];
  findings: ImportFinding[];
}

export interface CurrentMenu {
  categories: readonly CategoryRecord[];
  products: readonly Pick<ProductRecord, "name" | "categoryId">[];
  optionGroups: readonly OptionGroupRecord[];
}

type Fields = Readonly<Record<string, unknown>>;
/**
 * Null, arrays and plain values become an empty record, so a broken entry is handled as one
 * without a name instead of throwing.
 */
const asFields = (value: unknown): Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value) ? (value as Fields) : {};
const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(asFields) : []);
const textOf = (value: unknown, max: number): string => (typeof value === "string" ? value.trim().slice(0, max) : "");

/**
 * Text may have a comma for its decimals: "12,50" gives 12.5, while "1,234.50" becomes "1.234.50",
 * which is no number, and gives undefined. Empty text is refused too, because Number("") would
 * make it 0.
 */
const amountOf = (value: unknown): number | undefined => {
  const amount = typeof value === "string" && value.trim() !== "" ? Number(value.replace(",", ".")) : value;
  return typeof amount === "number" && amount >= 0 && amount <= 1_000_000 ? Math.round(amount * 100) / 100 : undefined;
};

/**
 * A rate of 0 is valid and survives the ?? chains below; a rate written as text counts as missing.
 */
const rateOf = (value: unknown): number | undefined =>
  typeof value === "number" && value >= 0 && value <= 100 ? value : undefined;
const countOf = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 && value <= 1000 ? value : undefined;
/** Photos that stand somewhere else, or on this server. */
const imageOf = (value: unknown): string | null =>
  typeof value === "string" && value.length <= 2000 && /^(https?:\/\/|\/uploads\/)/.test(value) ? value : null;

const GROUP_TYPES = ["SINGLE", "MULTIPLE", "QUANTITY", "INGREDIENT"] as const;
/** Where formulas of another till are sold: they become plain articles. */
const FORMULAS = "Formules";

/** Three times the longest menu. What is longer is no menu, and would keep the tills waiting. */
const MAX_PRODUCTS = 6000;

const keyOf = (name: string) => foldText(name.trim());

/** What there is by a key, the first of each. Looking through the list for every dish took minutes. */
const firstBy = <T, K>(list: readonly T[], by: (entry: T) => K): Map<K, T> => {
  // Building the map straight from the pairs would keep the last entry of a key instead of the
  // first.
  const found = new Map<K, T>();
  for (const entry of list) if (!found.has(by(entry))) found.set(by(entry), entry);
  return found;
};

/**
 * A group is another one's equal when customers choose the same from it, at the same prices. Two tills may both call
 * one "Suppléments".
 */
const choiceOf = (
  { name, type, minSelect, maxSelect, freeCount }: PlannedGroup["fields"],
  items: PlannedGroup["items"],
) =>
  JSON.stringify([
    keyOf(name),
    type,
    minSelect,
    maxSelect,
    freeCount,
    items.map((item) => [keyOf(item.name), item.price]),
  ]);

/** What an import would do, and what is to be said about it. Writes nothing. */
export function planImport(options: ImportOptions, current: CurrentMenu): ImportPlan {
  const { catalog, mode, requireVat } = options;
  // When replacing, no category or product counts as known, so all of them are planned as new.
  // Option groups are still matched and reused.
  const known: CurrentMenu =
    mode === "merge" ? current : { categories: [], products: [], optionGroups: current.optionGroups };
  const plan: ImportPlan = { categories: [], products: [], optionGroups: [], notImported: [], findings: [] };
  const find = (severity: Severity, code: string, message: string, path?: string) =>
    void plan.findings.push({ severity, code, message, ...(path ? { path } : {}) });

  // The rate of the item comes first, then that of its category, then the default. Categories are
  // looked up by their exact name, and a subcategory does not inherit the rate of its parent.
  const vatOf = (item: Fields, category: string): number | undefined =>
    rateOf(item.vatRate) ?? options.vatRateByCategory?.[category] ?? options.defaultVatRate;

  const plannedGroups = new Map<string, PlannedGroup>();
  // Only active options are compared, since customers cannot choose the others.
  const knownGroups = firstBy(known.optionGroups, (group) =>
    choiceOf(
      group,
      group.items.filter(({ active }) => active),
    ),
  );

  const groupOf = (source: Fields, path: string): PlannedGroup | undefined => {
    const name = textOf(source.name, 200);
    if (!name) return undefined;

    const items = listOf(source.items).flatMap((item) => {
      const itemName = textOf(item.name, 200);
      // Many options cost nothing. One whose price cannot be read would be given away.
      const price = amountOf(item.price || 0);
      // The option stays in its group at 0, but the error makes the analysis not ok.
      if (itemName && price === undefined)
        find("error", "PRICE_INVALID", "Le prix de cette option n'est pas lisible.", `${path} > ${name} > ${itemName}`);
      return itemName ? [{ name: itemName, price: price ?? 0 }] : [];
    });
    const fields = {
      name,
      type: GROUP_TYPES.find((each) => each === source.type) ?? "MULTIPLE",
      minSelect: countOf(source.minSelect) ?? 0,
      maxSelect: countOf(source.maxSelect) ?? null,
      freeCount: countOf(source.freeCount) ?? 0,
    };
    const choice = choiceOf(fields, items);
    // Dishes with the same choice share one group object: a sauce group repeated on 200 dishes is
    // planned once. The order of the items is part of the key, so the same options in another
    // order make another group.
    const planned = plannedGroups.get(choice);
    if (planned) return planned;

    const group = { fields, items, existingId: knownGroups.get(choice)?.id };
    plan.optionGroups.push(group);
    plannedGroups.set(choice, group);
    return group;
  };

  /** Another till sorts the same dishes into other subcategories: they are looked for in the whole main category. */
  const topOf = new Map(known.categories.map(({ id, parentId }) => [id, parentId ?? id]));
  const placeOf = (top: string | undefined, name: string) => `${top ?? ""} ${keyOf(name)}`;
  const there = new Set(known.products.map(({ categoryId, name }) => placeOf(topOf.get(categoryId), name)));

  // A main category that is new has no id, so nothing can be there yet. Without the check for
  // undefined, placeOf would turn it into an empty prefix and could match products whose category
  // is unknown. For a new subcategory of a known main one the parent's id counts, so a dish that
  // stands elsewhere under that parent is found.
  const isThere = (name: string, { parent, existingId }: PlannedCategory): boolean => {
    const top = parent ? parent.existingId : existingId;
    return top !== undefined && there.has(placeOf(top, name));
  };

  // Names taken so far, for each category object: the same dish may stand in two categories, but
  // not twice in one.
  const planned = new Map<PlannedCategory, Set<string>>();

  let isTooLong = false;

  const addProduct = (item: Fields, category: PlannedCategory, path: string, isFormula = false) => {
    const name = textOf(item.name, 200);
    const price = amountOf(item.price);
    if (!name) return find("error", "NAME_MISSING", "Un article n'a pas de nom.", path);

    const at = `${path} > ${name}`;

    if (price === undefined) {
      // A formula without a price of its own was a discount: there is nothing to sell.
      if (isFormula) return void plan.notImported.push(`${name} : formule sans prix`);
      return find("error", "PRICE_INVALID", "Le prix de cet article manque ou n'est pas lisible.", at);
    }

    // Comes before the check of the rate: a dish that is already on the menu needs none.
    if (isThere(name, category)) return find("info", "ALREADY_THERE", "Déjà sur la carte : il garde son prix.", at);

    const siblings = planned.get(category) ?? new Set();
    if (siblings.has(keyOf(name)))
      return find(
        "warning",
        "DUPLICATE_NAME",
        "Cet article est deux fois dans sa catégorie : il n'est repris qu'une fois.",
        at,
      );

    // Formulas and first looks fall back on the restaurant's rate. For other articles a missing
    // rate stays undefined and becomes an error.
    const vatRate = vatOf(item, category.name) ?? (isFormula || !requireVat ? options.restaurantVatRate : undefined);
    if (vatRate === undefined) return find("error", "VAT_MISSING", "Cet article n'a pas de taux de TVA.", at);
    // Only a flag is set, so that 100,000 dishes too many leave one finding at the end and not one
    // each.
    if (plan.products.length >= MAX_PRODUCTS) return void (isTooLong = true);

    // The name is taken only once the dish is accepted: if the first of two has no rate, the
    // second is still judged by itself and not reported as a duplicate.
    planned.set(category, siblings.add(keyOf(name)));
    const image = imageOf(item.image);
    if (item.image && !image) find("warning", "IMAGE_SKIPPED", "La photo de cet article ne peut pas être reprise.", at);
    plan.products.push({
      category,
      isFormula,
      optionGroups: listOf(item.optionGroups).flatMap((group) => groupOf(group, at) ?? []),
      fields: {
        name,
        price,
        vatRate,
        description: textOf(item.description, 2000) || null,
        takeawayPrice: amountOf(item.takeawayPrice) ?? null,
        image,
        allergens: Array.isArray(item.allergens)
          ? item.allergens.filter((allergen) => typeof allergen === "string").slice(0, 50)
          : [],
        active: item.active !== false,
      },
    });
  };

  const knownCategories = firstBy(known.categories, ({ name, parentId }) => placeOf(parentId ?? undefined, name));
  const plannedCategories = new Map<PlannedCategory | undefined, Map<string, PlannedCategory>>();

  const categoryNamed = (
    name: string,
    description: string | null,
    parent: PlannedCategory | undefined,
  ): PlannedCategory => {
    // Keyed by the parent object, with undefined for the top level, because new parents have no id
    // to tell them apart.
    const siblings = plannedCategories.get(parent) ?? new Map<string, PlannedCategory>();
    const same = siblings.get(keyOf(name));
    if (same) return same;

    const existing = knownCategories.get(placeOf(parent?.existingId, name));
    // Under a new parent nothing can exist yet. Its missing id would make the lookup search the
    // top level, and a new "Boissons > Vins" would be taken for an existing main category "Vins".
    const category = { name, description, parent, existingId: parent && !parent.existingId ? undefined : existing?.id };
    plan.categories.push(category);
    plannedCategories.set(parent, siblings.set(keyOf(name), category));
    return category;
  };

  const addCategory = (source: Fields, parent: PlannedCategory | undefined, above: string) => {
    const name = textOf(source.name, 200);
    // Its dishes and subcategories are skipped with it.
    if (!name) return find("error", "NAME_MISSING", "Une catégorie n'a pas de nom.", above);

    const path = above ? `${above} > ${name}` : name;
    // The menu has two levels: what is deeper stands beside what it was in.
    if (parent?.parent)
      find("warning", "TOO_DEEP", "La carte a deux niveaux : cette catégorie est remontée d'un niveau.", path);
    // With A > B > C, C is planned under A. Whatever stands below C gets A as its parent too,
    // while the path in the findings keeps the nesting of the file.
    const category = categoryNamed(name, textOf(source.description, 2000) || null, parent?.parent ?? parent);
    for (const item of listOf(source.items)) addProduct(item, category, path);
    for (const child of listOf(source.children)) addCategory(child, category, path);
  };

  // Only a warning: the file is read all the same.
  if (catalog.version !== 1)
    find(
      "warning",
      "VERSION_UNKNOWN",
      "Ce format est plus récent ou plus ancien que celui attendu : vérifiez le résultat.",
    );
  for (const category of listOf(catalog.categories)) addCategory(category, undefined, "");
  const formulas = listOf(catalog.formulas);

  if (formulas.length > 0) {
    // If no formula has a readable price, none becomes a product. The category is then a loose
    // object outside the plan, so that no empty "Formules" is created.
    const sold = formulas.some((formula) => amountOf(formula.price) !== undefined)
      ? categoryNamed(FORMULAS, null, undefined)
      : { name: FORMULAS, description: null, parent: undefined, existingId: undefined };

    for (const formula of formulas) addProduct(formula, sold, FORMULAS, true);
  }

  if (isTooLong)
    find(
      "error",
      "TOO_LONG",
      "Ce fichier compte plus d'articles qu'une carte n'en peut avoir : importez-le en plusieurs fois.",
    );
  return plan;
}

/**
 * Only errors make the result not ok; warnings and infos leave it importable.
 */
export const analysisOf = ({ findings }: ImportPlan) => {
  const count = (severity: Severity) => findings.filter((finding) => finding.severity === severity).length;

  return {
    ok: count("error") === 0,
    counts: { errors: count("error"), warnings: count("warning"), infos: count("info") },
    findings,
  };
};

/** What is new in it. */
export const createdBy = ({ categories, products, optionGroups }: ImportPlan) => ({
  categories: categories.filter(({ existingId }) => !existingId).length,
  products: products.filter(({ isFormula }) => !isFormula).length,
  optionGroups: optionGroups.filter(({ existingId }) => !existingId).length,
  formulasAsProducts: products.filter(({ isFormula }) => isFormula).length,
});
