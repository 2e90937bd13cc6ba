import { useState } from "react";
import type { TreeNode } from "./categoryTree";

const toggled = (ids: ReadonlySet<string>, id: string): Set<string> => {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
};

/** Which cards and subcategories show what is in them. */
export function useTreeExpansion(cards: readonly TreeNode[]) {
  const [expandedCards, setCards] = useState<ReadonlySet<string>>(new Set());
  const [expandedSubcategories, setSubcategories] = useState<ReadonlySet<string>>(new Set());
  const cardIds = cards.map(({ category }) => category.id);
  const childIds = cards.flatMap(({ children }) => children.map(({ category }) => category.id));
  const allExpanded =
    cards.length > 0 &&
    cardIds.every((id) => expandedCards.has(id)) &&
    childIds.every((id) => expandedSubcategories.has(id));

  return {
    expandedCards,
    expandedSubcategories,
    allExpanded,
    toggleAllExpanded: () => {
      setCards(new Set(allExpanded ? [] : cardIds));
      setSubcategories(new Set(allExpanded ? [] : childIds));
    },
    toggleCard: (id: string) => {
      if (!expandedCards.has(id)) {
        const children = cards.find(({ category }) => category.id === id)?.children ?? [];
        setSubcategories((current) => new Set([...current, ...children.map(({ category }) => category.id)]));
      }

      setCards((current) => toggled(current, id));
    },
    toggleSubcategory: (id: string) => setSubcategories((current) => toggled(current, id)),
  };
}
