import type { MenuCategory } from "@/core/menu/menu";
import { readMenuCache } from "@/core/menu/menuCaches";
import type { OrderItem, OrderItemOption } from "@/core/orders/order";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { clampCopies, type KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { zoneCoversProduct } from "@/settings/printers/kitchenZones";
import { getPrinterSettings } from "@/settings/printers/printerRoles";

/** One ticket of an order: the lines of a preparation zone, or what no zone takes. */
export interface KitchenTicketJob {
  routeName: string;
  printerPath: string;
  /** The order with this job's lines only. */
  order: KitchenOrder;
  /** 1 to 5 */
  copies: number;
  /** The main kitchen printer, for when the zone's own does not answer. */
  fallbackPrinterPath?: string;
}

/** The copies of one order that are out: a repeated attempt prints the others only. */
export const createPrintedCopySet = (): Set<string> => new Set();

/**
 * The key of every copy of a plan, job by job. Two jobs can have the same zone name and printer; a later one is then
 * numbered, or its ticket would count as printed with the first. The same plan gives the same keys at each attempt.
 */
export function printedCopyKeys(jobs: readonly KitchenTicketJob[]): string[][] {
  const plain = jobs.map(({ routeName, printerPath, copies }) => Array.from({ length: copies }, (_, copy) => `${routeName}|${printerPath}|${copy}`));
  const reserved = new Set(plain.flat());
  const taken = new Set<string>();
  const free = (key: string) => {
    let unique = key;
    for (let number = 2; taken.has(unique) || (unique !== key && reserved.has(unique)); number += 1) unique = `${key}|${number}`;
    taken.add(unique);
    return unique;
  };
  return plain.map((keys) => keys.map(free));
}

type CategoryChains = ReadonlyMap<string, readonly string[]>;

interface KitchenMenuIndex {
  /** Each category's id, then those of its ancestors. */
  categories: CategoryChains;
  products: CategoryChains;
}

export function buildKitchenMenuIndex(tree: readonly MenuCategory[]): KitchenMenuIndex {
  const categories = new Map<string, readonly string[]>();
  const products = new Map<string, readonly string[]>();
  const walk = (category: MenuCategory, ancestors: readonly string[]) => {
    const chain = [category.id, ...ancestors];
    categories.set(category.id, chain);
    for (const { id, categoryId } of category.items ?? []) {
      // A product that another category also lists is cooked where its own category is.
      if (!categoryId || categoryId === category.id || !products.has(id)) products.set(id, chain);
    }
    for (const child of category.children ?? []) walk(child, chain);
  };
  for (const category of tree) walk(category, []);
  return { categories, products };
}

type RoutedLine = Pick<OrderItem, "menuItemId" | "categoryId">;

function itemCategoryChain({ menuItemId, categoryId }: RoutedLine, { categories, products }: KitchenMenuIndex): readonly string[] {
  return (categoryId && categories.get(categoryId)) || products.get(menuItemId) || (categoryId ? [categoryId] : []);
}

const routeTakesItem = (route: KitchenPrinterRoute, line: RoutedLine, index: KitchenMenuIndex) => zoneCoversProduct(route, line.menuItemId, itemCategoryChain(line, index));

const activeRoutes = (routes: readonly KitchenPrinterRoute[], { serviceMode }: KitchenOrder) =>
  routes.filter((route) => route.enabled && route.printerPath && (!route.serviceModes?.length || !serviceMode || route.serviceModes.includes(serviceMode)));

const MAIN_NAME = "Cuisine";

/** Splits an order into one ticket per preparation zone. */
export function routeKitchenTickets(
  order: KitchenOrder,
  menu: readonly MenuCategory[],
  mainPrinter: string | null | undefined,
  allRoutes: readonly KitchenPrinterRoute[],
  { splitFormulas = false }: { splitFormulas?: boolean } = {},
): KitchenTicketJob[] {
  const routes = activeRoutes(allRoutes, order);
  const [firstRoute] = routes;
  if (!firstRoute) return mainPrinter ? [{ routeName: MAIN_NAME, printerPath: mainPrinter, order, copies: 1 }] : [];

  const index = buildKitchenMenuIndex(menu);
  const takes = (route: KitchenPrinterRoute, line: RoutedLine) => routeTakesItem(route, line, index);
  const takesOption = (route: KitchenPrinterRoute, { productId }: OrderItemOption) => Boolean(productId) && takes(route, { menuItemId: productId ?? "" });
  const isSplit = (line: OrderItem) => splitFormulas || (!mainPrinter && !routes.some((route) => takes(route, line)));
  /** The zone that also gets what belongs to no zone: sauces, cooking, remarks. */
  const ownerOf = (line: OrderItem) => (isSplit(line) ? routes.find((route) => line.options?.some((option) => takesOption(route, option))) : undefined);

  const splitItemForRoute = (route: KitchenPrinterRoute, line: OrderItem): OrderItem => {
    const { options } = line;
    if (!options?.length || !isSplit(line)) return line;
    const isFree = (option: OrderItemOption) => !routes.some((other) => takesOption(other, option));
    const owner = ownerOf(line);
    const cook = routes.find((other) => takes(other, line)) ?? owner;
    // A remark helps every cook of the line. A dish that two of them read would be made twice.
    const getsFree = ({ productId, isForAll }: OrderItemOption) => isForAll || (productId ? cook === route : owner === route || takes(route, line));
    return { ...line, options: options.filter((option) => (isFree(option) ? getsFree(option) : takesOption(route, option))) };
  };

  const handled = new Set<OrderItem>();
  const jobs = routes.flatMap((route): KitchenTicketJob[] => {
    const lines = order.items.filter((line) => takes(route, line) || (isSplit(line) && line.options?.some((option) => takesOption(route, option))));
    if (lines.length === 0) return [];
    for (const line of lines) handled.add(line);
    return [
      {
        routeName: route.name,
        printerPath: route.printerPath,
        order: { ...order, items: lines.map((line) => splitItemForRoute(route, line)) },
        copies: clampCopies(route.copies),
        ...(mainPrinter && mainPrinter !== route.printerPath ? { fallbackPrinterPath: mainPrinter } : {}),
      },
    ];
  });
  const leftovers = order.items.filter((line) => !handled.has(line));
  if (leftovers.length === 0) return jobs;
  const rest = mainPrinter ? { routeName: MAIN_NAME, printerPath: mainPrinter } : { routeName: firstRoute.name, printerPath: firstRoute.printerPath };
  return [...jobs, { ...rest, order: { ...order, items: leftovers }, copies: 1 }];
}

/** The menu that the register keeps on the device. */
export const readMenuCacheTree = (): MenuCategory[] => readMenuCache() ?? [];

/** Which tickets this till prints for an order. Empty when no kitchen printer takes any of it. */
export function planKitchenTickets(order: KitchenOrder): KitchenTicketJob[] {
  const { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting } = getPrinterSettings();
  return routeKitchenTickets(order, readMenuCacheTree(), printerKitchen, kitchenPrinterRoutes, { splitFormulas: splitFormulaPrinting });
}
