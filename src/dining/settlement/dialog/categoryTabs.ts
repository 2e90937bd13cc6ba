import type { MenuCategory } from "@/core/menu/menu";

/** Where a product stands in the menu: its top category, and the sub-category under it. */
export interface CategoryPath {
  topId: string;
  topName: string;
  topOrder: number;
  subId: string | null;
  subName: string | null;
  subOrder: number;
}

/**
 * A product that is listed several times stands where it comes first, a category's own products before those below it.
 */
export function buildCategoryPathIndex(categories: readonly MenuCategory[]): ReadonlyMap<string, CategoryPath> {
  const index = new Map<string, CategoryPath>();

  const walk = (category: MenuCategory, path: CategoryPath) => {
    for (const { id } of category.items) if (!index.has(id)) index.set(id, path);
    for (const child of category.children ?? []) walk(child, path);
  };

  categories.forEach((top, topOrder) => {
    const path: CategoryPath = { topId: top.id, topName: top.name, topOrder, subId: null, subName: null, subOrder: -1 };
    walk({ ...top, children: [] }, path);
    top.children?.forEach((sub, subOrder) => walk(sub, { ...path, subId: sub.id, subName: sub.name, subOrder }));
  });
  return index;
}

/** Products that the menu no longer has. */
export const OTHER_CATEGORY = "__other";

export interface CategorisedLine {
  path: CategoryPath | undefined;
  count: number;
  selected: number;
}

export interface CategoryTab {
  id: string;
  /** Null for products without a category. */
  name: string | null;
  count: number;
  selected: number;
}

export interface CategoryFilter {
  top: string | null;
  sub: string | null;
}

function countBy(
  lines: readonly CategorisedLine[],
  tabOf: (path: CategoryPath | undefined) => { id: string; name: string | null; order: number } | null,
): CategoryTab[] {
  const tabs = new Map<string, CategoryTab & { order: number }>();

  for (const { path, count, selected } of lines) {
    const tab = tabOf(path);
    if (!tab) continue;
    const known = tabs.get(tab.id);
    tabs.set(tab.id, { ...tab, count: (known?.count ?? 0) + count, selected: (known?.selected ?? 0) + selected });
  }

  return [...tabs.values()].sort((a, b) => a.order - b.order).map(({ order: _order, ...tab }) => tab);
}

/** The tabs over the dishes to pay, and the choice among them that still makes sense. */
export function categoryTabCounts(
  lines: readonly CategorisedLine[],
  chosen: CategoryFilter,
): { tops: CategoryTab[]; subs: CategoryTab[]; active: CategoryFilter } {
  const tops = countBy(lines, (path) =>
    path
      ? { id: path.topId, name: path.topName, order: path.topOrder }
      : { id: OTHER_CATEGORY, name: null, order: Number.POSITIVE_INFINITY },
  );
  const top = tops.length > 1 && tops.some(({ id }) => id === chosen.top) ? chosen.top : null;
  const subs =
    top === null
      ? []
      : countBy(lines, (path) =>
          path?.topId === top && path.subId ? { id: path.subId, name: path.subName, order: path.subOrder } : null,
        );

  return { tops, subs, active: { top, sub: subs.some(({ id }) => id === chosen.sub) ? chosen.sub : null } };
}

export function matchesCategoryFilter(path: CategoryPath | undefined, { top, sub }: CategoryFilter): boolean {
  if (top === null) return true;
  if (top === OTHER_CATEGORY) return path === undefined;
  return path?.topId === top && (sub === null || path.subId === sub);
}
