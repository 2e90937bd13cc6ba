import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import type { Combo, MenuCategory } from "@/core/menu/menu";
import { type FormerCategory, readCombosCache, readFormerCategories, readMenuCache } from "@/core/menu/menuCaches";
import {
  CUSTOM_ITEM_PREFIX,
  isPaidPriceLine,
  type OrderItem,
  type OrderItemOption,
  type PaperPlace,
} from "@/core/orders/order";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { clampCopies, type KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { zoneCoversProduct } from "@/settings/printers/kitchenZones";
import { getPrinterSettings, NO_PRINTER } from "@/settings/printers/printerRoles";

/** One ticket of an order: the lines of a preparation zone, or what no zone takes. */
export interface KitchenTicketJob {
  routeName: string;
  /** None for what no zone takes. */
  zoneId?: string;
  printerPath: string;
  /** The order with this job's lines only. */
  order: KitchenOrder;
  /** What its reader has to make, dishes and choices. */
  dishes: readonly string[];
  /** 1 to 5; none of what the restaurant wants no paper for. */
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

const servesMode = ({ serviceModes }: KitchenPrinterRoute, { serviceMode }: KitchenOrder): boolean =>
  !serviceModes?.length || !serviceMode || serviceModes.includes(serviceMode);

type Choice = OrderItemOption["productId"];

const isChangeOfChoices = ({ choices, name }: OrderItem) =>
  choices !== undefined && !name.startsWith(ADDED_LINE_PREFIX) && !name.startsWith(REMOVED_LINE_PREFIX);

type ZoneCook = Pick<KitchenPrinterRoute, "name" | "printerPath">;

/** Who reads a ticket: a zone, or the main kitchen. */
type Cook = ZoneCook | "main";

interface Kitchen {
  zones: readonly ZoneCook[];
  /** There is a printer for what no zone takes. */
  hasMain: boolean;
  combos: readonly Combo[];
  /** Each part of such a formula goes to the zone that makes it. */
  isSplit: (line: OrderItem) => boolean;
  /** Who makes a product of a line. What no zone makes is for the main kitchen. */
  cooksOf: (line: OrderItem, product: RoutedLine) => readonly Cook[];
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

/** A line as each of its cooks reads it. What nobody makes alone is for the main kitchen. */
function shareLine(
  line: OrderItem,
  { zones, hasMain, combos, isSplit: isSplitLine, cooksOf }: Kitchen,
): ReadonlyMap<Cook, OrderItem | undefined> {
  // A plain server's ticket of a waiter does not call a combo one.
  const combo = combos.find(({ id }) => id === (line.comboMenuId || line.menuItemId));
  // A dish is cooked whatever goes with it. A combo is nothing but its choices.
  const isCombo = Boolean(line.comboMenuId || combo);

  /** What is no product in a combo is said of the whole of it: a remark, an allergy, "Plus tard". */
  const isRemark = ({ isForAll, productId }: Pick<OrderItemOption, "isForAll" | "productId">) =>
    isForAll || (!productId && isCombo);
  const makersOf = (productId: Choice): readonly Cook[] =>
    productId ? cooksOf(line, { menuItemId: productId }) : ["main"];

  const choices = choicesOf(line, combo, isRemark).map(makersOf);
  const dish = cooksOf(line, line);
  const withChoices = zones.filter((zone) => choices.some((found) => found.includes(zone)));
  const withDish = zones.filter((zone) => dish.includes(zone));
  const isSplit = isSplitLine(line);
  const makers = zones.filter((zone) => withDish.includes(zone) || (isSplit && withChoices.includes(zone)));
  // A combo among the pizzas is there for its pizza. A station for combos alone also makes what nobody else does.
  const isThereForDish = isCombo && isSplit && withDish.some((zone) => withChoices.includes(zone));
  const hasPartForMain =
    (dish.includes("main") || isThereForDish) && (!isCombo || choices.some((found) => found.includes("main")));
  const isForMain = makers.length === 0 || (hasMain && hasPartForMain);

  /** A remark helps each cook; a dish that two of them read would be made twice. */
  const reads = (cook: Cook, option: OrderItemOption): boolean => {
    if (isRemark(option)) return true;

    const own = makersOf(option.productId);
    if (cook === "main" || own.includes(cook)) return own.includes(cook);
    // What belongs to no zone, such as sauces and cooking, is for the main kitchen, or else goes with the dish.
    if (isForMain || !own.includes("main")) return false;
    if (option.productId) return cook === (withDish[0] ?? withChoices[0]);
    return cook === withChoices[0] || withDish.includes(cook);
  };

  const partOf = (cook: Cook): OrderItem | undefined => {
    if (!line.options?.length || !isSplit) return line;
    const options = line.options.filter((option) => reads(cook, option));
    // Another cook reads what changes.
    const hasNews = options.some(({ isKept }) => !isKept);
    return !hasNews && isChangeOfChoices(line) ? undefined : { ...line, options };
  };

  const cooks: Cook[] = isForMain ? [...makers, "main"] : makers;
  return new Map(cooks.map((cook) => [cook, partOf(cook)]));
}

const choicesIn = ({ options = [] }: OrderItem): RoutedLine[] =>
  options.flatMap(({ productId }) => (productId ? { menuItemId: productId } : []));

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
  const zones = allRoutes.filter(({ enabled, printerPath }) => enabled && printerPath);
  const serving = zones.filter((zone) => servesMode(zone, order));
  const isChosen = mainPrinter || (mainPrinter === NO_PRINTER && zones.length > 0);
  const main = isChosen ? { name: MAIN_NAME, printerPath: mainPrinter } : serving[0];
  if (!main) return [];

  const index = { ...buildKitchenMenuIndex(menu), former: buildKitchenMenuIndex(former) };

  /** The zones that have a paper at the main kitchen, because their own printer did not answer. */
  const hosted = new Map(
    order.items
      .flatMap(({ papers = {} }) => Object.values(papers).flat())
      .flatMap((place) => (main.printerPath && place?.standsInFor) || [])
      .map((name) => [name, { name, printerPath: main.printerPath }]),
  );

  /** A zone may have another printer by now, and a printer another zone. */
  const readerAt = ({ zoneId, printerPath, standsInFor = "" }: PaperPlace): Cook | undefined =>
    hosted.get(standsInFor) ??
    zones.find(({ id }) => id === zoneId) ??
    (printerPath === main.printerPath ? "main" : zones.find((zone) => zone.printerPath === printerPath)) ??
    (zoneId ? undefined : "main");

  /**
   * No zone can be given what is not on the menu: typed in, or called otherwise by a delivery service. It may be a
   * dish, also where the rest gets no paper.
   */
  const restOf = ({ menuItemId }: RoutedLine): Cook => {
    const isOnMenu = menuItemId !== "" && !menuItemId.startsWith(CUSTOM_ITEM_PREFIX);
    return (mainPrinter === NO_PRINTER && !isOnMenu && serving[0]) || "main";
  };

  /** Whoever has a paper of it. Where nobody has it yet, or its reader prints no more, whoever makes it now. */
  const cooksOf: Kitchen["cooksOf"] = ({ papers }, product) => {
    const takers = serving.filter((zone) => routeTakesItem(zone, product, index));
    const makers: readonly Cook[] = takers.length > 0 ? takers : [restOf(product)];
    return (papers?.[product.menuItemId] ?? [null]).flatMap((place) => (place && readerAt(place)) ?? makers);
  };

  const isSplit = (line: OrderItem) =>
    splitFormulas || (!mainPrinter && cooksOf(line, line).every((cook) => cook === "main"));
  const kitchen = { zones: [...zones, ...hosted.values()], hasMain: Boolean(mainPrinter), combos, isSplit, cooksOf };
  const lines = order.items.filter((line) => !isPaidPriceLine(line)).map((line) => shareLine(line, kitchen));

  const shareOf = (cook: Cook): Pick<KitchenTicketJob, "order" | "dishes"> => {
    const items = lines.flatMap((parts) => parts.get(cook) ?? []);
    const made = items
      .filter(({ papers }) => !papers)
      .flatMap((line) => {
        const products = isSplit(line) ? [line, ...choicesIn(line)] : [line];
        return products.filter((product) => cooksOf(line, product).includes(cook));
      });

    return { order: { ...order, items }, dishes: [...new Set(made.map(({ menuItemId }) => menuItemId))] };
  };

  const jobs = zones.map((zone): KitchenTicketJob => ({
    routeName: zone.name,
    zoneId: zone.id,
    printerPath: zone.printerPath,
    ...shareOf(zone),
    copies: clampCopies(zone.copies),
    ...(mainPrinter && mainPrinter !== zone.printerPath ? { fallbackPrinterPath: mainPrinter } : {}),
  }));

  const hostedJobs = [...hosted.values()].map((zone): KitchenTicketJob => {
    const { order: part, dishes } = shareOf(zone);
    const { name, printerPath } = zone;
    return { routeName: name, printerPath, order: { ...part, standsInFor: name }, dishes, copies: 1 };
  });

  const rest: KitchenTicketJob = {
    routeName: main.name,
    printerPath: main.printerPath,
    ...shareOf("main"),
    copies: main.printerPath ? 1 : 0,
  };

  return [...jobs, ...hostedJobs, rest].filter((job) => job.order.items.length > 0);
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
  const { printerKitchen, kitchenPrinterRoutes, splitFormulaPrinting } = zones;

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
export function withPrinterOfToday({
  fallbackPrinterPath: _fallback,
  zoneId: formerZone,
  ...paper
}: KitchenTicketJob): KitchenTicketJob {
  const { printerKitchen } = zonesOfToday();
  const takers = planKitchenTickets(paper.order).sort((a, b) => sizeOf(b) - sizeOf(a));
  const own = takers.filter(({ routeName }) => routeName === paper.routeName);
  const taker = own.find((each) => each.printerPath === paper.printerPath) ?? own[0] ?? takers[0];
  const printerPath = taker?.printerPath ?? paper.printerPath;
  const zoneId = taker ? taker.zoneId : formerZone;

  return {
    ...paper,
    ...(zoneId ? { zoneId } : {}),
    printerPath,
    ...(printerKitchen && printerKitchen !== printerPath ? { fallbackPrinterPath: printerKitchen } : {}),
  };
}

/** The printers that an order's missing copies are for. */
export function printersMissing(order: KitchenOrder, printed: readonly string[], zones?: KitchenZones): string[] {
  const jobs = planKitchenTickets(order, zones);
  const keys = printedCopyKeys(jobs);

  return jobs
    .filter((_, index) => keys[index]?.some((key) => !printed.includes(key)))
    .map((job) => (zones ? withPrinterOfToday(job) : job).printerPath);
}
