import { round2 } from "@/core/lib/money";
import { textFinder } from "@/core/lib/text";
import { flattenCategories, type MenuCategory, type Product } from "@/core/menu/menu";
import { currentTime } from "@/core/time/clock";
import { type Formula, type FormulaGroup, matchesFormulaGroup } from "@/pricing/formulaEngine";
import { type CategoryIndex, computeCartFormulas, formulaClock, isFormulaAvailableAt } from "@/pricing/formulas";
import { effectivePriceOf } from "@/pricing/productPrice";
import { flattenCatalogItems } from "../catalog/catalogHelpers";

/** What formulas are composed from. */
export interface FormulaCatalog {
  products: readonly Product[];
  productsById: ReadonlyMap<string, Product>;
  categoryIndex: CategoryIndex;
  categoryNames: ReadonlyMap<string, string>;
  /** Products on offer: the deal does not count them. */
  excludedProductIds: ReadonlySet<string>;
}

/**
 * A timed menu may show a product outside its own category, or not that category at all: where products belong is
 * therefore read from the whole menu, as the pricing does.
 */
export function formulaCatalog(
  categories: readonly MenuCategory[],
  rules: Pick<FormulaCatalog, "categoryIndex" | "excludedProductIds">,
): FormulaCatalog {
  const products = flattenCatalogItems(categories);

  return {
    products,
    productsById: new Map(products.map((product) => [product.id, product])),
    categoryIndex: rules.categoryIndex,
    categoryNames: new Map(flattenCategories(categories).map(({ id, name }) => [id, name])),
    excludedProductIds: rules.excludedProductIds,
  };
}

/** For each group of a formula, the ids of the products picked; one picked twice stands there twice. */
export type FormulaPicks = ReadonlyArray<readonly string[]>;

interface FormulaTilesShown {
  categoryId: string | null;
  /** The categories that the open one stands for. */
  standsFor?: readonly string[] | undefined;
  search: string;
  now?: Date;
  timeZone: string;
}

/** The fixed-price formulas on sale: those of the open category, or wherever the search finds them. */
export function visibleFormulaTiles(
  formulas: readonly Formula[],
  { categoryId, standsFor = [], search, now = currentTime(), timeZone }: FormulaTilesShown,
): Formula[] {
  const { day, time } = formulaClock(formulas, now, timeZone);
  const isFound = textFinder(search.trim());
  const wanted = new Set([categoryId, ...standsFor]);

  return formulas.filter(
    (formula) =>
      formula.kind === "FIXED_PRICE" &&
      formula.active &&
      formula.autoApply &&
      isFormulaAvailableAt(formula, day, time) &&
      (search.trim() === ""
        ? Boolean(formula.categoryId) && wanted.has(formula.categoryId ?? null)
        : isFound(formula.name)),
  );
}

export const formulaGroupCandidates = (
  group: FormulaGroup,
  products: readonly Product[],
  categoryIndex: CategoryIndex,
): Product[] =>
  products.filter(({ id }) => matchesFormulaGroup({ productId: id, categoryIds: categoryIndex.get(id) ?? [] }, group));

/** Whether a step takes only articles that are on offer now, which stay out of the deal: it cannot be had. */
export const isKeptOut = (
  { groups }: Pick<Formula, "groups">,
  { categoryIndex, excludedProductIds }: Pick<FormulaCatalog, "categoryIndex" | "excludedProductIds">,
): boolean =>
  excludedProductIds.size > 0 &&
  groups.some((group) => {
    if (group.optional) return false;
    const products = [...categoryIndex].filter(([productId, categoryIds]) =>
      matchesFormulaGroup({ productId, categoryIds }, group),
    );

    return products.length > 0 && products.every(([id]) => excludedProductIds.has(id));
  });

export const isFormulaGroupComplete = (group: FormulaGroup, picks: readonly string[]): boolean =>
  picks.length === group.quantity || (Boolean(group.optional) && picks.length === 0);

/** Without a pick when the group takes no more. */
export const pickProduct = (group: FormulaGroup, picks: readonly string[], productId: string): readonly string[] => {
  if (group.quantity === 1) return [productId];
  return picks.length < group.quantity ? [...picks, productId] : picks;
};

export const unpickProduct = (picks: readonly string[], productId: string): readonly string[] => {
  const last = picks.lastIndexOf(productId);
  return picks.filter((_, index) => index !== last);
};

export const pickedProducts = (
  picks: FormulaPicks,
  { productsById }: Pick<FormulaCatalog, "productsById">,
): Product[] => picks.flat().flatMap((id) => productsById.get(id) ?? []);

const isMandatoryComplete = (formula: Formula, picks: FormulaPicks): boolean =>
  formula.groups.every((group, index) => group.optional || isFormulaGroupComplete(group, picks[index] ?? []));

/**
 * What the picks will cost in the cart, options aside. Once the set is complete the pricing itself is asked: it
 * charges an add-on for each article, and nothing above the articles' own prices.
 */
export function formulaPickPrice(formula: Formula, picks: FormulaPicks, catalog: FormulaCatalog): number {
  if (isMandatoryComplete(formula, picks)) {
    const lines = pickedProducts(picks, catalog).map((product, index) => ({
      cartId: String(index),
      menuItemId: product.id,
      price: effectivePriceOf(product),
      quantity: 1,
    }));
    const sum = lines.reduce((total, { price }) => total + price, 0);
    return round2(sum - computeCartFormulas(lines, [formula], catalog.categoryIndex, catalog.excludedProductIds).total);
  }

  const addOns = formula.groups.flatMap((group, index) =>
    group.optional
      ? pickedProducts([picks[index] ?? []], catalog).map((product) =>
          Math.min(effectivePriceOf(product), Number(group.addOnPrice ?? 0)),
        )
      : [],
  );

  return round2(addOns.reduce((sum, addOn) => sum + addOn, Number(formula.price ?? 0)));
}
