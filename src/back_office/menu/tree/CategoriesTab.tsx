import { DndContext, DragOverlay } from "@dnd-kit/core";
import { type ComponentType, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { BulkActionBar } from "@/back_office/shared/selection/BulkActionBar";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { shortAmount, tr } from "@/i18n";
import { cn, ds, EmptyState, ErrorRetry, PageBody, POSButton } from "@/ui/kit";
import { useLatestActions } from "@/ui/page/useLatestActions";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { useCatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import { PriceDraftBar } from "../../shared/prices/PriceField";
import { FloatingBars } from "../../shared/selection/FloatingBars";
import { useSelection } from "../../shared/selection/useSelection";
import { useProductEditor } from "../products/useProductEditor";
import { useProductPrices } from "../products/useProductPrices";
import { AddKindChooser } from "./AddKindChooser";
import { categoryTree, treeVariantFlags, type TreeVariant } from "./categoryTree";
import { MenuEmptyState } from "./MenuEmptyState";
import { MoveToCategoryDialog } from "./MoveToCategoryDialog";
import { PostCreateSuggestion } from "./PostCreateSuggestion";
import { TemplatePickerModal } from "./templates/TemplatePickerModal";
import { TreeCategoryCard } from "./TreeCategoryCard";
import type { TreeItem } from "./treeDrag";
import { TreeSortables } from "./TreeDraggable";
import { OverviewMenuHeader, TreeToolbar } from "./TreeHeader";
import type { TreeActions, TreeView } from "./treeParts";
import { useCategoryEditor } from "./useCategoryEditor";
import { useTreeBulkActions } from "./useTreeBulkActions";
import { useTreeDragAndDrop } from "./useTreeDragAndDrop";
import { useTreeExpansion } from "./useTreeExpansion";

const DROP_ANIMATION = { duration: 180, easing: "cubic-bezier(0.25, 1, 0.5, 1)" };

const DragProductPreview = ({ product }: { product: AdminProduct }) => (
  <div className="flex h-14 items-center gap-3 rounded-md border border-border bg-surface px-3 text-sm font-semibold shadow-float">
    {product.image && <img src={product.image} alt="" className="size-10 rounded-sm object-cover" />}
    <span className="min-w-0 flex-1 truncate">{product.name}</span>
    <span className="tabular-nums">{shortAmount(product.price)}</span>
  </div>
);

/** The categories of the restaurant with what is in them. */
export function CategoriesTab({ variant }: { variant: TreeVariant }) {
  const lists = useCatalogueLists(tr("Erreur chargement menu"));
  const { categories, products, menus, status, reload } = lists;
  const { showsInlineProducts } = treeVariantFlags(variant);
  const filterMenuId = useStore(menuAdminUiStore, (state) => state.filterMenuId);
  const search = useDeferredValue(useStore(menuAdminUiStore, (state) => state.search));
  const isOrganizing = useStore(menuAdminUiStore, (state) => state.organizeMode);
  const createIntent = useStore(menuAdminUiStore, (state) => state.createIntent);
  const tree = useMemo(
    () => categoryTree({ variant, categories, products, menus, filterMenuId, search }),
    [variant, categories, products, menus, filterMenuId, search],
  );
  const { cards, selectedMenu } = tree;

  const { confirm, confirmChoice, dialog } = useAdminConfirm();
  const [suggestion, setSuggestion] = useState<AdminProduct>();
  const editor = useProductEditor(lists, selectedMenu, confirmChoice, (created) => {
    if (created.optionGroups.length === 0) setSuggestion(created);
  });
  const categoryEditor = useCategoryEditor(lists, selectedMenu, variant === "children-only");
  const expansion = useTreeExpansion(cards, search);
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // All categories stay, and what was found may be in the last one.
    if (search.trim() === "") return;
    const found = body.current?.querySelector('section [aria-expanded="true"]');
    found?.closest("section")?.scrollIntoView?.({ block: "nearest" });
  }, [search, status]);
  const drag = useTreeDragAndDrop(lists, cards);
  const [isChoosingKind, setChoosingKind] = useState(false);
  const [showsTemplates, setShowsTemplates] = useState(false);
  const [moved, setMoved] = useState<AdminProduct>();
  const selection = useSelection();
  const drafts = useProductPrices(lists, selectedMenu, tr("Erreur modification prix"));
  const bulk = useTreeBulkActions({
    selected: selection.ids,
    products,
    menu: selectedMenu,
    confirm,
    onDone: () => {
      selection.clear();
      void reload();
    },
  });

  // One panel at a time: each opens in the place of the other.
  const showCategory = (open: () => void) =>
    guardedNavigate(() => {
      editor.close();
      open();
    });
  const showProduct = (open: () => void) =>
    guardedNavigate(() => {
      categoryEditor.close();
      open();
    });
  const actions = useLatestActions<TreeActions>({
    openCategory: (category: AdminCategory) => showCategory(() => categoryEditor.open(category)),
    deleteCategory: categoryEditor.askDelete,
    addSubcategory: (parentId: string) => showCategory(() => categoryEditor.openNew(parentId)),
    // A menu price is no price of the product's own.
    openProduct: (product: AdminProduct) =>
      showProduct(() => editor.open(products.find(({ id }) => id === product.id) ?? product)),
    addProduct: (categoryId: string) => showProduct(() => editor.openNew(categoryId)),
    askMove: setMoved,
    select: selection.toggle,
    selectAll: selection.add,
    toggleExpanded: expansion.toggleExpanded,
    start: drafts.start,
    set: drafts.set,
    cancel: drafts.cancel,
  });

  const answeredKind = { overview: undefined, "parents-only": "category", "children-only": "subcategory" }[variant];
  const { openNew } = useLatestActions({ openNew: () => showCategory(() => categoryEditor.openNew()) });
  useEffect(() => {
    // With one main category, a new subcategory stands below it.
    if (!createIntent || createIntent.kind !== answeredKind || status === "loading") return;
    menuAdminUiStore.getState().clearCreateIntent(createIntent.id);
    openNew();
  }, [createIntent, answeredKind, status, openNew]);

  const dragged =
    drag.activeDrag?.kind === "product" ? products.find(({ id }) => id === drag.activeDrag?.id) : undefined;
  const view: TreeView = {
    variant,
    actions,
    isOrganizing,
    selectedIds: selection.ids,
    priceText: drafts.textOf,
    expanded: expansion.expanded,
    activeDrag: drag.activeDrag,
    draggedFromId: dragged?.categoryId,
    hoverCategoryId: drag.hoverCategoryId,
  };

  const content = () => {
    if (status === "loading") return <PlaceholderRows count={3} />;
    if (status === "failed") return <ErrorRetry onRetry={() => void reload()} />;
    if (cards.length === 0)
      return (
        <TreeEmptyState
          variant={variant}
          menuId={selectedMenu?.id}
          onCreateCategory={openNew}
          onUseTemplate={() => setShowsTemplates(true)}
        />
      );

    return (
      <DndContext {...drag.context}>
        <TreeSortables
          items={cards.map(({ category }): TreeItem => ({ kind: "card", id: category.id }))}
          isActive={isOrganizing}
        >
          {cards.map((node) => (
            <TreeCategoryCard key={node.category.id} node={node} view={view} />
          ))}
        </TreeSortables>
        {showsInlineProducts && (
          <DragOverlay dropAnimation={DROP_ANIMATION}>
            {dragged && <DragProductPreview product={dragged} />}
          </DragOverlay>
        )}
      </DndContext>
    );
  };

  return (
    <>
      <div className="relative flex min-w-0 flex-1 flex-col">
        <PageBody ref={body} className="@container scroll-pb-36 pb-36">
          {variant === "overview" && status !== "failed" && <OverviewMenuHeader menus={menus} tree={tree} />}
          <TreeToolbar
            canExpand={
              status === "ready" &&
              (showsInlineProducts ? cards.length > 0 : cards.some(({ children }) => children.length > 0))
            }
            allExpanded={expansion.allExpanded}
            onToggleAll={expansion.toggleAllExpanded}
            onAdd={() => setChoosingKind(true)}
          />
          {content()}
        </PageBody>
        {showsInlineProducts && (
          <FloatingBars>
            <PriceDraftBar drafts={drafts} />
            <BulkActionBar count={selection.ids.size} {...bulk} onClear={selection.clear} />
          </FloatingBars>
        )}
        {suggestion && (
          <PostCreateSuggestion
            product={suggestion}
            onClose={() => setSuggestion(undefined)}
            onAddOptions={() => {
              setSuggestion(undefined);
              showProduct(() => editor.open(suggestion));
            }}
            onCreateAnother={() => {
              setSuggestion(undefined);
              showProduct(() => editor.openNew());
            }}
          />
        )}
      </div>
      {editor.panel ?? categoryEditor.panel}
      {categoryEditor.dialog}
      {isChoosingKind && <AddKindChooser onClose={() => setChoosingKind(false)} />}
      {moved && (
        <MoveToCategoryDialog
          product={moved}
          categories={categories}
          onMove={(categoryId) => void drag.handleMoveProductToCategory(moved.id, categoryId)}
          onClose={() => setMoved(undefined)}
        />
      )}
      {showsTemplates && (
        <TemplatePickerModal
          onClose={() => setShowsTemplates(false)}
          onDone={() => {
            setShowsTemplates(false);
            void reload();
          }}
        />
      )}
      {dialog}
    </>
  );
}

