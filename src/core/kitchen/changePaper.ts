import {
  CUSTOM_ITEM_PREFIX,
  type Order,
  type OrderItem,
  type OrderItemOption,
  type ServiceMode,
} from "@/core/orders/order";
import { LATER } from "./heldWords";
import { withLeftOut } from "./leftOut";
import { buildKitchenModificationLines } from "./modificationLines";
import {
  beyond,
  kitchenLineKey,
  kitchenOptionLines,
  madeWith,
  REMOVED_LINE_PREFIX,
  type TicketLine,
  type TicketOption,
} from "./ticketDiff";

/** A line of a ticket of changes. Product and category decide on which printer. */
export interface PaperLine {
  productId?: string;
  categoryId: string | null;
  name: string;
  quantity: number;
  options: OrderItemOption[];
  /** They and the next one bring the line to the cooks who have the dish. */
  choices?: Array<string | null>;
  comboMenuId?: string;
  /** A table's ticket has lines of several orders, and a label stands for one dish. */
  orderNumber?: string;
  /** The order's line that was held, and is called for by this one. */
  calls?: string;
}

/** What the kitchen knows of an order. */
export type CookedOrder = Pick<Order, "status" | "items" | "serviceMode" | "refundedItemIds">;

export const NOW = "MAINTENANT";
const SERVICE: Readonly<Record<ServiceMode, string>> = {
  DINE_IN: "SUR PLACE",
  TAKEAWAY: "A EMPORTER",
  DELIVERY: "LIVRAISON",
};

/** When a dish that waits is wanted. */
const WAIT = /^(Dans \d+ ?(min|h)|Plus tard \(envoi manuel\))$/;

const word = (name: string) => ({ name, price: 0 as const });

/** The dishes that the kitchen makes of an order. */
function dishesOf({ items, refundedItemIds, serviceMode }: CookedOrder, isServiceNews: boolean): OrderItem[] {
  const service = isServiceNews && serviceMode ? [word(SERVICE[serviceMode])] : [];

  return items
    .filter(({ id }) => !refundedItemIds?.includes(id))
    .map(withLeftOut)
    .map((item) => ({ ...item, options: [...(item.options ?? []), ...service] }));
}

/** A free-price dish goes by its name: its id is that of its line, which a server may give anew at each edit. */
const compared = (dish: OrderItem): OrderItem => ({
  ...dish,
  menuItemId: dish.menuItemId.startsWith(CUSTOM_ITEM_PREFIX) ? CUSTOM_ITEM_PREFIX + dish.name : dish.menuItemId,
  options: [
    ...(dish.options ?? []),
    ...(dish.isHeld ? [word(LATER)] : []),
    ...(dish.isHeld && dish.wanted ? [word(dish.wanted)] : []),
  ],
});

/** The first ticket of a dish that was held is long gone from the pass: the one that calls for it says what it is. */
function wholeDish(dish: OrderItem | undefined): TicketOption[] {
  if (!dish) return [];
  return [...kitchenOptionLines(dish), ...(dish.note ? [word(`NOTE: ${dish.note}`)] : [])];
}

/** "+ Dans 5 min" would read as five minutes more, and "later" beside it says nothing. */
function withWait(options: readonly TicketOption[]): readonly TicketOption[] {
  const bare = ({ name }: TicketOption) => name.replace("+ ", "");
  const wait = options.find((option) => WAIT.test(bare(option)));
  if (!wait) return options;
  return [{ ...wait, name: bare(wait) }, ...options.filter((option) => option !== wait && bare(option) !== LATER)];
}

const noteOf = ({ note }: OrderItem): TicketOption[] => (note?.trim() ? [word(note.trim())] : []);

/** What the cook has read of a dish. */
const wordsOf = (dish: OrderItem): TicketOption[] => [...kitchenOptionLines(dish), ...noteOf(dish)];

/** What a dish has, whether the cook had to read it or not. */
const madeOf = (dish: OrderItem): TicketOption[] => [...madeWith(dish), ...noteOf(dish)];

/**
 * Which dish is meant, where the change alone could be said of another one too: of two rare steaks, the one with the
 * salad is wanted well done. One that has nothing of its own is told by what the other one has beside it. `now`: none
 * where the dish goes.
 */
function toTellApart(was: OrderItem, now: OrderItem | undefined, cooked: readonly OrderItem[]): TicketOption[] {
  const own = wordsOf(was);
  const gone = now ? beyond(madeOf(now), madeOf(was)) : own;
  const couldBe = cooked
    .filter((dish) => dish.menuItemId === was.menuItemId && kitchenLineKey(dish) !== kitchenLineKey(was))
    .map(madeOf)
    .filter((made) => beyond([...made, ...noteOf(was)], gone).length === 0);

  if (couldBe.length === 0) return [];

  const timesIn = (words: readonly TicketOption[], { name }: TicketOption) => {
    const { length } = words.filter((option) => option.name === name);
    return length > 1 ? `${length}x ${name}` : name;
  };

  const others = couldBe
    .filter((made) => beyond(made, own).length === 0)
    .flatMap((made) => beyond(madeOf(was), made).map((option) => `AUTRE QUE: ${timesIn(made, option)}`));
  const stays = now ? beyond(gone, own).map(({ name }) => name) : [];
  return [...stays, ...new Set(others)].map((name) => ({ ...word(name), isKept: true }));
}

