/*
 * Brings products and shared options into one row shape, then counts, filters, sorts and groups
 * such rows and works out what to reorder. The functions keep no state and leave the lists they
 * are given untouched. A quantity of `null` means that nobody counts the thing; counting,
 * filtering and sorting keep it apart from zero.
 */
import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import type { SortState } from "@/back_office/shared/SortableColumnHeader";
import type { StockProduct } from "@/back_office/shared/stock/records";
import { type BadgeStock, getStockBadge, type StockLevel, stockLevel } from "@/back_office/shared/stock/StockBadge";
import { textFinder } from "@/core/lib/text";
import { isAtThreshold } from "@/core/menu/stockRules";
import { tr } from "@/i18n";

/** A product or a shared option, as the tables show it. */
export interface StockOverviewRow extends BadgeStock {
  entityType: "product" | "item";
  id: string;
  name: string;
  categoryName: string;
  lastRestockedAt: string | null;
}

export const productRow = ({
  id,
  name,
  categoryName,
  quantity,
  isAvailable,
  temporaryUnavailableUntil,
  lowStockThreshold,
  lastRestockedAt,
}: StockProduct): StockOverviewRow => ({
  entityType: "product",
  id,
  name,
  categoryName,
  quantity,
  isAvailable,
  temporaryUnavailableUntil,
  lowStockThreshold,
  lastRestockedAt,
});

/**
 * An option without a threshold gets 0, and its restock date is `null`, so sorting by that date
 * treats all options alike.
 */
export const itemRow = (
  { id, name, stock, isAvailable, temporaryUnavailableUntil, lowStockThreshold }: OptionCatalogEntry,
  categoryName = "",
): StockOverviewRow => ({
  entityType: "item",
  id,
  name,
  categoryName,
  quantity: stock,
  isAvailable,
  temporaryUnavailableUntil,
  lowStockThreshold: lowStockThreshold ?? 0,
  lastRestockedAt: null,
});

/** How many there are said to be of what is counted from now on, until somebody has counted. */
export const RESTOCKED_TO = 10;

export type StatusFilter = "all" | "low" | "out";
type Counted = Pick<StockOverviewRow, "quantity" | "lowStockThreshold">;

/**
 * Below zero is out as well: more may have been sold than was counted.
 */
const isOut = ({ quantity }: Counted) => quantity !== null && quantity <= 0;
/**
 * Excludes what is out, so a row is never both. With a threshold of 5, a quantity of 5 is low and
 * 0 is out.
 */
const isLow = (row: Counted) => isAtThreshold(row) && !isOut(row);

/** Counted, and not to be had: there is none, or somebody has taken it off sale. */
const isMissing = (row: BadgeStock) => row.quantity !== null && (isOut(row) || stockLevel(row) === "stopped");

/**
 * `tracked` and `unlimited` add up to `total`. Rows with enough left have no figure of their own.
 */
export function summarizeStock(rows: readonly BadgeStock[]) {
  const tracked = rows.filter(({ quantity }) => quantity !== null).length;

  return {
    total: rows.length,
    tracked,
    out: rows.filter(isMissing).length,
    low: rows.filter(isLow).length,
    unlimited: rows.length - tracked,
  };
}

export function filterStockRows(
  rows: readonly StockOverviewRow[],
  search: string,
  status: StatusFilter,
): StockOverviewRow[] {
  // Built once for the whole list. A match in the category is enough: "VIN" finds a row filed
  // under "Vins".
  const isFound = textFinder(search);
  const isWanted = ({ name, categoryName }: StockOverviewRow) => isFound(name) || isFound(categoryName);

  return rows.filter((row) => isWanted(row) && (status === "all" || (status === "low" ? isLow(row) : isMissing(row))));
}

/**
 * Neither case nor accents count, so "a" and "A" tie and keep the order they came in.
 */
export const byName = (a: { name: string }, b: { name: string }): number =>
  a.name.localeCompare(b.name, undefined, { sensitivity: "base" });

export type StockSortKey = "name" | "quantity" | "status" | "lastRestocked";

/** What cannot run out stands after all that can. */
const countOf = ({ quantity }: Counted) => quantity ?? Number.MAX_VALUE;

