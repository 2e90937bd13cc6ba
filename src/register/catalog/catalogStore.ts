import { createStore } from "zustand/vanilla";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { isProductAvailable } from "@/core/menu/availability";
import type { Combo, MenuCategory, Product } from "@/core/menu/menu";
import { readCombosCache, readMenuCache } from "@/core/menu/menuCaches";
import { fetchCombos, fetchMenu } from "@/core/menu/menuService";
import { notifStore } from "@/core/notify/notifStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { setCategoryIndex, setFormulaExcludedProducts, setGroupCategoryIndex } from "@/pricing/catalogIndexes";
import { buildCategoryAncestryIndex, collectDiscountedProductIds } from "@/pricing/formulas";
import { buildCategoryIndex } from "@/pricing/groupDiscount";
import { type Menu, menuPriceOverrides, menusInForce } from "@/pricing/menuSelection";
import { indexCatalogProducts } from "../options/catalogProducts";
import { flattenCatalogItems } from "./catalogHelpers";
import { fetchMenus, readMenusCache } from "./menus";
import { type ActiveOffer, fetchActiveOffers } from "./offers";

interface CatalogData {
  /** The menu as loaded: neither narrowed nor repriced by timed menus. */
  categories: MenuCategory[];
  /** Every loaded product by id. */
  menuItemById: ReadonlyMap<string, Product>;
  combos: Combo[];
  offers: ActiveOffer[];
  menus: Menu[];
  /** The timed menus in force now, and the prices they set. */
  activeMenus: Menu[];
  menuPrices: ReadonlyMap<string, number>;
}

interface CatalogState extends CatalogData {
  isLoading: boolean;
  loadError: boolean;
  /** `silent` leaves what is shown in place meanwhile. */
  loadMenu: (options?: { silent?: boolean }) => Promise<void>;
  /** Menus come and go by the clock, and so do dishes that are off sale until a certain time. */
  tick: () => void;
}

const EMPTY: Readonly<CatalogData> = {
  categories: [],
  menuItemById: new Map(),
  combos: [],
  offers: [],
  menus: [],
  activeMenus: [],
  menuPrices: new Map(),
};

const inForce = (menus: readonly Menu[]): Pick<CatalogData, "activeMenus" | "menuPrices"> => {
  // By the restaurant's clock, as the server charges: a till set to another zone could sell nothing at a menu's price.
  const activeMenus = menusInForce(menus, currentTime(), businessStore.getState().timeZone);
  return { activeMenus, menuPrices: menuPriceOverrides(activeMenus) };
};

/** The prices read the menu through these. */
function indexMenu(categories: readonly MenuCategory[]): void {
  setGroupCategoryIndex(buildCategoryIndex(categories));
  setCategoryIndex(buildCategoryAncestryIndex(categories));
  setFormulaExcludedProducts(collectDiscountedProductIds(categories));
  indexCatalogProducts(categories);
}

/** These products as new ones: whoever shows the menu looks at them again. */
const renewed = (categories: readonly MenuCategory[], isNew: (item: Product) => boolean): MenuCategory[] =>
  categories.map(({ items, children, ...category }) => ({
    ...category,
    items: items.map((item) => (isNew(item) ? { ...item } : item)),
    ...(children ? { children: renewed(children, isNew) } : {}),
  }));

/** Everything the register sells. It outlives the register page, which therefore opens with its products in place. */
export const catalogStore = createStore<CatalogState>()((set, get) => {
  let lastStarted = 0;
  let lastApplied = 0;
  let lastTick = currentTime();

  const receive = (categories: MenuCategory[], combos: Combo[], offers: ActiveOffer[], menus: Menu[]) => {
    // Most refreshes bring the same menu: its indexes, prices and tiles stand.
    if (categories !== get().categories) {
      indexMenu(categories);
      set({ categories, menuItemById: new Map(flattenCatalogItems(categories).map((item) => [item.id, item])) });
    }

    set({ combos, offers, menus, ...inForce(menus) });
  };

  /** The last menu received is there at once; the one on its way replaces it. */
  const showLastKnown = (restaurantId: string) => {
    const categories = readMenuCache(restaurantId);
    if (!categories?.length) return;
    receive(categories, readCombosCache(restaurantId) ?? [], [], readMenusCache());
    set({ isLoading: false });
  };

  return {
    ...EMPTY,
    isLoading: true,
    loadError: false,

    loadMenu: async ({ silent = false } = {}) => {
      const restaurantId = signedInRestaurant();

      if (!restaurantId) {
        set({ ...EMPTY, isLoading: false, loadError: true });
        return;
      }

      const load = ++lastStarted;
      const isOutdated = () => load < lastApplied || restaurantId !== signedInRestaurant();
      set(silent ? { loadError: false } : { isLoading: true, loadError: false });
      if (get().categories.length === 0) showLastKnown(restaurantId);

      try {
        const answers = await Promise.all([
          fetchMenu(restaurantId),
          fetchCombos(restaurantId),
          fetchActiveOffers(get().offers),
          fetchMenus(),
        ]);

        // A slow answer must neither undo a newer one nor put another restaurant's products on sale.
        if (isOutdated()) return;
        lastApplied = load;
        receive(...answers);
      } catch (error) {
        if (isOutdated()) return;
        reportError("ManualOrderPage:loadMenu", error);
        notifStore.getState().addNotif(tr("Erreur de chargement du menu"), "error");
        set({ loadError: true });
      } finally {
        if (restaurantId === signedInRestaurant()) set({ isLoading: false });
      }
    },

    tick: () => {
      const { categories, menuItemById, combos, offers, menus, activeMenus } = get();
      const [before, now] = [lastTick, currentTime()];
      lastTick = now;
      // The server says nothing when their time has come, and the same menu draws no tile again.
      const isBack = (item: Product) => isProductAvailable(item, now) && !isProductAvailable(item, before);
      if ([...menuItemById.values()].some(isBack)) receive(renewed(categories, isBack), combos, offers, menus);

      const next = inForce(menus);
      const isSame =
        next.activeMenus.length === activeMenus.length &&
        next.activeMenus.every((menu, index) => menu === activeMenus[index]);

      if (!isSame) set(next);
    },
  };
});

onLogout(() => {
  indexMenu([]);
  catalogStore.setState({ ...EMPTY, isLoading: true, loadError: false });
});
