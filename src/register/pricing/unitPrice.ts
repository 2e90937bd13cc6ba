import { round2 } from "@/core/lib/money";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import type { SelectedOption, ServiceMode } from "@/core/orders/order";
import { applyMenuPrice, effectivePriceOf, tierPriceDelta } from "../catalog/menuSelection";
import { optionsSurcharge, priceOptionSelections, toOptionSelection } from "./options";

/** An option as an order request names it: by id, without a price. */
export interface RequestedOption {
  id: string;
  name?: string;
  removed?: boolean | null;
  subOptions?: readonly RequestedOption[] | null;
}

export interface PricedOptions {
  /** In the order of the product's groups, each at the price it is charged. */
  options: SelectedOption[];
  /** What they add to the product's price. */
  surcharge: number;
  /** Options that the product no longer has. */
  unknownIds: string[];
}

type OptionOwner = { optionGroups: readonly OptionGroup[] };

export const COMPOSED_NAME_SEPARATOR = " · ";

/** The price of an option that is itself a product with options: its own, and what those cost. */
export const composedOptionPrice = (price: number, subOptions: ReadonlyArray<{ price: number }>): number =>
  round2(price + subOptions.reduce((sum, option) => sum + Math.max(0, option.price), 0));

/** A sub-option that was left out may only show it by its name ("Sans …"). */
const isLeftOut = (option: RequestedOption, item: OptionItem): boolean =>
  Boolean(option.removed) || (option.name !== undefined && option.name !== item.name && !option.name.startsWith(`${item.name}${COMPOSED_NAME_SEPARATOR}`));

/** Prices the options of a request by the same rules as the options picker. `productOf` finds the product that an option stands for. */
export function priceRequestedOptions(owner: OptionOwner, requested: readonly RequestedOption[], productOf: (id: string) => OptionOwner | undefined, isNested = false): PricedOptions {
  const selection: Record<string, SelectedOption[]> = {};
  const removals: Record<string, SelectedOption[]> = {};
  const unknownIds: string[] = [];
  for (const option of requested) {
    const group = owner.optionGroups.find((candidate) => candidate.items.some((item) => item.id === option.id));
    const item = group?.items.find((candidate) => candidate.id === option.id);
    if (!group || !item) {
      unknownIds.push(option.id);
      continue;
    }
    const chosen = toOptionSelection(group, item);
    if (option.removed || (isNested && isLeftOut(option, item))) {
      (removals[group.id] ??= []).push({ ...chosen, name: option.name ?? item.name, price: 0, productId: null, isDefault: false, removed: true });
      continue;
    }
    const linked = option.subOptions?.length && item.productId ? productOf(item.productId) : undefined;
    if (linked) {
      const inner = priceRequestedOptions(linked, option.subOptions ?? [], productOf, true);
      unknownIds.push(...inner.unknownIds);
      chosen.price = composedOptionPrice(item.price, inner.options);
      chosen.name = option.name ?? item.name;
      chosen.subOptions = inner.options;
    }
    (selection[group.id] ??= []).push(chosen);
  }
  const priced = priceOptionSelections(owner.optionGroups, selection);
  return {
    options: owner.optionGroups.flatMap((group) => [...(priced[group.id] ?? []), ...(removals[group.id] ?? [])]),
    surcharge: optionsSurcharge(owner.optionGroups, selection),
    unknownIds,
  };
}

export interface ProductSale {
  product: Product;
  serviceMode: ServiceMode;
  /** The price of a timed menu in force. */
  menuPrice?: number | null;
  quantity: number;
  /** What the options add. */
  surcharge?: number;
}

/** The unit price of a product line, as the cart comes to it: price of the moment, options, then the quantity's tier. */
export function productUnitPrice({ product, serviceMode, menuPrice, quantity, surcharge = 0 }: ProductSale): number {
  const price = round2(effectivePriceOf(applyMenuPrice(product, serviceMode, menuPrice)) + surcharge);
  return Math.max(0, round2(price + tierPriceDelta(product, serviceMode, menuPrice, quantity)));
}

/** The unit price of a combo: its own, the extras of the chosen products and what their options cost. */
export const comboUnitPrice = (price: number, choices: ReadonlyArray<{ extraPrice: number; options?: ReadonlyArray<{ price: number }> | null }>): number =>
  round2(choices.reduce((sum, choice) => sum + choice.extraPrice + (choice.options ?? []).reduce((total, option) => total + Math.max(0, option.price), 0), price));