/**
 * Looks at the count alone: a product with 9 left that is off sale ranks 2, behind one that runs
 * low.
 */
function stockStatusRank(row: Counted): number {
  if (row.quantity === null) return 3;
  if (isOut(row)) return 0;
  return isLow(row) ? 1 : 2;
}

/**
 * `stopped` and `low` share a rank on purpose; between them the incoming order remains.
 */
const LEVEL_RANK: Readonly<Record<StockLevel, number>> = { out: 0, stopped: 1, low: 1, fine: 2, uncounted: 3 };
/**
 * A missing or unreadable date parses to `NaN`, which would upset the sort; as 0 it counts as the
 * oldest.
 */
const restockedAt = ({ lastRestockedAt }: StockOverviewRow) => Date.parse(lastRestockedAt ?? "") || 0;

const COMPARE: Readonly<Record<StockSortKey, (a: StockOverviewRow, b: StockOverviewRow) => number>> = {
  name: byName,
  // Two uncounted rows give `MAX_VALUE - MAX_VALUE`, which is 0, a tie. With `Infinity` the
  // difference would be `NaN`.
  quantity: (a, b) => countOf(a) - countOf(b),
  status: (a, b) => stockStatusRank(a) - stockStatusRank(b),
  lastRestocked: (a, b) => restockedAt(a) - restockedAt(b),
};

/**
 * Sorts a copy, as the caller's list is read-only. Descending swaps the arguments instead of
 * reversing the result, so ties keep their incoming order in both directions.
 */
const sorted = (
  rows: readonly StockOverviewRow[],
  compare: (a: StockOverviewRow, b: StockOverviewRow) => number,
  { direction }: SortState<StockSortKey>,
) => [...rows].sort((a, b) => (direction === "asc" ? compare(a, b) : compare(b, a)));

export const sortStockProducts = (
  rows: readonly StockOverviewRow[],
  sort: SortState<StockSortKey>,
): StockOverviewRow[] => sorted(rows, COMPARE[sort.key], sort);

/** Options are ranked by their badge: one that is off sale for a while stands with those that run low. */
export const sortStockItems = (rows: readonly StockOverviewRow[], sort: SortState<StockSortKey>): StockOverviewRow[] =>
  sorted(
    rows,
    sort.key === "status"
      ? (a, b) => LEVEL_RANK[getStockBadge(a).level] - LEVEL_RANK[getStockBadge(b).level]
      : COMPARE[sort.key],
    sort,
  );

export interface CategoryGroup {
  categoryName: string;
  rows: StockOverviewRow[];
}

/** In the order of their first product. */
export function groupRowsByCategory(rows: readonly StockOverviewRow[]): CategoryGroup[] {
  // A `Map` iterates in the order of insertion, which is what puts the groups in the order of
  // their first row.
  const groups = new Map<string, StockOverviewRow[]>();

  for (const row of rows) {
    const name = row.categoryName || tr("Sans categorie");
    const members = groups.get(name);
    if (members) members.push(row);
    else groups.set(name, [row]);
  }

  return [...groups].map(([categoryName, members]) => ({ categoryName, rows: members }));
}

/**
 * Without a `reorderQuantity`, the order fills up to the threshold: 2 left of 6 gives 4, and -2 of
 * 5 gives 7. Exactly at the threshold the difference is 0 and is raised to 1, so that an order is
 * never empty.
 */
type Reorderable = Counted & Partial<Pick<StockProduct, "reorderQuantity">>;

/** How many to order of something that is at its threshold. */
export const reorderAmount = ({ quantity, lowStockThreshold, reorderQuantity }: Reorderable): number =>
  reorderQuantity ?? Math.max(1, lowStockThreshold - (quantity ?? 0));

/**
 * Being at the threshold is not enough: the product must also be marked for automatic reordering.
 */
export const buildReorderSuggestions = (
  products: readonly StockProduct[],
): Array<{ product: StockProduct; suggestedQuantity: number }> =>
  products
    .filter((product) => product.autoReorder && isAtThreshold(product))
    .map((product) => ({ product, suggestedQuantity: reorderAmount(product) }));
