import { round2 } from "@/core/lib/money";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import type { OrderItemOption, SelectedOption } from "@/core/orders/order";
import { leftOutName } from "@/core/orders/texts/leftOutName";
import {
  defaultGroupSelection,
  groupMaximum,
  isIngredientGroup,
  isOptionAvailable,
  type OptionSelectionMap,
  toOptionSelection,
  unitMaximum,
  usualItems,
} from "@/pricing/options";
import { linkedProduct } from "./catalogProducts";

/** An option under composition: it stands for a product that has options of its own. */
export interface Composition {
  group: OptionGroup;
  item: OptionItem;
  product: Product;
  /** Nobody has tapped it: it is asked on the way into the cart, which goes on afterwards. */
  isOnTheWay?: true;
}

export const isGroupSatisfied = (group: OptionGroup, chosen: readonly SelectedOption[]): boolean =>
  group.minSelect <= 0 || isIngredientGroup(group) || chosen.length >= group.minSelect;

/** A line's option at today's price; one that was composed keeps what it was composed of. */
function chosenBefore(group: OptionGroup, line: SelectedOption): SelectedOption[] {
  const item = group.items.find(({ id }) => id === line.id);
  if (!item || line.removed) return [];
  const option = toOptionSelection(group, item);

  return [
    line.subOptions?.length ? { ...option, name: line.name, price: line.price, subOptions: line.subOptions } : option,
  ];
}

function initialChoice(group: OptionGroup, lines: readonly SelectedOption[]): SelectedOption[] {
  if (isIngredientGroup(group)) return defaultGroupSelection(group, lines);
  const isKnown = lines.some((line) => group.items.some(({ id }) => id === line.id));
  const chosen = isKnown
    ? lines.flatMap((line) => chosenBefore(group, line))
    : usualItems(group).map((item) => toOptionSelection(group, item));

  // More than the group allows could never be confirmed as they stand.
  return withinUnitMaximum(group, chosen).slice(0, groupMaximum(group));
}

interface MenuOption {
  group: OptionGroup;
  item: OptionItem;
  isLeftOut: boolean;
}

/**
 * The option in the menu as it is now. A dish that is an option is called by what was chosen of it, so the id tells it.
 * Some orders have names alone, and a menu that was made anew has other ids.
 */
export function findOption(
  { id, name, groupName, removed }: Pick<OrderItemOption, "id" | "name" | "groupName" | "removed">,
  groups: readonly OptionGroup[],
): MenuOption | undefined {
  const choices = groups.flatMap((group) => group.items.map((item) => ({ group, item })));
  const named = choices.filter(({ group }) => !groupName || group.name === groupName);
  const chosen =
    choices.find(({ item }) => item.id === id) ?? (removed ? undefined : named.find(({ item }) => item.name === name));

  if (chosen) return { ...chosen, isLeftOut: Boolean(removed) };

  const leftOut = named.find(({ group, item }) => item.name === leftOutName(name) && usualItems(group).length > 0);
  return leftOut && { ...leftOut, isLeftOut: true };
}

/** What is chosen when the picker opens: the line's own options, else the defaults. */
export function initialSelection(
  groups: readonly OptionGroup[],
  lines: readonly SelectedOption[] = [],
): OptionSelectionMap {
  const known = lines.flatMap((line) => {
    const found = findOption(line, groups);
    return found ? [{ ...line, id: found.item.id, removed: found.isLeftOut }] : [];
  });

  return Object.fromEntries(groups.map((group) => [group.id, initialChoice(group, known)]));
}

const unitsOf = (chosen: readonly SelectedOption[], id: string): number =>
  chosen.filter((option) => option.id === id).length;

/** What the group lets one take of each option. */
const withinUnitMaximum = (group: OptionGroup, chosen: readonly SelectedOption[]): SelectedOption[] =>
  chosen.filter((option, index) => {
    const item = group.items.find(({ id }) => id === option.id);
    return !item || unitsOf(chosen.slice(0, index), option.id) < unitMaximum(group, item);
  });

export const isChosen = (chosen: readonly SelectedOption[], item: OptionItem): boolean =>
  chosen.some(({ id }) => id === item.id);

/** Whether a tap on the item does anything. */
export const canTap = (group: OptionGroup, chosen: readonly SelectedOption[], item: OptionItem): boolean =>
  isOptionAvailable(item) && (group.type === "SINGLE" || isChosen(chosen, item) || chosen.length < groupMaximum(group));

/** What a tap leaves chosen. */
export function tapOption(
  group: OptionGroup,
  chosen: readonly SelectedOption[],
  item: OptionItem,
): readonly SelectedOption[] {
  if (!canTap(group, chosen, item)) return chosen;

  const option = toOptionSelection(group, item);
  if (group.type === "SINGLE") return isChosen(chosen, item) && group.minSelect <= 0 ? [] : [option];
  if (group.type === "QUANTITY")
    return chosen.length < groupMaximum(group) && unitsOf(chosen, item.id) < unitMaximum(group, item)
      ? [...chosen, option]
      : chosen;
  return isChosen(chosen, item) ? chosen.filter(({ id }) => id !== item.id) : [...chosen, option];
}

export function removeOneUnit(chosen: readonly SelectedOption[], item: OptionItem): readonly SelectedOption[] {
  const last = chosen.findLastIndex(({ id }) => id === item.id);
  return chosen.filter((_, index) => index !== last);
}

/** It has to be answered, the usual choice does not do so, and something is left to choose. */
const isOpenQuestion = (group: OptionGroup): boolean =>
  usualItems(group).length < group.minSelect && group.items.some(isOptionAvailable);

/**
 * A usual side is chosen beforehand, so nobody was asked for the sauce that it must have: the cook would not know it. A
 * group that is counted asks for none of its options.
 */
export function unaskedDish(groups: readonly OptionGroup[], selected: OptionSelectionMap): Composition | undefined {
  for (const group of groups.filter(({ type }) => type === "SINGLE" || type === "MULTIPLE")) {
    for (const { id, subOptions } of selected[group.id] ?? []) {
      const item = group.items.find((candidate) => candidate.id === id);
      const product = item && !subOptions ? linkedProduct(item) : undefined;
      if (item && product?.optionGroups.some(isOpenQuestion)) return { group, item, product, isOnTheWay: true };
    }
  }

  return undefined;
}

/** An option that stands for a product with options of its own, with what was chosen of them. */
export function composeOption(group: OptionGroup, item: OptionItem, subOptions: SelectedOption[]): SelectedOption {
  const option = toOptionSelection(group, item);
  if (subOptions.length === 0) return option;
  const surcharge = subOptions.reduce((sum, { price }) => sum + Math.max(0, price), 0);

  return {
    ...option,
    name: `${item.name} · ${subOptions.map(({ name }) => name).join(", ")}`,
    price: round2(item.price + surcharge),
    subOptions,
  };
}

export const withComposedOption = (
  group: OptionGroup,
  chosen: readonly SelectedOption[],
  option: SelectedOption,
): readonly SelectedOption[] =>
  group.type === "SINGLE" ? [option] : [...chosen.filter(({ id }) => id !== option.id), option];
