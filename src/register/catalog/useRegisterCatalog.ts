import { useCallback, useMemo, useState } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { businessStore } from "@/core/business/businessStore";
import type { MenuCategory, Product } from "@/core/menu/menu";
import type { ServiceMode } from "@/core/orders/order";
import { activeMenuCategories } from "@/pricing/menuSelection";
import { priceCategoryTree } from "@/pricing/productPrice";
import { serviceModeStore } from "@/register/serviceModeStore";
import { useNextCustomer } from "../cart/serving";
import { activeChildCategories, type CatalogSection, categorySections, flattenCatalogItems } from "./catalogHelpers";
import { catalogStore } from "./catalogStore";
import {
  emptyCatalogMessage,
  getDisplayedCombos,
  getDisplayedItems,
  hasCatalogResults,
  leftOutHint,
} from "./displayedItems";
import { useCatalogRefresh } from "./useCatalogRefresh";
import { usePhotoTiles } from "./usePhotoTiles";
import { useSearched } from "./useSearched";
import { useTpeStatus } from "./useTpeStatus";

/** What sells now when it is served this way, narrowed to what the cashier looks at. */
export function useCatalogView(serviceMode: ServiceMode) {
  useCatalogRefresh();
  const { loadMenu, isLoading, loadError, categories, activeMenus, menuPrices, menuItemById, combos, offers } =
    useStore(
      catalogStore,
      useShallow(({ tick: _tick, menus: _menus, ...state }) => state),
    );
  const [search, setSearch] = useState("");
  const [chosen, setChosen] = useState<{ categoryId: string | null; subCategoryId: string | null }>({
    categoryId: null,
    subCategoryId: null,
  });

  const visibleCategories = useMemo(() => activeMenuCategories(categories, activeMenus), [categories, activeMenus]);
  const pricedVisibleCategories = useMemo(
    () => visibleCategories.map((category) => priceCategoryTree(category, serviceMode, menuPrices)),
    [visibleCategories, serviceMode, menuPrices],
  );
  const visibleMenuItems = useMemo(() => flattenCatalogItems(pricedVisibleCategories), [pricedVisibleCategories]);

  // A category that a timed menu takes away gives way to the first one.
  const isChosenVisible = visibleCategories.some((category) => category.id === chosen.categoryId);
  const activeCatId = isChosenVisible ? chosen.categoryId : (visibleCategories[0]?.id ?? null);
  const activeSubCatId = isChosenVisible ? chosen.subCategoryId : null;
  const activeCategory = pricedVisibleCategories.find((category) => category.id === activeCatId);

  const searched = useSearched(search);
  const displayedItems: Product[] = useMemo(
    () => getDisplayedItems({ search: searched, activeCategory, activeSubCatId, visibleMenuItems }),
    [searched, activeCategory, activeSubCatId, visibleMenuItems],
  );
  const displayedSubCats: Array<MenuCategory & { activeItemCount: number }> = useMemo(
    () => (searched === "" && !activeSubCatId ? activeChildCategories(activeCategory) : []),
    [searched, activeSubCatId, activeCategory],
  );
  const subCategorySections: CatalogSection[] = useMemo(() => categorySections(displayedSubCats), [displayedSubCats]);
  const hasCombos = useStore(businessStore, (state) => state.features.combos);
  const filteredCombos = useMemo(
    () => (hasCombos ? getDisplayedCombos({ combos, search: searched, activeCategory, activeSubCatId }) : []),
    [hasCombos, combos, searched, activeCategory, activeSubCatId],
  );

  return {
    loadMenu,
    isLoading,
    loadError,
    search,
    setSearch,
    activeCatId,
    setActiveCatId: (categoryId: string | null) => setChosen({ categoryId, subCategoryId: null }),
    activeSubCatId,
    setActiveSubCatId: (subCategoryId: string | null) => setChosen({ categoryId: activeCatId, subCategoryId }),
    combos,
    offers,
    visibleCategories,
    pricedVisibleCategories,
    activeCategory,
    menuItemById,
    displayedItems,
    showImages: usePhotoTiles(categories),
    displayedSubCats,
    subCategorySections,
    filteredCombos,
    hasCatalogResults: hasCatalogResults({
      displayedItemsCount: displayedItems.length,
      filteredCombosCount: filteredCombos.length,
      displayedSubCategoriesCount: displayedSubCats.length,
    }),
    emptyCatalogMessage: emptyCatalogMessage({ search, rawSearch: search }),
    leftOutHint: displayedItems.length === 0 ? leftOutHint(searched, categories, activeMenus) : undefined,
  };
}

/** What the register sells now. */
export function useRegisterCatalog() {
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const [tpeStatus, setTpeStatus] = useTpeStatus();
  const view = useCatalogView(serviceMode);
  const { setSearch } = view;

  // The next customer's order begins with the categories.
  useNextCustomer(useCallback(() => setSearch(""), [setSearch]));
  return { ...view, tpeStatus, setTpeStatus };
}
