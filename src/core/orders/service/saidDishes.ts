import { knowsAdditions } from "@/core/http/additions";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order, OrderItem, SelectedOption } from "../order";
import { leavesOutAlike } from "../texts/leftOutName";
import { normalizeOrder } from "./normalizeOrder";
import type { ComboChoice } from "./orderRequest";

/**
 * What this till has said of a dish, and a plain server does not repeat: the cook would read "Poulet · Oignons" for a
 * burger without onions, or nothing of an allergy. It stays with the order's line, whatever is read from there later.
 */
interface SaidDish {
  lineId: string;
  /** No server is told that of a dish which gets other options. */
  note?: string;
  /** The options that are dishes themselves, by what the server calls them: see `placeAndName`. */
  options?: Readonly<Record<string, Pick<SelectedOption, "name" | "subOptions">>>;
}

/** A line as it was sent. */
export interface SentDish {
  productId: string;
  quantity: number;
  selectedOptions?: readonly SelectedOption[] | undefined;
  comboSelections?: readonly ComboChoice[] | undefined;
  /** Only where a plain server is not told. */
  note?: string | undefined;
}

const isSaidDish = (value: unknown): value is SaidDish => isRecord(value) && typeof value.lineId === "string";
const records = storedRecords("caisse_said_of_dishes", isSaidDish, ({ lineId }) => lineId, { most: 500 });
const readAll = (): ReadonlyMap<string, SaidDish> => new Map(records.read().map((dish) => [dish.lineId, dish]));

/** Hundreds of orders are read at once. */
let known = readAll();
records.watch(() => (known = readAll()));

/**
 * The server's news of an order may come before the answer that tells which line the dish is: whoever shows orders lays
 * what was said into them anew.
 */
export const onSaid = records.watch;

/** A server may call both burgers of a menu the same: then their places tell them apart. */
const placeAndName = (index: number, name: string): string => `${index} ${name}`;

/** The same item where it says all that already. */
function asSaid(item: OrderItem): OrderItem {
  const said = known.get(item.id);
  if (!said) return item;

  const { note, options: named = {} } = said;
  const dishes = (item.options ?? []).map(({ name }, index) => named[name] ?? named[placeAndName(index, name)]);
  if (!dishes.some(Boolean) && (!note || item.note)) return item;

  return {
    ...item,
    ...(note && !item.note ? { note } : {}),
    ...(item.options ? { options: item.options.map((option, index) => ({ ...option, ...dishes[index] })) } : {}),
  };
}

/** One for one as an order lists them: each choice of a combo begins with its dish. */
const choicesOf = ({ comboSelections, selectedOptions = [] }: SentDish): ReadonlyArray<SelectedOption | undefined> =>
  comboSelections?.flatMap((choice) => [undefined, ...(choice.selectedOptions ?? [])]) ?? selectedOptions;

function composedOptions(dish: SentDish, { options = [] }: OrderItem): SaidDish["options"] {
  const choices = choicesOf(dish);

  const composed = options.flatMap(({ id, name }, index) => {
    const chosen = id ? [choices[index], ...choices].find((choice) => choice?.id === id) : choices[index];
    if (!chosen?.subOptions?.length || leavesOutAlike(chosen.name, name)) return [];

    const isShared = options.some((other, place) => place !== index && other.name === name);
    const key = isShared ? placeAndName(index, name) : name;
    return [[key, { name: chosen.name, subOptions: chosen.subOptions }] as const];
  });

  return composed.length > 0 ? Object.fromEntries(composed) : undefined;
}

/** Notes what a plain server does not repeat of the dishes that it was sent. Servers add them at its end. */
export function noteSent(order: Pick<Order, "items">, dishes: readonly SentDish[]): void {
  if (knowsAdditions()) return;
  const left = [...order.items];

  for (const dish of dishes.toReversed()) {
    const at = left.findLastIndex((item) => item.menuItemId === dish.productId && item.quantity === dish.quantity);
    const [line] = at < 0 ? [] : left.splice(at, 1);
    if (!line) continue;

    const options = composedOptions(dish, line);
    // After a lost answer the order is read, and may have it from here already.
    const note = line.note && line.note !== dish.note ? undefined : dish.note;
    if (options || note) records.put({ lineId: line.id, ...(note ? { note } : {}), ...(options ? { options } : {}) });
    // Somebody has changed the order, and taken the remark off.
    else if (known.has(line.id)) records.drop(line.id);
  }
}

const optionNames = ({ options = [] }: OrderItem): string =>
  options
    .map(({ name, removed }) => (removed ? `- ${name}` : name))
    .sort()
    .join();

/** The orders that have a remark on some dish, as they were last heard. */
const remarked = new Map<string, readonly OrderItem[]>();

/**
 * Another till has given a dish other options: its new line has no remark, and this till has heard what was said of the
 * former one. Where the options are the same, somebody has taken the remark off.
 */
function keepRemarks({ id, status, items }: Order): void {
  const before = remarked.get(id);
  if (!before || status === "CANCELLED" || knowsAdditions()) return;

  const isIn = (lines: readonly OrderItem[], line: OrderItem) => lines.some((other) => other.id === line.id);
  const added = items.filter((line) => !isIn(before, line));

  for (const gone of before.filter((line) => line.note && !isIn(items, line))) {
    const alike = added.filter(({ menuItemId }) => menuItemId === gone.menuItemId);
    // Some servers write all lines of an order anew when one is changed: this one says its remark.
    const line =
      alike.find(({ note }) => note === gone.note) ??
      alike.find(
        (other) => !other.note && other.quantity === gone.quantity && optionNames(other) !== optionNames(gone),
      );

    if (!line) continue;

    added.splice(added.indexOf(line), 1);
    if (!line.note && gone.note) records.put({ lineId: line.id, note: gone.note });
  }
}

/** The same order where that changes nothing: whoever shows it does not draw it again. */
export function withSaid(order: Order): Order {
  const items = order.items.map(asSaid);
  return items.some((item, index) => item !== order.items[index]) ? { ...order, items } : order;
}

/** The till's order out of the server's, whichever call or event brought it. `sent`: the dishes that it answers to. */
export function orderFrom(serverOrder: object, sent: readonly SentDish[] = []): Order {
  const order = normalizeOrder(serverOrder);
  keepRemarks(order);
  noteSent(order, sent);
  const said = withSaid(order);
  if (said.items.some(({ note }) => note)) remarked.set(said.id, said.items);
  else remarked.delete(said.id);
  return said;
}

/** The dish has another line by now: it was moved to another table, or a part of it was discounted. */
export function followDish(lineId: string, to: string | undefined): void {
  const said = known.get(lineId);
  if (said && to && to !== lineId) records.put({ ...said, lineId: to });
}