function calledFor({ options }: TicketLine, dish: OrderItem | undefined): TicketOption[] {
  const others = options.filter(({ name }) => name !== `- ${LATER}`);
  if (others.length === options.length) return options;
  return [word(NOW), ...(others.length > 0 ? others : wholeDish(dish))];
}

/** The cook has it on the first ticket, and would read one more dish on a paper that says nothing of it. */
function droppedNote(former: OrderItem | undefined, dish: OrderItem | undefined): TicketOption[] {
  const note = former?.note?.trim();
  return note && !dish?.note?.trim() ? [word(`- NOTE: ${note}`)] : [];
}

const WORDS: ReadonlySet<string> = new Set([LATER, NOW, ...Object.values(SERVICE)]);

/** Said of the whole dish: where several cooks make a combo, each of them has to read it. */
function isForAll({ name, isKept }: Pick<OrderItemOption, "name" | "isKept">): boolean {
  if (isKept) return true;
  const said = name.replace(/^[-+] /, "");
  return /^(NOTE|Motif): /.test(said) || WORDS.has(said) || WAIT.test(said);
}

/** Default choices stand on no ticket, but somebody makes them. */
function choicesOf(options: readonly TicketOption[], dish: OrderItem | undefined): { choices?: Array<string | null> } {
  const choices = [...options, ...(dish?.options ?? [])]
    .filter((option) => !isForAll(option))
    .map(({ productId }) => productId ?? null);

  return choices.length > 0 ? { choices: [...new Set(choices)] } : {};
}

const paperLine = (
  { name, quantity }: Pick<TicketLine, "name" | "quantity">,
  dish: OrderItem | undefined,
  options: readonly TicketOption[],
): PaperLine => ({
  ...(dish ? { productId: dish.menuItemId } : {}),
  ...(dish?.comboMenuId ? { comboMenuId: dish.comboMenuId } : {}),
  ...choicesOf(options, dish),
  categoryId: dish?.categoryId ?? null,
  name,
  quantity,
  options: options.map((option) => ({ ...option, ...(isForAll(option) ? { isForAll: true } : {}) })),
});

function isCalled(had: OrderItem, has: OrderItem): boolean {
  const isSameLine = had.id === has.id && had.quantity === has.quantity && kitchenLineKey(had) === kitchenLineKey(has);
  return isSameLine && had.isHeld && !has.isHeld;
}

interface SaidOfChange {
  /** Why a dish goes. */
  reasonFor?: (dish: OrderItem) => string | undefined;
  /** Nobody has taken a remark off. An order that has it no more was not told of it. */
  keepsNotes?: boolean;
  /** What else the cooks have of the same table: its guests ordered more than once, or have joined others. */
  beside?: readonly CookedOrder[];
}

/** What the kitchen must hear of the difference between two states of an order that it has. */
export function changePaper(
  before: CookedOrder,
  after: CookedOrder,
  { reasonFor = () => undefined, keepsNotes = false, beside = [] }: SaidOfChange = {},
): PaperLine[] {
  // What was handed over is eaten; a dish that is added to it has still to be made.
  const isServed = before.status === "COMPLETED";
  const isServiceNews = Boolean(before.serviceMode && after.serviceMode) && before.serviceMode !== after.serviceMode;
  const had = dishesOf(before, isServiceNews);
  const has = after.status === "CANCELLED" ? [] : dishesOf(after, isServiceNews);
  const cooked = [...had, ...beside.flatMap((order) => dishesOf(order, false))].map(compared);
  const called = has.filter((dish) => had.some((former) => isCalled(former, dish)));
  const others = (dishes: readonly OrderItem[]) =>
    dishes.filter(({ id }) => !called.some((dish) => dish.id === id)).map(compared);
  /** The dish that each line is about, and what that was before. */
  const about = new Map<TicketLine, [OrderItem, OrderItem?]>();
  const changes = buildKitchenModificationLines(others(had), others(has), (line, ...dishes) =>
    about.set(line, dishes),
  ).flatMap((line) => {
    const isRemoved = line.name.startsWith(REMOVED_LINE_PREFIX);
    if (isServed && isRemoved) return [];

    const [changed, former] = about.get(line) ?? [];
    const dish = (isRemoved ? had : has).find(({ id }) => id === changed?.id);
    const reason = isRemoved && dish && reasonFor(dish);
    const options = reason ? [...line.options, word(`Motif: ${reason}`)] : withWait(calledFor(line, dish));
    const dropped = keepsNotes ? [] : droppedNote(former, dish);
    const was = isRemoved ? changed : former;
    const meant = was ? toTellApart(was, isRemoved ? undefined : changed, cooked) : [];
    return [paperLine(line, dish, [...meant, ...options, ...dropped])];
  });

  return [
    ...called.map((dish) => ({ ...paperLine(dish, dish, [word(NOW), ...wholeDish(dish)]), calls: dish.id })),
    ...changes,
  ];
}
