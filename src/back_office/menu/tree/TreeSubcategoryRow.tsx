import { useDroppable } from "@dnd-kit/core";
import { ChevronRight, Pencil, Trash2 } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { sharedOptionGroups, treeVariantFlags, type TreeNode } from "./categoryTree";
import { OptionGroupChips } from "./OptionGroupChips";
import { dragId, type TreeItem } from "./treeDrag";
import { CategoryDropZone, TreeDraggable } from "./TreeDraggable";
import type { TreeView } from "./treeParts";
import { TreeProducts } from "./TreeProducts";

/** The whole row takes a product that is let go over it. */
export function useProductTarget(categoryId: string) {
  const item: TreeItem = { kind: "zone", id: categoryId };
  return useDroppable({ id: `row:${dragId(item)}`, data: item }).setNodeRef;
}

export function TreeSubcategoryRow({ node, cardId, view }: { node: TreeNode; cardId: string; view: TreeView }) {
  const { category, products } = node;
  const { actions } = view;
  const { showsInlineProducts } = treeVariantFlags(view.variant);
  const isExpanded = view.expanded.has(category.id);
  const target = useProductTarget(category.id);

  return (
    <TreeDraggable
      item={{ kind: "subcategory", id: category.id, cardId }}
      name={category.name}
      isActive={view.isOrganizing}
      className="border-t border-border"
    >
      {(grip) => (
        <div
          ref={target}
          className={cn(view.hoverCategoryId === category.id && "bg-action/12", !category.active && "dimmed")}
        >
          <div className="flex min-h-14 items-center gap-1 pe-1">
            {grip}
            {showsInlineProducts && (
              <button
                type="button"
                aria-expanded={isExpanded}
                aria-label={`${isExpanded ? tr("Replier") : tr("Deplier")} ${category.name}`}
                onClick={() => actions.toggleExpanded(category.id)}
                className={ds.iconButton}
              >
                <ChevronRight aria-hidden size={18} className={cn("transition-transform", isExpanded && "rotate-90")} />
              </button>
            )}
            <button
              type="button"
              onClick={() => actions.openCategory(category)}
              className="focus-halo flex min-h-14 min-w-0 flex-1 items-center gap-3 rounded-sm text-start first:ps-4"
            >
              {category.image && <CategoryImage url={category.image} />}
              <span className="min-w-0 flex-1">
                <span className="block break-words text-sm font-semibold">{category.name}</span>
                <span className="block text-xs text-muted">
                  {showsInlineProducts
                    ? trPlural(products.length, "{{n}} article", "{{n}} articles")
                    : tr("Sous-categorie")}
                </span>
              </span>
              <OptionGroupChips groups={sharedOptionGroups(products)} />
            </button>
            <button
              type="button"
              title={tr("Modifier la sous-categorie")}
              aria-label={`${tr("Modifier la sous-categorie")} ${category.name}`}
              onClick={() => actions.openCategory(category)}
              className={ds.iconButton}
            >
              <Pencil aria-hidden size={18} />
            </button>
            <button
              type="button"
              title={tr("Supprimer la sous-categorie")}
              aria-label={`${tr("Supprimer la sous-categorie")} ${category.name}`}
              onClick={() => actions.deleteCategory(category)}
              className={cn(ds.iconButton, "max-sm:hidden")}
            >
              <Trash2 aria-hidden size={18} />
            </button>
          </div>
          {isExpanded && showsInlineProducts && (
            <div className="ms-6 border-s border-border">
              {view.activeDrag?.kind === "product" && products.length === 0 && (
                <CategoryDropZone categoryId={category.id} isCompact />
              )}
              <TreeProducts node={node} view={view} />
            </div>
          )}
        </div>
      )}
    </TreeDraggable>
  );
}

/** A picture that cannot be loaded is left out. */
export const CategoryImage = ({ url }: { url: string }) => (
  <img
    src={url}
    alt=""
    loading="lazy"
    onError={(event) => {
      event.currentTarget.hidden = true;
    }}
    className="size-10 shrink-0 rounded-sm bg-white object-cover"
  />
);
