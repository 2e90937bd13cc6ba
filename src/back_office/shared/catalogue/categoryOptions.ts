import type { AdminCategory } from "./records";

export interface CategoryOption {
  id: string;
  name: string;
  /** 0 at the top. */
  depth: number;
  /** What is above it, from the top. */
  above: CategoryOption[];
  hasChildren: boolean;
}

/** Every category in tree order. One whose parent is not there stands at the top. */
export function categoryOptions(categories: readonly AdminCategory[]): CategoryOption[] {
  const ids = new Set(categories.map(({ id }) => id));
  const below = new Map<string | null, AdminCategory[]>();

  for (const category of categories) {
    const parentId = category.parentId && ids.has(category.parentId) ? category.parentId : null;
    below.set(parentId, [...(below.get(parentId) ?? []), category]);
  }

  const walk = (parentId: string | null, above: CategoryOption[]): CategoryOption[] =>
    (below.get(parentId) ?? []).flatMap(({ id, name }) => {
      const option = { id, name, depth: above.length, above, hasChildren: below.has(id) };
      return [option, ...walk(id, [...above, option])];
    });

  return walk(null, []);
}

/** The room in front of a name in a list that shows the tree. */
export const indent = (depth: number) => ({ paddingInlineStart: 12 + 20 * depth });