interface TreeEmptyStateProps {
  variant: TreeVariant;
  menuId: string | undefined;
  onCreateCategory: () => void;
  onUseTemplate: () => void;
}

function TreeEmptyState({ variant, menuId, onCreateCategory, onUseTemplate }: TreeEmptyStateProps) {
  if (variant === "children-only")
    return (
      <EmptyState
        title={tr("Aucune sous-categorie")}
        description={tr('Cliquez sur "+ Sous-categorie" pour en creer une.')}
      />
    );
  if (variant !== "overview" || !menuId)
    return <MenuEmptyState onCreateCategory={onCreateCategory} onUseTemplate={onUseTemplate} />;

  return (
    <section className={cn(ds.card, "mx-auto flex w-full max-w-lg flex-col items-center gap-3 p-8 text-center")}>
      <h2 className={ds.text.dialogTitle}>{tr("Selectionner des categories - articles")}</h2>
      <p className="text-muted">{tr("Ajoutez des categories ou des articles a ce menu pour les afficher ici.")}</p>
      <POSButton variant="action" onClick={() => menuAdminUiStore.getState().requestEditMenu(menuId)}>
        {tr("Selectionner")}
      </POSButton>
    </section>
  );
}

/** The tab of one place in the menu page. */
export const treeTab = (variant: TreeVariant): ComponentType => {
  const TreeTab = () => <CategoriesTab variant={variant} />;
  return TreeTab;
};
