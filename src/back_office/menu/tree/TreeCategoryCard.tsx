import { ChevronDown, FolderPlus, Pencil, SquareCheckBig, Trash2 } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { productsUnder, sharedOptionGroups, treeVariantFlags, type TreeNode } from "./categoryTree";
import { OptionGroupChips } from "./OptionGroupChips";
import type { TreeItem } from "./treeDrag";
import { CategoryDropZone, TreeDraggable, TreeSortables } from "./TreeDraggable";
import type { TreeView } from "./treeParts";
import { addLine, TreeProducts } from "./TreeProducts";
import { CategoryImage, TreeSubcategoryRow, useProductTarget } from "./TreeSubcategoryRow";

/** "12 articles", as a French text with its ending. */
export const articleCount = (count: number): string =>
  tr("{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" });

function CardHeader({
  node,
  view,
  canExpand,
  isExpanded,
}: {
  node: TreeNode;
  view: TreeView;
  canExpand: boolean;
  isExpanded: boolean;
}) {
  const { category, children } = node;
  const { actions } = view;
  const { showsInlineProducts } = treeVariantFlags(view.variant);
  const under = productsUnder(node);
  const expandLabel = isExpanded ? tr("Replier la categorie") : tr("Deplier la categorie");

  return (
    <>
      <button
        type="button"
        onClick={() => {
          actions.openCategory(category);
          if (canExpand && !isExpanded) actions.toggleExpanded(category.id);
        }}
        className="focus-halo flex min-h-16 min-w-0 flex-1 items-center gap-3 rounded-md ps-3 text-start"
      >
        {category.image && <CategoryImage url={category.image} />}
        <span className="min-w-0 flex-1">
          <span className="block break-words font-semibold">{category.name}</span>
          <span className="block text-xs text-muted">
            {showsInlineProducts
              ? articleCount(under.length)
              : trPlural(children.length, "{{n}} sous-catégorie", "{{n}} sous-catégories")}
          </span>
        </span>
        {showsInlineProducts && <OptionGroupChips groups={sharedOptionGroups(under)} />}
      </button>
      {showsInlineProducts && under.length > 0 && (
        <button
          type="button"
          title={tr("Selectionner les articles")}
          aria-label={`${tr("Selectionner les articles")} : ${category.name}`}
          onClick={() => actions.selectAll(under.map(({ id }) => id))}
          className={cn(ds.iconButton, "max-sm:hidden")}
        >
          <SquareCheckBig aria-hidden size={18} />
        </button>
      )}
      <button
        type="button"
        title={tr("Modifier la categorie")}
        aria-label={`${tr("Modifier la categorie")} ${category.name}`}
        onClick={() => actions.openCategory(category)}
        className={ds.iconButton}
      >
        <Pencil aria-hidden size={18} />
      </button>
      <button
        type="button"
        title={tr("Supprimer la categorie")}
        aria-label={`${tr("Supprimer la categorie")} ${category.name}`}
        onClick={() => actions.deleteCategory(category)}
        className={cn(ds.iconButton, "max-sm:hidden")}
      >
        <Trash2 aria-hidden size={18} />
      </button>
      {canExpand && (
        <button
          type="button"
          title={expandLabel}
          aria-label={`${expandLabel} ${category.name}`}
          aria-expanded={isExpanded}
          onClick={() => actions.toggleExpanded(category.id)}
          className={ds.iconButton}
        >
          <ChevronDown aria-hidden size={20} className={cn("transition-transform", isExpanded && "rotate-180")} />
        </button>
      )}
    </>
  );
}

export function TreeCategoryCard({ node, view }: { node: TreeNode; view: TreeView }) {
  const { category, children } = node;
  const { showsInlineProducts, allowsInlineSubcategoryCreation } = treeVariantFlags(view.variant);
  const canExpand = showsInlineProducts || allowsInlineSubcategoryCreation || children.length > 0;
  const isExpanded = canExpand && view.expanded.has(category.id);
  const takesProduct = view.activeDrag?.kind === "product" && view.draggedFromId !== category.id;
  const target = useProductTarget(category.id);
  const items = children.map((child): TreeItem => ({
    kind: "subcategory",
    id: child.category.id,
    cardId: category.id,
  }));

  return (
    <TreeDraggable
      item={{ kind: "card", id: category.id }}
      name={category.name}
      isActive={view.isOrganizing}
      className="shrink-0"
    >
      {(grip) => (
        <section
          aria-label={category.name}
          className={cn(
            "overflow-hidden rounded-lg border bg-surface",
            view.hoverCategoryId === category.id
              ? "border-action-text bg-action/8 ring-2 ring-action/40"
              : "border-border",
            !category.active && "dimmed",
          )}
        >
          <div ref={target} className="flex min-h-16 items-center gap-1 pe-1">
            {grip}
            <CardHeader node={node} view={view} canExpand={canExpand} isExpanded={isExpanded} />
          </div>
          {!isExpanded && takesProduct && <CategoryDropZone categoryId={category.id} isCompact />}
          {isExpanded && (
            <>
              <TreeSortables items={items} isActive={view.isOrganizing}>
                {children.map((child) => (
                  <TreeSubcategoryRow key={child.category.id} node={child} cardId={category.id} view={view} />
                ))}
              </TreeSortables>
              {allowsInlineSubcategoryCreation && (
                <button type="button" onClick={() => view.actions.addSubcategory(category.id)} className={addLine}>
                  <FolderPlus aria-hidden size={16} />
                  {tr("Ajouter une sous-categorie")}
                </button>
              )}
              {showsInlineProducts && <TreeProducts node={node} view={view} />}
              {takesProduct && <CategoryDropZone categoryId={category.id} />}
            </>
          )}
        </section>
      )}
    </TreeDraggable>
  );
}
