import type { OptionRef } from "@/core/display/displayMessages";
import { round2 } from "@/core/lib/money";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import { tr } from "@/i18n";

/** Group id → the options chosen, in the order chosen. An option chosen twice stands there twice. */
export type OptionSelectionMap = Readonly<Record<string, readonly SelectedOption[]>>;

export const toOptionRefs = (options: readonly SelectedOption[]): OptionRef[] =>
  options.map(({ id, removed }) => (removed ? { id, removed: true } : { id }));

export const isOptionAvailable = (item: Pick<OptionItem, "isAvailable">): boolean => item.isAvailable !== false;

export const isIngredientGroup = (group: Pick<OptionGroup, "type">): boolean => group.type === "INGREDIENT";

/** How many options the group takes. */
export function groupMaximum(group: Pick<OptionGroup, "type" | "maxSelect">): number {
  if (isIngredientGroup(group)) return Number.POSITIVE_INFINITY;
  return group.type === "SINGLE" ? 1 : (group.maxSelect ?? Number.POSITIVE_INFINITY);
}

/** What the dish is made with unless somebody leaves it out: that is written down as "Sans …". */
export const usualItems = (group: OptionGroup): OptionItem[] =>
  group.items
    .filter((item) => isOptionAvailable(item) && (isIngredientGroup(group) || item.isDefault))
    .slice(0, groupMaximum(group));

/** How many of the group's options are in the price. */
export const freeOptionAllowance = (group: Pick<OptionGroup, "type" | "freeCount">): number =>
  group.type === "SINGLE" || isIngredientGroup(group) ? 0 : Math.max(0, Math.floor(group.freeCount ?? 0));

export function isSelectionCountValid(
  group: Pick<OptionGroup, "type" | "minSelect" | "maxSelect">,
  count: number,
): boolean {
  if (count < (group.minSelect ?? 0)) return false;
  if (group.type === "SINGLE") return count <= 1;
  return group.maxSelect === null || group.maxSelect === undefined || count <= group.maxSelect;
}

/** How often one option can be taken. */
export const unitMaximum = (
  group: Pick<OptionGroup, "type" | "maxQtyPerItem">,
  item: Pick<OptionItem, "maxQuantity">,
): number => (group.type === "QUANTITY" ? (item.maxQuantity ?? group.maxQtyPerItem ?? Number.POSITIVE_INFINITY) : 1);

/** What an option costs: one that is an article costs what the article does, unless it is included. */
export function optionItemPrice(
  item: { price: number; productId?: string | null; includedFree?: boolean },
  product: { price: number } | undefined,
): number {
  if (!item.productId) return item.price;
  return item.includedFree ? 0 : (product?.price ?? item.price);
}

/**
 * Of more defaults than the group takes, the first ones are usual. A second one chosen in their place has to be said:
 * the kitchen reads nothing of what is usual.
 */
const isUsual = (group: OptionGroup, item: OptionItem): boolean =>
  group.items
    .filter(({ isDefault }) => isDefault)
    .slice(0, groupMaximum(group))
    .some(({ id }) => id === item.id);

export const toOptionSelection = (group: OptionGroup, item: OptionItem): SelectedOption => ({
  id: item.id,
  name: item.name,
  price: item.price,
  groupId: group.id,
  groupName: group.name,
  productId: item.productId ?? null,
  isDefault: isUsual(group, item),
});

const removalLine = (group: OptionGroup, item: OptionItem): SelectedOption => ({
  id: item.id,
  name: tr("Sans {{p0}}", { p0: item.name }),
  price: 0,
  groupId: group.id,
  groupName: group.name,
  productId: null,
  isDefault: false,
  removed: true,
});

/** What each option of a group is charged: the dearest plain ones are free, those that are products never are. */
function chargedPrices(group: OptionGroup, options: readonly SelectedOption[]): number[] {
  const charged = options.map((option) => Math.max(0, option.price));
  const plain = options.map((_, index) => index).filter((index) => !options[index]?.productId);
  plain.sort((a, b) => (options[b]?.price ?? 0) - (options[a]?.price ?? 0) || a - b);
  for (const index of plain.slice(0, freeOptionAllowance(group))) charged[index] = 0;
  return charged;
}

