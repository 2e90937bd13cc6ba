import type { OrderItemOption } from "@/core/orders/order";
import { leftOutName } from "@/core/orders/texts/leftOutName";
import { optionsToSay } from "@/core/orders/texts/optionText";

/** Begins the name of a dish that the kitchen must no longer prepare, on a ticket of changes. */
export const REMOVED_LINE_PREFIX = "RETIRE: ";
export const ADDED_LINE_PREFIX = "AJOUT: ";

/** A line as the kitchen sees it. Order items are such lines. */
export interface KitchenLine {
  menuItemId: string;
  name: string;
  quantity: number;
  note?: string | null;
  comboMenuId?: string | null;
  options?: ReadonlyArray<Pick<OrderItemOption, "name" | "groupName" | "removed" | "isDefault" | "productId">>;
}

export interface KitchenOptionEntry {
  label: string;
  productId: string | null;
}

export interface TicketOption {
  name: string;
  price: 0;
  productId?: string;
}

export interface KitchenUnit<T extends KitchenLine = KitchenLine> {
  line: T;
  key: string;
}

export interface TicketLine {
  name: string;
  quantity: number;
  options: TicketOption[];
}

export interface TicketEntry {
  key: string;
  build: () => TicketLine;
}

const labelOf = ({ name, removed }: Pick<OrderItemOption, "name" | "removed">): string =>
  removed ? `SANS ${leftOutName(name)}` : name;

/** What the cook must know of the choices. */
const chosenEntries = ({ options }: KitchenLine): KitchenOptionEntry[] =>
  optionsToSay(options ?? []).map((option) => ({ label: labelOf(option), productId: option.productId ?? null }));

export const kitchenOptionEntries = (line: KitchenLine): KitchenOptionEntry[] =>
  chosenEntries(line).sort((a, b) => a.label.localeCompare(b.label));

export const kitchenOptionLabels = (line: KitchenLine): string[] =>
  kitchenOptionEntries(line).map(({ label }) => label);

/** In a combo, what is left out or added stands below the dish that it is about: of two burgers, one has no onions. */
export const kitchenOptionLines = (line: KitchenLine): TicketOption[] =>
  (line.comboMenuId ? chosenEntries(line) : kitchenOptionEntries(line)).map(({ label, productId }) => ({
    name: label,
    price: 0,
    ...(productId ? { productId } : {}),
  }));

/**
 * What a dish has that the other one has not, or not as often: two scoops of one flavour are two. What goes without
 * saying counts: of a burger that usually has one steak, the second one alone is new.
 */
export function optionsBeyond(other: Pick<KitchenLine, "options">, dish: KitchenLine): TicketOption[] {
  const known = (other.options ?? []).map(labelOf);

  return kitchenOptionLines(dish).filter(({ name }) => {
    const index = known.indexOf(name);
    if (index >= 0) known.splice(index, 1);
    return index < 0;
  });
}

/** Two units with the same key are cooked the same. */
export const kitchenLineKey = (line: KitchenLine): string =>
  [line.menuItemId, ...kitchenOptionLabels(line), `note:${line.note?.trim() ?? ""}`].join("|");

export const expandKitchenUnits = <T extends KitchenLine>(lines: readonly T[]): Array<KitchenUnit<T>> =>
  lines.flatMap((line) => {
    const key = kitchenLineKey(line);
    return Array.from({ length: Math.max(0, line.quantity) }, () => ({ line, key }));
  });

/** Takes the first unit with the key out of the list itself. */
export function takeUnitByKey(units: KitchenUnit[], key: string): boolean {
  const index = units.findIndex((unit) => unit.key === key);
  if (index < 0) return false;
  units.splice(index, 1);
  return true;
}

/** One ticket line for all entries of a key, where the first of them stood. */
export function mergeTicketEntries(entries: readonly TicketEntry[]): TicketLine[] {
  const lines = new Map<string, TicketLine>();

  for (const { key, build } of entries) {
    const known = lines.get(key);
    if (known) known.quantity += 1;
    else lines.set(key, build());
  }

  return [...lines.values()];
}
