import { useMemo } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { fetchMenu } from "@/core/menu/menuService";
import { authStore } from "@/core/session/authStore";
import {
  type FlatCategory,
  type FlatProduct,
  flattenMenuCategories,
  flattenMenuProducts,
} from "@/settings/printers/menuLists";
import { useLoaded } from "@/ui/page/useLoaded";
import { type CategoryIndex, categoryChainIndex } from "./model/categoryIndex";

export interface PrinterMenu {
  categories: readonly FlatCategory[];
  products: readonly FlatProduct[];
  index: CategoryIndex;
  /** Without the menu nobody can say what prints where. */
  hasFailed: boolean;
  reload: () => void;
}

async function load(restaurantId: string) {
  if (!restaurantId) return [];

  try {
    return await fetchMenu(restaurantId);
  } catch (error) {
    reportError("PrinterSection:fetchMenu", error);
    throw error;
  }
}

/** The menu as the zones divide it among themselves. */
export function usePrinterMenu(): PrinterMenu {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId ?? "");
  const { value: menu, error, reload } = useLoaded(restaurantId, () => load(restaurantId));

  return useMemo(() => {
    const categories = flattenMenuCategories(menu ?? []);
    const products = flattenMenuProducts(menu ?? []);

    return {
      categories,
      products,
      index: categoryChainIndex(categories, products),
      hasFailed: Boolean(error) && !menu,
      reload,
    };
  }, [menu, error, reload]);
}
