import { createStore } from "zustand/vanilla";
import type { CategoryIndex } from "@/pricing/formulas";

interface CatalogIndexes {
  /** Product id → its categories with their ancestors: what formulas look at. */
  categoryIndex: CategoryIndex;
  /** Products on offer, which stay out of formulas. */
  excludedProductIds: ReadonlySet<string>;
  /** Product id → the categories that list it themselves: what customer groups look at. */
  groupCategoryIndex: CategoryIndex;
}

/** What the prices know of the menu. Each load of the catalogue replaces it whole. */
export const catalogIndexes = createStore<CatalogIndexes>()(() => ({
  categoryIndex: new Map(),
  excludedProductIds: new Set(),
  groupCategoryIndex: new Map(),
}));

export const setCategoryIndex = (categoryIndex: CategoryIndex): void => catalogIndexes.setState({ categoryIndex });
export const setFormulaExcludedProducts = (excludedProductIds: ReadonlySet<string>): void =>
  catalogIndexes.setState({ excludedProductIds });
export const setGroupCategoryIndex = (groupCategoryIndex: CategoryIndex): void =>
  catalogIndexes.setState({ groupCategoryIndex });
