import { ADMIN_CACHES, readAdminCache } from "@/back_office/shared/catalogue/adminCache";
import { fetchCategories } from "@/back_office/shared/catalogue/categories";
import {
  DEFAULT_MENU_SETTINGS,
  fetchMenuSettings,
  type MenuSettings,
} from "@/back_office/shared/catalogue/menuSettings";
import { fetchAdminProducts } from "@/back_office/shared/catalogue/products";
import { type AdminCategory, everyCategory } from "@/back_office/shared/catalogue/records";
import { foldText } from "@/core/lib/text";
import { owesNoVat } from "@/pricing/vatCountries";
import { sharedVatRate } from "../editor/useProductForm";

/** What is on the menu already, by name: an import that is repeated adds what is missing and nothing else. */
export interface CatalogueIndex {
  categoryId: (name: string) => string | undefined;
  addCategory: (category: Pick<AdminCategory, "id" | "name">) => void;
  hasProduct: (categoryId: string, name: string) => boolean;
  addProduct: (categoryId: string, name: string) => void;
  /** At which all articles of that category were taxed when the menu was read. */
  sharedVatRate: (category: string) => number | undefined;
  settings: MenuSettings;
}

const byName = (name: string) => name.trim().toLowerCase();

export async function indexCatalogue(): Promise<CatalogueIndex> {
  const [categories, products, settings] = await Promise.all([
    fetchCategories(),
    fetchAdminProducts(),
    fetchMenuSettings().catch(() => readAdminCache<MenuSettings>(ADMIN_CACHES.menuSettings, DEFAULT_MENU_SETTINGS)),
  ]);
  const everyOne = everyCategory(categories);
  const ids = new Map(everyOne.map(({ id, name }) => [byName(name), id]));
  // The back end tells names apart in the same way.
  const productKey = (categoryId: string, name: string) => `${categoryId}/${foldText(name.trim())}`;
  const known = new Set(products.map(({ categoryId, name }) => productKey(categoryId, name)));

  return {
    settings,
    categoryId: (name) => ids.get(byName(name)),
    addCategory: ({ id, name }) => void ids.set(byName(name), id),
    hasProduct: (categoryId, name) => known.has(productKey(categoryId, name)),
    addProduct: (categoryId, name) => void known.add(productKey(categoryId, name)),
    sharedVatRate: (name) => {
      const id = ids.get(byName(name));
      return id === undefined || owesNoVat(settings) ? undefined : sharedVatRate(id, products, everyOne);
    },
  };
}
