import {
  closestCenter,
  type CollisionDetection,
  type DragEndEvent,
  type DragOverEvent,
  type DragStartEvent,
  MouseSensor,
  pointerWithin,
  TouchSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { useState } from "react";
import { reorderCategories } from "@/back_office/shared/catalogue/categories";
import { reorderCategoryProducts, updateProduct } from "@/back_office/shared/catalogue/products";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { mergeShownOrder } from "@/back_office/shared/SortableList";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { dragWords } from "@/ui/page/dragWords";
import type { CatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import type { TreeNode } from "./categoryTree";
import { dropTargetCategoryId, readDrop, type TreeDrop, type TreeItem } from "./treeDrag";

const itemOf = (entry: { data: { current?: unknown } } | null | undefined) =>
  entry?.data.current as TreeItem | undefined;

/** Only what the dragged thing may be dropped on; of several under the finger, the smallest. */
const collisionDetection: CollisionDetection = (args) => {
  const dragged = itemOf(args.active);

  const isTarget = (over: TreeItem | undefined) => {
    if (!dragged || !over) return false;
    if (dragged.kind === "card") return over.kind === "card";
    if (dragged.kind === "product") return true;
    return over.kind === "subcategory" && dragged.kind === "subcategory" && over.cardId === dragged.cardId;
  };

  const targets = {
    ...args,
    droppableContainers: args.droppableContainers.filter((container) => isTarget(itemOf(container))),
  };

  if (dragged?.kind !== "product") return closestCenter(targets);

  const area = (id: string | number) => {
    const { width = 0, height = 0 } = args.droppableRects.get(id) ?? {};
    return width * height;
  };

  return pointerWithin(targets).sort((a, b) => area(a.id) - area(b.id));
};

/** Saves are few and short, but two may overlap: the indicator stays until the last has ended. */
let saves = 0;

async function whileSaving(work: () => Promise<unknown>): Promise<void> {
  const { setReordering } = menuAdminUiStore.getState();
  saves += 1;
  setReordering(true);

  try {
    await work();
  } finally {
    saves -= 1;
    if (saves === 0) setReordering(false);
  }
}

/** Categories, subcategories and products in the order and the place to which people drag them. */
export function useTreeDragAndDrop(lists: CatalogueLists, cards: readonly TreeNode[]) {
  const { products, categories, reload, setProducts, setCategories } = lists;
  const [activeDrag, setActiveDrag] = useState<TreeItem>();
  const [hoverCategoryId, setHoverCategoryId] = useState<string>();
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 6 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 200, tolerance: 5 } }),
  );

  const run = async (work: () => Promise<unknown>, failure: string) => {
    try {
      await whileSaving(work);
    } catch {
      toast(failure, "error");
      void reload();
    }
  };

  const handleMoveProductToCategory = async (productId: string, categoryId: string) => {
    const product = products.find(({ id }) => id === productId);
    if (!product || product.categoryId === categoryId) return;

    const category = categories.find(({ id }) => id === categoryId);
    // Behind those that are there, as the server puts it.
    setProducts((all) => [
      ...all.filter(({ id }) => id !== productId),
      { ...product, categoryId, category: category ? { id: category.id, name: category.name } : null },
    ]);
    await run(async () => {
      await updateProduct(productId, { categoryId });
      toast(tr("Article deplace vers {{p0}}", { p0: category?.name ?? tr("autre categorie") }), "success");
    }, tr("Erreur deplacement"));
  };

  const apply = async (drop: TreeDrop) => {
    if (drop.kind === "move") return handleMoveProductToCategory(drop.productId, drop.categoryId);

    if (drop.kind === "sort-products") {
      setProducts((all) => mergeShownOrder(all, drop.products));

      return run(
        () =>
          reorderCategoryProducts(
            drop.categoryId,
            drop.products.map(({ id }) => id),
          ),
        tr("Erreur reorder"),
      );
    }

    setCategories((all) => mergeShownOrder(all, drop.categories));

    return run(async () => {
      await reorderCategories(drop.categories.map(({ id }) => id));
      await reload();
    }, tr("Erreur reordonnement"));
  };

  const resetDrag = () => {
    setActiveDrag(undefined);
    setHoverCategoryId(undefined);
  };

  return {
    activeDrag,
    hoverCategoryId,
    handleMoveProductToCategory,
    context: {
      accessibility: dragWords((thing) => {
        const item = itemOf(thing);
        return (item?.kind === "product" ? products : categories).find(({ id }) => id === item?.id)?.name;
      }),
      sensors,
      collisionDetection,
      onDragStart: ({ active }: DragStartEvent) => setActiveDrag(itemOf(active)),
      onDragOver: ({ active, over }: DragOverEvent) => {
        const dragged = itemOf(active);
        setHoverCategoryId(dragged && dropTargetCategoryId(dragged, itemOf(over), products));
      },
      onDragCancel: resetDrag,
      onDragEnd: ({ active, over }: DragEndEvent) => {
        resetDrag();
        const dragged = itemOf(active);
        const target = itemOf(over);
        const drop = dragged && target && readDrop(dragged, target, { cards, products, categories });
        if (drop) void apply(drop);
      },
    },
  };
}
