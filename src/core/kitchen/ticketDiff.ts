import type { OrderItemOption } from "@/core/orders/order";
import { leftOutName } from "@/core/orders/texts/leftOutName";
import { optionGroupName, optionsToSay } from "@/core/orders/texts/saidOptions";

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

/** As on the first ticket: "Peu" alone could be the sugar or the ice. */
function labelOf({ name, groupName, removed }: NonNullable<KitchenLine["options"]>[number]): string {
  if (removed) return `SANS ${leftOutName(name)}`;
  const group = optionGroupName(groupName);
  return group ? `${group}: ${name}` : name;
}

/** What the cook must know of the choices, the same in whatever order they were chosen. */
export const kitchenOptionEntries = ({ options = [] }: KitchenLine): KitchenOptionEntry[] =>
  optionsToSay(options)
    .map((option) => ({ label: labelOf(option), productId: option.productId ?? null }))
    .sort((a, b) => a.label.localeCompare(b.label));

export const kitchenOptionLabels = (line: KitchenLine): string[] =>
  kitchenOptionEntries(line).map(({ label }) => label);

/** All that the dish is made with, also what goes without saying. */
export const madeWith = ({ options = [] }: Pick<KitchenLine, "options">): TicketOption[] =>
  options.map((option) => ({
    name: labelOf(option),
    price: 0,
    ...(option.productId ? { productId: option.productId } : {}),
  }));

/** As on the first ticket. In a combo, what is left out stands below its dish: of two burgers, one has no onions. */
export const kitchenOptionLines = ({ options = [] }: Pick<KitchenLine, "options">): TicketOption[] =>
  madeWith({ options: optionsToSay(options) });

/** What the others have not, or not as often: two scoops of one flavour are two. */
export function beyond<T extends { name: string }>(
  others: ReadonlyArray<{ name: string }>,
  options: readonly T[],
): T[] {
  const known = others.map(({ name }) => name);

  return options.filter(({ name }) => {
    const index = known.indexOf(name);
    if (index >= 0) known.splice(index, 1);
    return index < 0;
  });
}

/** Two units with the same key are cooked the same. In a combo the order of its choices says which dish has them. */
export function kitchenLineKey(line: KitchenLine): string {
  const labels = line.comboMenuId ? kitchenOptionLines(line).map(({ name }) => name) : kitchenOptionLabels(line);
  return [line.menuItemId, ...labels, `note:${line.note?.trim() ?? ""}`].join("|");
}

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
