import type { Combo, MenuCategory } from "@/core/menu/menu";
import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { readCombosCache, readMenuCache } from "@/core/menu/menuCaches";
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
  const plain = jobs.map(({ routeName, printerPath, copies }) =>
    Array.from({ length: copies }, (_, copy) => `${routeName}|${printerPath}|${copy}`),
  );
  const reserved = new Set(plain.flat());
  const taken = new Set<string>();

  const free = (key: string) => {
    let unique = key;
    for (let number = 2; taken.has(unique) || (unique !== key && reserved.has(unique)); number += 1)
      unique = `${key}|${number}`;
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

function itemCategoryChain(
  { menuItemId, categoryId }: RoutedLine,
  { categories, products }: KitchenMenuIndex,
): readonly string[] {
  return (categoryId && categories.get(categoryId)) || products.get(menuItemId) || (categoryId ? [categoryId] : []);
}

const routeTakesItem = (route: KitchenPrinterRoute, line: RoutedLine, index: KitchenMenuIndex) =>
  zoneCoversProduct(route, line.menuItemId, itemCategoryChain(line, index));

function activeRoutes(routes: readonly KitchenPrinterRoute[], { serviceMode }: KitchenOrder): KitchenPrinterRoute[] {
  const isForMode = ({ serviceModes }: KitchenPrinterRoute) =>
    !serviceModes?.length || !serviceMode || serviceModes.includes(serviceMode);

  return routes.filter((route) => route.enabled && route.printerPath && isForMode(route));
}

type Choice = OrderItemOption["productId"];

const isChangeOfChoices = ({ choices, name }: OrderItem) =>
  choices !== undefined && !name.startsWith(ADDED_LINE_PREFIX) && !name.startsWith(REMOVED_LINE_PREFIX);

const MAIN_NAME = "Cuisine";

/** Splits an order into one ticket per preparation zone. */
export function routeKitchenTickets(
  order: KitchenOrder,
  menu: readonly MenuCategory[],
  mainPrinter: string | null | undefined,
  allRoutes: readonly KitchenPrinterRoute[],
  { splitFormulas = false, combos = [] }: { splitFormulas?: boolean; combos?: readonly Combo[] } = {},
): KitchenTicketJob[] {
  const routes = activeRoutes(allRoutes, order);
  const [firstRoute] = routes;
  if (!firstRoute) return mainPrinter ? [{ routeName: MAIN_NAME, printerPath: mainPrinter, order, copies: 1 }] : [];

  const index = buildKitchenMenuIndex(menu);
  // A plain server's ticket of a waiter does not call a combo one.
  const comboOf = ({ comboMenuId, menuItemId }: OrderItem) =>
    combos.find(({ id }) => id === (comboMenuId || menuItemId));

  /** A dish is cooked whatever goes with it. A combo is nothing but its choices. */
  const isCombo = (line: OrderItem) => Boolean(line.comboMenuId || comboOf(line));
  /** What is no product in a combo is said of the whole of it: a remark, an allergy, "Plus tard". */
  const isRemark = (line: OrderItem, { isForAll, productId }: Pick<OrderItemOption, "isForAll" | "productId">) =>
    isForAll || (!productId && isCombo(line));

  /**
   * A change names only what is new, and goes to whoever has the dish. A combo that is taken back may come without its
   * choices: all who may have it hear of it.
   */
  const choicesOf = (line: OrderItem): Choice[] => {
    const { choices, options = [] } = line;
    const said = choices?.map((productId) => ({ productId })) ?? options;
    const named = said.filter((option) => !isRemark(line, option)).map(({ productId }) => productId);

    return named.length > 0
      ? named
      : (comboOf(line)?.steps ?? []).flatMap(({ products }) => products.map(({ productId }) => productId));
  };

  const takes = (route: KitchenPrinterRoute, line: RoutedLine) => routeTakesItem(route, line, index);
  const takesChoice = (route: KitchenPrinterRoute, productId: Choice) =>
    Boolean(productId) && takes(route, { menuItemId: productId ?? "" });
  const isFree = (productId: Choice) => !routes.some((route) => takesChoice(route, productId));
  const isTaken = (line: OrderItem) => routes.some((route) => takes(route, line));
  const isSplit = (line: OrderItem) => splitFormulas || (!mainPrinter && !isTaken(line));
  const isMadeBy = (route: KitchenPrinterRoute, line: OrderItem) =>
    takes(route, line) || (isSplit(line) && choicesOf(line).some((choice) => takesChoice(route, choice)));
  const hasPartForMain = (line: OrderItem) => !isTaken(line) && (!isCombo(line) || choicesOf(line).some(isFree));
  const isMadeByMain = (line: OrderItem) =>
    !routes.some((route) => isMadeBy(route, line)) || (Boolean(mainPrinter) && hasPartForMain(line));

  /** What a cook reads of a line. A remark helps each of them; a dish that two of them read would be made twice. */
  const partOf = (line: OrderItem, isRead: (option: OrderItemOption) => boolean): OrderItem[] => {
    const { options } = line;
    if (!options?.length || !isSplit(line)) return [line];
    const read = options.filter((option) => isRemark(line, option) || isRead(option));
    return read.length === 0 && isChangeOfChoices(line) ? [] : [{ ...line, options: read }];
  };

  const partForRoute = (route: KitchenPrinterRoute, line: OrderItem): OrderItem[] => {
    /** The zone that also gets what belongs to no zone: sauces, cooking, remarks. */
    const owner = routes.find((other) => choicesOf(line).some((choice) => takesChoice(other, choice)));
    const cook = routes.find((other) => takes(other, line)) ?? owner;
    const getsFree = ({ productId }: OrderItemOption) =>
      !isMadeByMain(line) && (productId ? cook === route : owner === route || takes(route, line));

    return partOf(line, (option) =>
      isFree(option.productId) ? getsFree(option) : takesChoice(route, option.productId),
    );
  };

  const jobs = routes.flatMap((route): KitchenTicketJob[] => {
    const items = order.items.filter((line) => isMadeBy(route, line)).flatMap((line) => partForRoute(route, line));
    if (items.length === 0) return [];

    return [
      {
        routeName: route.name,
        printerPath: route.printerPath,
        order: { ...order, items },
        copies: clampCopies(route.copies),
        ...(mainPrinter && mainPrinter !== route.printerPath ? { fallbackPrinterPath: mainPrinter } : {}),
      },
    ];
  });
  const items = order.items.filter(isMadeByMain).flatMap((line) => partOf(line, ({ productId }) => isFree(productId)));
  if (items.length === 0) return jobs;
  const rest = mainPrinter
    ? { routeName: MAIN_NAME, printerPath: mainPrinter }
    : { routeName: firstRoute.name, printerPath: firstRoute.printerPath };

  return [...jobs, { ...rest, order: { ...order, items }, copies: 1 }];
}

/** The menu that the register keeps on the device. */
export const readMenuCacheTree = (): MenuCategory[] => readMenuCache() ?? [];

/** Which tickets this till prints for an order. Empty when no kitchen printer takes any of it. */
export function planKitchenTickets(order: KitchenOrder): KitchenTicketJob[] {
  const { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting } = getPrinterSettings();

  return routeKitchenTickets(order, readMenuCacheTree(), printerKitchen, kitchenPrinterRoutes, {
    splitFormulas: splitFormulaPrinting,
    combos: readCombosCache() ?? [],
  });
}

/** What a copy's key stands for, in the plan of an order. */
export function paperOf(order: KitchenOrder, copy: string): KitchenTicketJob | undefined {
  const jobs = planKitchenTickets(order);
  const job = jobs[printedCopyKeys(jobs).findIndex((keys) => keys.includes(copy))];
  return job && { ...job, copies: 1 };
}
