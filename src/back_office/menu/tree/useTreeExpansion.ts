import { useState } from "react";
import { productsUnder, type TreeNode } from "./categoryTree";

const NONE: ReadonlySet<string> = new Set();

const idsOf = (nodes: readonly TreeNode[]): string[] => nodes.map(({ category }) => category.id);

/**
 * Which cards and subcategories show what is in them: those that somebody has opened, and during a search those where
 * it finds something. Afterwards they are as they were.
 */
export function useTreeExpansion(cards: readonly TreeNode[], search: string) {
  const searched = search.trim();
  /** By what is searched for: what was opened by hand, or folded. */
  const [changes, setChanges] = useState<ReadonlyMap<string, ReadonlySet<string>>>(new Map());
  const changed = changes.get(searched) ?? NONE;
  const nodes = cards.flatMap((card) => [card, ...card.children]);
  const isFound = (node: TreeNode): boolean => searched !== "" && productsUnder(node).length > 0;
  const expanded = new Set(idsOf(nodes.filter((node) => isFound(node) !== changed.has(node.category.id))));
  const allExpanded = cards.length > 0 && nodes.length === expanded.size;

  const expand = (ids: readonly string[]) => {
    const next = new Set(ids);
    const differing = nodes.filter((node) => isFound(node) !== next.has(node.category.id));
    setChanges(new Map(changes).set(searched, new Set(idsOf(differing))));
  };

  return {
    expanded,
    allExpanded,
    toggleAllExpanded: () => expand(allExpanded ? [] : idsOf(nodes)),
    /** A card opens with all of its subcategories. */
    toggleExpanded: (id: string) => {
      const children = cards.find(({ category }) => category.id === id)?.children ?? [];
      expand(expanded.has(id) ? [...expanded].filter((each) => each !== id) : [...expanded, id, ...idsOf(children)]);
    },
  };
}
