import { round2 } from "@/core/lib/money";
import { tr } from "@/i18n";
import type { CategorySalesRow } from "../data/statsService";

export interface CategoryGroupRow {
  key: string;
  label: string;
  /** The categories that the row is made of. */
  categoryIds: string[];
  quantity: number;
  revenue: number;
  products: number;
}

const labelOf = (
  { categoryId, name, parentName }: CategorySalesRow,
  folds: boolean,
  mode: "category" | "subcategory",
): string => {
  // What belongs to no category has its name from the server, which speaks French.
  if (categoryId === null) return tr("Hors catégorie");
  if (folds) return parentName ?? name;
  return mode === "subcategory" && parentName ? `${parentName} › ${name}` : name;
};

/** In "category" mode a subcategory is part of the category above it. */
export function groupCategorySales(
  rows: readonly CategorySalesRow[],
  mode: "category" | "subcategory",
): CategoryGroupRow[] {
  const groups = new Map<string, CategoryGroupRow>();

  for (const row of rows) {
    const folds = mode === "category" && row.parentId !== null;
    const key = (folds ? row.parentId : row.categoryId) ?? "none";
    const known = groups.get(key) ?? {
      key,
      label: labelOf(row, folds, mode),
      categoryIds: [],
      quantity: 0,
      revenue: 0,
      products: 0,
    };

    groups.set(key, {
      ...known,
      categoryIds: row.categoryId ? [...known.categoryIds, row.categoryId] : known.categoryIds,
      quantity: known.quantity + row.quantity,
      revenue: round2(known.revenue + row.revenue),
      products: known.products + row.products,
    });
  }

  return [...groups.values()].sort((a, b) => b.revenue - a.revenue);
}
