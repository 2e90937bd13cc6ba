import { ImagePlus, Plus } from "lucide-react";
import { useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { deleteProduct, reorderCategoryProducts } from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { LongList } from "@/back_office/shared/LongList";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { BulkActionBar } from "@/back_office/shared/selection/BulkActionBar";
import { SortableColumnHeader } from "@/back_office/shared/SortableColumnHeader";
import { mergeShownOrder, SortableItem, SortableList } from "@/back_office/shared/SortableList";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, ErrorRetry, HeadButton, PageBody, SegmentButton, SegmentedControl } from "@/ui/kit";
import { useLatestActions } from "@/ui/page/useLatestActions";
import { useMediaQuery } from "@/ui/page/useMediaQuery";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { useCatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import { BulkPhotoModal } from "../../shared/photos/BulkPhotoModal";
import { PriceDraftBar } from "../../shared/prices/PriceField";
import { FloatingBars } from "../../shared/selection/FloatingBars";
import { useSelection } from "../../shared/selection/useSelection";
import { deletionQuestion } from "../products/deletionQuestion";
import { NoSearchResults } from "../products/NoSearchResults";
import { useProductEditor } from "../products/useProductEditor";
import { useProductPrices } from "../products/useProductPrices";
import { ArticleFilters } from "./ArticleFilters";
import {
  filterProducts,
  nextSortState,
  productCountLabel,
  reorderGroupsByCategory,
  type Sort,
  type SortKey,
  sortProducts,
  type StatusFilter,
} from "./articleList";
import { type ArticleActions, ArticleRow, articleRowHeight } from "./ArticleRow";
import { useArticleBulkActions } from "./useArticleBulkActions";

const PRODUCT_STATUS_FILTERS: ReadonlyArray<readonly [StatusFilter, () => string]> = [
  ["all", () => tr("Tous statuts")],
  ["available", () => tr("Disponible")],
  ["unavailable", () => tr("Rupture")],
];

/** Every product of the restaurant, in one list. */
export function ArticlesTab() {
  const lists = useCatalogueLists(tr("Erreur chargement"));
  const { products, categories, menus, status, reload, setProducts } = lists;
  const { confirm, confirmChoice, dialog } = useAdminConfirm();
  const search = useStore(menuAdminUiStore, (state) => state.search);
  const createIntent = useStore(menuAdminUiStore, (state) => state.createIntent);
  const [filterMenuId, setFilterMenuId] = useState<string>();
  const [filterCatId, setFilterCatId] = useState<string>();
  const [filterStatus, setFilterStatus] = useState<StatusFilter>("all");
  const [sort, setSort] = useState<Sort>();
  const sortBy = (key: SortKey) => setSort(nextSortState(sort, key));
  const [showsPhotos, setShowsPhotos] = useState(false);
  const scroller = useRef<HTMLDivElement>(null);
  const isPhone = !useMediaQuery("(min-width: 48rem)");
  const selection = useSelection();
  const menu = menus.find(({ id }) => id === filterMenuId);
  const editor = useProductEditor(lists, menu, confirmChoice);
  const drafts = useProductPrices(lists, menu, tr("Erreur"));
  const bulk = useArticleBulkActions({
    selected: [...selection.ids],
    products,
    menu,
    confirm,
    onDone: () => {
      selection.clear();
      void reload();
    },
  });

  const { openNew, answerIntent } = useLatestActions({
    openNew: () => guardedNavigate(() => editor.openNew()),
    answerIntent: () => {
      // Asked for in the tree of one menu, the article is meant for that menu.
      setFilterMenuId(menuAdminUiStore.getState().filterMenuId ?? undefined);
      guardedNavigate(() => editor.openNew());
    },
  });

  useEffect(() => {
    if (createIntent?.kind !== "article") return;
    menuAdminUiStore.getState().clearCreateIntent(createIntent.id);
    answerIntent();
  }, [createIntent, answerIntent]);

  // The letters typed are shown at once, the list follows when there is time.
  const wanted = useDeferredValue(search);
  const shown = useMemo(
    () =>
      sortProducts(
        filterProducts({ products, categories, menus, filterMenuId, filterCatId, filterStatus, search: wanted }),
        categories,
        sort,
      ),
    [products, categories, menus, filterMenuId, filterCatId, filterStatus, wanted, sort],
  );

  /** The article with its own price, where the list shows that of a menu. */
  const own = (shownOne: AdminProduct) => products.find(({ id }) => id === shownOne.id) ?? shownOne;

  const reorder = async (moved: AdminProduct[]) => {
    if (!filterCatId) return;

    const before = reorderGroupsByCategory(products, categories, filterCatId);
    const next = mergeShownOrder(products, moved.map(own));
    setProducts(() => next);
    const changed = reorderGroupsByCategory(next, categories, filterCatId).filter(
      (group) =>
        !before.some(
          (known) => known.categoryId === group.categoryId && known.productIds.join() === group.productIds.join(),
        ),
    );

    try {
      await Promise.all(changed.map(({ categoryId, productIds }) => reorderCategoryProducts(categoryId, productIds)));
    } catch {
      toast(tr("Erreur reorder, rechargement"), "error");
      void reload();
    }
  };

  const remove = async ({ id }: AdminProduct) => {
    if (!(await confirm(tr("Supprimer"), menu ? deletionQuestion(1, menu) : tr("Supprimer cet article ?"), "danger")))
      return;

    try {
      await deleteProduct(id);
      if (editor.openedId === id) editor.close();
      toast(tr("Article supprime"), "success");
      void reload();
    } catch {
      toast(tr("Erreur"), "error");
    }
  };

  const actions = useLatestActions<ArticleActions>({
    open: (product: AdminProduct) => guardedNavigate(() => editor.open(own(product))),
    select: selection.toggle,
    remove,
    start: drafts.start,
    set: drafts.set,
    cancel: drafts.cancel,
  });
  const row = (product: AdminProduct, showsHappyHour = false) => (
    <ArticleRow
      product={product}
      isSelected={selection.ids.has(product.id)}
      isOpen={editor.openedId === product.id}
      priceText={drafts.textOf(product.id)}
      actions={actions}
      showsHappyHour={showsHappyHour}
    />
  );
  const canReorder = filterCatId !== undefined && search.trim() === "" && !sort;

  const list = () => {
    if (status === "loading") return <PlaceholderRows count={5} />;
    if (status === "failed") return <ErrorRetry onRetry={() => void reload()} />;
    if (shown.length === 0)
      return search.trim() ? (
        <NoSearchResults searchTerm={search} onClearSearch={() => menuAdminUiStore.getState().setSearch("")} />
      ) : (
        <EmptyState title={tr("Aucun article trouve")} />
      );

    return (
      <div>
        <div className="flex items-center gap-1 border-b border-border ps-11 md:gap-2">
          <SortableColumnHeader column="photo" label={tr("Photo")} sort={sort} onSort={sortBy} />
          <SortableColumnHeader column="name" label={tr("Nom")} sort={sort} onSort={sortBy} className="flex-1" />
          <span className="px-1 text-xs font-semibold tracking-wider text-muted uppercase @max-2xl:hidden">
            {tr("Statut")}
          </span>
          <SortableColumnHeader
            column="price"
            label={tr("Prix")}
            sort={sort}
            onSort={sortBy}
            className="min-w-20 justify-end pe-2 @xl:me-12 @2xl:me-37"
          />
        </div>
        {canReorder ? (
          <SortableList
            items={shown}
            onReorder={(moved) => void reorder(moved)}
            renderItem={(product) => <SortableItem id={product.id}>{row(product, true)}</SortableItem>}
          />
        ) : (
          <LongList
            items={shown}
            scroller={scroller}
            heightOf={() => articleRowHeight(isPhone)}
            renderRow={(product) => row(product)}
          />
        )}
      </div>
    );
  };

  const statusSwitch = (
    <SegmentedControl role="group" aria-label={tr("Statut")}>
      {PRODUCT_STATUS_FILTERS.map(([value, label]) => (
        <SegmentButton
          key={value}
          active={value === filterStatus}
          onClick={() => setFilterStatus(value)}
          className="h-9 px-3 text-sm"
        >
          {label()}
        </SegmentButton>
      ))}
    </SegmentedControl>
  );

  return (
    <>
      <div className="relative flex min-w-0 flex-1 flex-col">
        <PageBody ref={scroller} className="@container gap-1 pt-1 pb-36 md:pt-1">
          <div className="flex flex-wrap items-center justify-between gap-x-2">
            <h2 className={cn(ds.text.dialogTitle, "tabular-nums")}>
              {tr("Produits (")}
              {status === "ready" ? productCountLabel(search, shown.length, products.length) : "…"})
            </h2>
            <div className="flex flex-wrap items-center gap-2">
              {!isPhone && statusSwitch}
              <button
                type="button"
                title={tr("Photos en masse")}
                aria-label={tr("Photos en masse")}
                disabled={products.length === 0}
                onClick={() => guardedNavigate(() => setShowsPhotos(true))}
                className={cn(ds.iconButton, "border border-border max-sm:hidden")}
              >
                <ImagePlus aria-hidden size={18} />
              </button>
              <HeadButton icon={Plus} variant="action" onClick={openNew}>
                {tr("Nouveau produit")}
              </HeadButton>
            </div>
          </div>
          {status !== "failed" && (
            <ArticleFilters
              lead={isPhone && statusSwitch}
              products={products}
              categories={categories}
              menus={menus}
              categoryId={filterCatId}
              onCategory={setFilterCatId}
              menuId={filterMenuId}
              onMenu={setFilterMenuId}
            />
          )}
          {list()}
        </PageBody>
        <FloatingBars>
          <PriceDraftBar drafts={drafts} />
          <BulkActionBar count={selection.ids.size} {...bulk} onClear={selection.clear} />
        </FloatingBars>
      </div>
      {editor.panel}
      {showsPhotos && (
        <BulkPhotoModal products={products} onClose={() => setShowsPhotos(false)} onCompleted={() => void reload()} />
      )}
      {dialog}
    </>
  );
}