/** What the options add to the price of the product. */
export function optionsSurcharge(groups: readonly OptionGroup[], selection: OptionSelectionMap): number {
  let sum = 0;

  for (const group of groups) {
    if (isIngredientGroup(group)) continue;
    for (const price of chargedPrices(group, selection[group.id] ?? [])) sum += price;
  }

  return round2(sum);
}

/** The same choices, each at the price it is charged. */
export const priceOptionSelections = (
  groups: readonly OptionGroup[],
  selection: OptionSelectionMap,
): Record<string, SelectedOption[]> =>
  Object.fromEntries(
    groups.map((group) => {
      const options = selection[group.id] ?? [];
      const prices = chargedPrices(group, options);
      return [group.id, options.map((option, index) => ({ ...option, price: prices[index] ?? 0 }))];
    }),
  );

const removedIds = (references: readonly { id: string; removed?: unknown }[]): Set<string> =>
  new Set(references.filter((ref) => ref.removed).map((ref) => ref.id));

/** The starting choice of an ingredient group: everything that is in stock and was not taken out. */
export function defaultGroupSelection(
  group: OptionGroup,
  references: readonly { id: string; removed?: unknown }[] = [],
): SelectedOption[] {
  const removed = removedIds(references);

  return group.items
    .filter((item) => isOptionAvailable(item) && !removed.has(item.id))
    .map((item) => toOptionSelection(group, item));
}

/**
 * What the line keeps of a group: the choices, and a "Sans …" for each default or ingredient left out. The kitchen
 * reads nothing of a default that was kept, and would make the dish with it.
 */
export function withRemovedOptions(group: OptionGroup, selections: readonly SelectedOption[]): SelectedOption[] {
  const leftOut = usualItems(group)
    .filter(({ id }) => !selections.some((option) => option.id === id))
    .map((item) => removalLine(group, item));

  // Kept ingredients are what the product is made of anyway.
  if (isIngredientGroup(group)) return leftOut;
  const isReplaced = selections.length > 0 && groupMaximum(group) === 1;
  return isReplaced ? [...selections] : [...selections, ...leftOut];
}

export interface ResolvedOptions {
  selectedOptions: SelectedOption[];
  price: number;
}

/** Turns references into options and a price; null when any of them cannot be honoured. */
export function resolveOptionSelection(
  product: Pick<Product, "price" | "effectivePrice" | "optionGroups">,
  references: readonly { id: string; removed?: unknown }[],
): ResolvedOptions | null {
  const removed = removedIds(references);
  const timesWanted = (item: OptionItem) => references.filter((ref) => !ref.removed && ref.id === item.id).length;
  const matched = new Set<string>();
  const selection: Record<string, SelectedOption[]> = {};

  for (const group of product.optionGroups) {
    const available = group.items.filter(isOptionAvailable);
    for (const { id } of usualItems(group)) if (removed.has(id)) matched.add(`-${id}`);

    if (isIngredientGroup(group)) {
      selection[group.id] = defaultGroupSelection(group, references);
      continue;
    }

    const unitsOf = (item: OptionItem) =>
      group.type === "QUANTITY" ? timesWanted(item) : Math.min(1, timesWanted(item));
    const chosen = available.flatMap((item) => Array.from({ length: unitsOf(item) }, () => item));
    if (!isSelectionCountValid(group, chosen.length) || chosen.some((item) => unitsOf(item) > unitMaximum(group, item)))
      return null;

    for (const { id } of chosen) matched.add(`+${id}`);
    selection[group.id] = chosen.map((item) => toOptionSelection(group, item));
  }

  if (references.some((ref) => !matched.has(`${ref.removed ? "-" : "+"}${ref.id}`))) return null;

  const priced = priceOptionSelections(product.optionGroups, selection);

  return {
    selectedOptions: product.optionGroups.flatMap((group) => withRemovedOptions(group, priced[group.id] ?? [])),
    price: round2((product.effectivePrice ?? product.price) + optionsSurcharge(product.optionGroups, selection)),
  };
}
