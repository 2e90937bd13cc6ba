import type { Combo, MenuCategory } from "@/core/menu/menu";
import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { type FormerCategory, readCombosCache, readFormerCategories, readMenuCache } from "@/core/menu/menuCaches";
import type { OrderItem, OrderItemOption } from "@/core/orders/order";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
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
  /** Of what has left the menu: for a dish that nobody finds on it any more. */
  former?: KitchenMenuIndex;
}

/** What the kitchen knows of a category. */
type KitchenCategory = Pick<MenuCategory, "id"> &
  Partial<Pick<FormerCategory, "items">> & {
    children?: readonly KitchenCategory[];
  };

export function buildKitchenMenuIndex(tree: readonly KitchenCategory[]): KitchenMenuIndex {
  const categories = new Map<string, readonly string[]>();
  const products = new Map<string, readonly string[]>();

  const walk = (category: KitchenCategory, ancestors: readonly string[]) => {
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

function itemCategoryChain(line: RoutedLine, { categories, products, former }: KitchenMenuIndex): readonly string[] {
  const { menuItemId, categoryId } = line;
  const chain = (categoryId && categories.get(categoryId)) || products.get(menuItemId);
  if (chain) return chain;
  if (former) return itemCategoryChain(line, former);
  return categoryId ? [categoryId] : [];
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

interface Kitchen {
  zones: readonly KitchenPrinterRoute[];
  /** There is a printer for what no zone takes. */
  hasMain: boolean;
  /** Each part of a formula goes to the zone that makes it. */
  splitFormulas: boolean;
  index: KitchenMenuIndex;
  combos: readonly Combo[];
}

/**
 * What is chosen in a line. A change names only what is new, and goes to whoever has the dish. A combo that is taken
 * back may come without its choices: all who may have it hear of it.
 */
function choicesOf(
  { choices, options = [] }: OrderItem,
  combo: Combo | undefined,
  isRemark: (option: Pick<OrderItemOption, "isForAll" | "productId">) => boolean,
): Choice[] {
  const said = choices?.map((productId) => ({ productId })) ?? options;
  const named = said.filter((option) => !isRemark(option)).map(({ productId }) => productId);

  return named.length > 0
    ? named
    : (combo?.steps ?? []).flatMap(({ products }) => products.map(({ productId }) => productId));
}

/** Who reads a ticket: a zone, or the main kitchen. */
type Cook = KitchenPrinterRoute | "main";

/** A line as each of its cooks reads it. What nobody makes alone is for the main kitchen. */
function shareLine(
  line: OrderItem,
  { zones, hasMain, splitFormulas, index, combos }: Kitchen,
): ReadonlyMap<Cook, OrderItem | undefined> {
  // A plain server's ticket of a waiter does not call a combo one.
  const combo = combos.find(({ id }) => id === (line.comboMenuId || line.menuItemId));
  // A dish is cooked whatever goes with it. A combo is nothing but its choices.
  const isCombo = Boolean(line.comboMenuId || combo);

  /** What is no product in a combo is said of the whole of it: a remark, an allergy, "Plus tard". */
  const isRemark = ({ isForAll, productId }: Pick<OrderItemOption, "isForAll" | "productId">) =>
    isForAll || (!productId && isCombo);
  const zonesOf = (productId: Choice) =>
    productId ? zones.filter((zone) => routeTakesItem(zone, { menuItemId: productId }, index)) : [];

  const choices = choicesOf(line, combo, isRemark).map(zonesOf);
  const withChoices = zones.filter((zone) => choices.some((makers) => makers.includes(zone)));
  const withDish = zones.filter((zone) => routeTakesItem(zone, line, index));
  const isSplit = splitFormulas || (!hasMain && withDish.length === 0);
  const makers = zones.filter((zone) => withDish.includes(zone) || (isSplit && withChoices.includes(zone)));
  const hasPartForNoZone = withDish.length === 0 && (!isCombo || choices.some((found) => found.length === 0));
  const isForMain = makers.length === 0 || (hasMain && hasPartForNoZone);

  /** A remark helps each cook; a dish that two of them read would be made twice. */
  const reads = (cook: Cook, option: OrderItemOption): boolean => {
    if (isRemark(option)) return true;
    const own = zonesOf(option.productId);
    if (cook === "main") return own.length === 0;
    if (own.length > 0) return own.includes(cook);
    // What belongs to no zone, such as sauces and cooking, is for the main kitchen, or else goes with the dish.
    if (isForMain) return false;
    if (option.productId) return cook === (withDish[0] ?? withChoices[0]);
    return cook === withChoices[0] || withDish.includes(cook);
  };

  const partOf = (cook: Cook): OrderItem | undefined => {
    if (!line.options?.length || !isSplit) return line;
    const options = line.options.filter((option) => reads(cook, option));
    return options.length === 0 && isChangeOfChoices(line) ? undefined : { ...line, options };
  };

  const cooks: Cook[] = isForMain ? [...makers, "main"] : makers;
  return new Map(cooks.map((cook) => [cook, partOf(cook)]));
}

const MAIN_NAME = "Cuisine";

/** Splits an order into one ticket per preparation zone. */
export function routeKitchenTickets(
  order: KitchenOrder,
  menu: readonly KitchenCategory[],
  mainPrinter: string | null | undefined,
  allRoutes: readonly KitchenPrinterRoute[],
  {
    splitFormulas = false,
    combos = [],
    former = [],
  }: { splitFormulas?: boolean; combos?: readonly Combo[]; former?: readonly KitchenCategory[] } = {},
): KitchenTicketJob[] {
  const zones = activeRoutes(allRoutes, order);
  const [firstZone] = zones;
  if (!firstZone) return mainPrinter ? [{ routeName: MAIN_NAME, printerPath: mainPrinter, order, copies: 1 }] : [];

  const index = { ...buildKitchenMenuIndex(menu), former: buildKitchenMenuIndex(former) };
  const kitchen = { zones, hasMain: Boolean(mainPrinter), splitFormulas, index, combos };
  const lines = order.items.map((line) => shareLine(line, kitchen));
  const orderFor = (cook: Cook) => ({
    ...order,
    items: lines.map((parts) => parts.get(cook)).filter((part) => part !== undefined),
  });

  const jobs = zones.map((zone): KitchenTicketJob => ({
    routeName: zone.name,
    printerPath: zone.printerPath,
    order: orderFor(zone),
    copies: clampCopies(zone.copies),
    ...(mainPrinter && mainPrinter !== zone.printerPath ? { fallbackPrinterPath: mainPrinter } : {}),
  }));

  const rest: KitchenTicketJob = {
    ...(mainPrinter
      ? { routeName: MAIN_NAME, printerPath: mainPrinter }
      : { routeName: firstZone.name, printerPath: firstZone.printerPath }),
    order: orderFor("main"),
    copies: 1,
  };

  return [...jobs, rest].filter((job) => job.order.items.length > 0);
}

/**
 * What has left the menu that the register keeps on the device: a dessert that waits on a table is made where desserts
 * are, also when their hours are over. One that another category goes on selling is made where that one is.
 */
const readFormerMenu = (): KitchenCategory[] =>
  readFormerCategories().map((former) => (former.parentId ? { id: former.parentId, children: [former] } : former));

export function zonesOfToday(): KitchenZones {
  const { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting } = getPrinterSettings();
  return { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting };
}

/** Which tickets this till prints for an order. Empty when no kitchen printer takes any of it. */
export function planKitchenTickets(order: KitchenOrder, zones = zonesOfToday()): KitchenTicketJob[] {
  const { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting } = order.cooks ?? zones;

  return routeKitchenTickets(order, readMenuCache() ?? [], printerKitchen, kitchenPrinterRoutes, {
    splitFormulas: splitFormulaPrinting,
    combos: readCombosCache() ?? [],
    former: readFormerMenu(),
  });
}

const sizeOf = ({ order }: KitchenTicketJob) =>
  order.items.reduce((size, { options }) => size + 1 + (options?.length ?? 0), 0);

/**
 * The same paper, on the printer of whoever makes its dishes by now: another zone may have taken them over, or the zone
 * has another printer because the one that it had is broken.
 */
export function withPrinterOfToday({ fallbackPrinterPath: _former, ...paper }: KitchenTicketJob): KitchenTicketJob {
  const { printerKitchen } = zonesOfToday();
  const takers = planKitchenTickets(paper.order).sort((a, b) => sizeOf(b) - sizeOf(a));
  const own = takers.filter(({ routeName }) => routeName === paper.routeName);
  const taker = own.find((each) => each.printerPath === paper.printerPath) ?? own[0] ?? takers[0];
  const printerPath = taker?.printerPath ?? paper.printerPath;

  return {
    ...paper,
    printerPath,
    ...(printerKitchen && printerKitchen !== printerPath ? { fallbackPrinterPath: printerKitchen } : {}),
  };
}

/** What a copy's key stands for, in the plan of an order. */
export function paperOf(order: KitchenOrder, copy: string, zones?: KitchenZones): KitchenTicketJob | undefined {
  const jobs = planKitchenTickets(order, zones);
  const job = jobs[printedCopyKeys(jobs).findIndex((keys) => keys.includes(copy))];
  return job && { ...job, copies: 1 };
}
