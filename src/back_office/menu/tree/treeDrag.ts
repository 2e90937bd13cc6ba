import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { mergeShownOrder, movedTo } from "@/back_office/shared/SortableList";
import type { TreeNode } from "./categoryTree";

/** What is dragged, and what it can be dropped on. A product can be listed in several places, each with its own row. */
export type TreeItem =
  | { kind: "card"; id: string }
  | { kind: "subcategory"; id: string; cardId: string }
  | { kind: "product"; id: string; listedIn: string }
  | { kind: "zone"; id: string };

export const dragId = (item: TreeItem): string =>
  item.kind === "product" ? `product:${item.listedIn}:${item.id}` : `${item.kind}:${item.id}`;

export type TreeDrop =
  | { kind: "move"; productId: string; categoryId: string }
  | { kind: "sort-products"; categoryId: string; products: AdminProduct[] }
  | { kind: "sort-categories"; categories: AdminCategory[] };

interface Catalogue {
  cards: readonly TreeNode[];
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
}

/** The category that a product would go to. */
export function dropTargetCategoryId(
  dragged: TreeItem,
  over: TreeItem | undefined,
  products: readonly AdminProduct[],
): string | undefined {
  if (dragged.kind !== "product" || !over) return undefined;
  const from = products.find(({ id }) => id === dragged.id)?.categoryId;
  const to = over.kind === "product" ? products.find(({ id }) => id === over.id)?.categoryId : over.id;
  return to && to !== from ? to : undefined;
}

const nodesIn = (cards: readonly TreeNode[]): TreeNode[] => cards.flatMap((card) => [card, ...card.children]);

/** Siblings in their new order, with those that a filter hides in the places that they had. */
function reorderSiblings(
  shown: readonly TreeNode[],
  id: string,
  targetId: string,
  siblings: readonly AdminCategory[],
): TreeDrop | undefined {
  const moved = movedTo(
    shown.map(({ category }) => category),
    id,
    targetId,
  );

  return moved && { kind: "sort-categories", categories: mergeShownOrder(siblings, moved) };
}

/** What a drop means. Nothing for one that changes nothing. */
export function readDrop(
  dragged: TreeItem,
  over: TreeItem,
  { cards, products, categories }: Catalogue,
): TreeDrop | undefined {
  if (dragged.kind === "product") {
    const categoryId = dropTargetCategoryId(dragged, over, products);
    if (categoryId) return { kind: "move", productId: dragged.id, categoryId };

    const own = products.find(({ id }) => id === dragged.id)?.categoryId;
    if (over.kind !== "product" || !own) return undefined;

    const shown = nodesIn(cards).find(({ category }) => category.id === own)?.products ?? [];
    const moved = movedTo(shown, dragged.id, over.id);
    const isOwn = (product: AdminProduct) => product.categoryId === own;

    // What is only listed here as well has its place in its own category.
    return (
      moved && {
        kind: "sort-products",
        categoryId: own,
        products: mergeShownOrder(products.filter(isOwn), moved.filter(isOwn)),
      }
    );
  }

  if (dragged.kind === "subcategory") {
    const card = cards.find(({ category }) => category.id === dragged.cardId);
    const siblings = categories.filter(({ parentId }) => parentId === dragged.cardId);
    return card && reorderSiblings(card.children, dragged.id, over.id, siblings);
  }

  // The cards are the categories of the top, or all the subcategories of the restaurant.
  const all = new Set(categories.map(({ id }) => id));
  const isBelow = ({ parentId }: AdminCategory) => parentId !== null && all.has(parentId);
  const first = cards[0]?.category;
  const siblings = categories.filter((category) => first && isBelow(category) === isBelow(first));
  return reorderSiblings(cards, dragged.id, over.id, siblings);
}
