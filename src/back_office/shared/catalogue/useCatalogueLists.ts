import { useCallback, useEffect, useRef, useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { fetchCategories } from "./categories";
import { fetchMenus, type Menu } from "./menus";
import { fetchOptionGroups } from "./optionGroups";
import { fetchAdminProducts } from "./products";
import { type AdminCategory, type AdminOptionGroup, type AdminProduct, everyCategory } from "./records";

interface Lists {
  /** Each once, whatever its level. */
  categories: AdminCategory[];
  products: AdminProduct[];
  optionGroups: AdminOptionGroup[];
  menus: Menu[];
}

/** As the menu shows them: the places of products are counted in each category anew. */
function inMenuOrder(products: readonly AdminProduct[], categories: readonly AdminCategory[]): AdminProduct[] {
  const places = new Map(categories.map(({ id }, place) => [id, place]));
  const placeOf = ({ categoryId }: AdminProduct) => places.get(categoryId) ?? categories.length;
  return [...products].sort((a, b) => placeOf(a) - placeOf(b) || a.order - b.order);
}

const EMPTY: Lists = { categories: [], products: [], optionGroups: [], menus: [] };

export interface CatalogueLists extends Lists {
  status: "loading" | "ready" | "failed";
  reload: () => Promise<void>;
  /** The products alone, read again without a word when that fails. */
  refreshProducts: () => void;
  /** What a write has changed, until the lists are read again. */
  setProducts: (change: (products: AdminProduct[]) => AdminProduct[]) => void;
  setCategories: (change: (categories: AdminCategory[]) => AdminCategory[]) => void;
  setMenus: (change: (menus: Menu[]) => Menu[]) => void;
}

/** The whole catalogue, for a tab that shows it and changes it. */
export function useCatalogueLists(failure: string): CatalogueLists {
  const [lists, setLists] = useState(EMPTY);
  const [status, setStatus] = useState<CatalogueLists["status"]>("loading");
  /** When each list was last asked for or changed: an older answer must not put back what a newer one has replaced. */
  const versions = useRef({ last: 0, categories: 0, products: 0, optionGroups: 0, menus: 0 });
  const read = useCallback(async <Part extends Partial<Lists>>(load: () => Promise<Part>) => {
    const version = ++versions.current.last;
    const part = await load();
    const news = Object.entries(part).filter(([name]) => versions.current[name as keyof Lists] < version);
    for (const [name] of news) versions.current[name as keyof Lists] = version;
    setLists((current) => ({ ...current, ...Object.fromEntries(news) }));
  }, []);

  const reload = useCallback(async () => {
    try {
      await read(async () => {
        const [categories, products, optionGroups, menus] = await Promise.all([
          fetchCategories(),
          fetchAdminProducts(),
          fetchOptionGroups(),
          fetchMenus(),
        ]);

        return {
          categories: everyCategory(categories),
          products: inMenuOrder(products, everyCategory(categories)),
          optionGroups,
          menus,
        };
      });
      setStatus("ready");
    } catch {
      toast(failure, "error");
      setStatus((current) => (current === "ready" ? current : "failed"));
    }
  }, [read, failure]);

  useEffect(() => {
    const load = async () => reload();
    void load();
  }, [reload]);

  const setter =
    <Name extends keyof Lists>(name: Name) =>
    (change: (list: Lists[Name]) => Lists[Name]) => {
      versions.current[name] = ++versions.current.last;
      setLists((current) => ({ ...current, [name]: change(current[name]) }));
    };

  return {
    ...lists,
    status,
    reload,
    refreshProducts: () =>
      void read(async () => ({ products: inMenuOrder(await fetchAdminProducts(), lists.categories) })).catch(
        () => undefined,
      ),
    setProducts: setter("products"),
    setCategories: setter("categories"),
    setMenus: setter("menus"),
  };
}
