import { round2 } from "@/core/lib/money";
import type { Combo, ComboStep, Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import type { ComboChoice } from "@/core/orders/service/orderRequest";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { tr } from "@/i18n";
import { type CartLine, isComboLine, optionsPrice } from "@/pricing/cartLine";
import { comboTaxes } from "@/pricing/comboTaxes";
import type { TaxPart } from "@/pricing/vat";

export interface ComboPick {
  productId: string;
  selectedOptions: SelectedOption[];
}

/** Step id → what is chosen in it, in the order chosen. */
export type ComboPicks = Readonly<Record<string, readonly ComboPick[]>>;

export interface ComboStepSummary {
  id: string;
  name: string;
  visible: string[];
  more: number;
}

const VISIBLE_NAMES = 3;

export const sortedSteps = (combo: Combo): ComboStep[] => [...combo.steps].sort((a, b) => a.order - b.order);

export const comboStepSummaries = (combo: Combo): ComboStepSummary[] =>
  sortedSteps(combo)
    .map(({ id, name, products }) => {
      const names = products.map(({ product }) => product.name).filter(Boolean);
      return { id, name, visible: names.slice(0, VISIBLE_NAMES), more: Math.max(0, names.length - VISIBLE_NAMES) };
    })
    .filter(({ visible }) => visible.length > 0);

/** Without a maximum (0), a step takes as many as it has products. */
export const selectionRangeHint = (minimum: number, maximum?: number | null): string => {
  if (maximum && minimum === maximum)
    return tr("Choisissez {{p0}} article{{p1}}", { p0: minimum, p1: minimum > 1 ? "s" : "" });
  return maximum ? `Min ${minimum}, max ${maximum}` : `Min ${minimum}`;
};

export const hasRequiredOptions = (product: Pick<Product, "optionGroups">): boolean =>
  product.optionGroups.some((group) => group.minSelect > 0);

/** One more choice: it takes the place of the only one, and a full step stays as it is. */
export function addPick(step: ComboStep, picks: readonly ComboPick[], pick: ComboPick): readonly ComboPick[] {
  const maximum = step.maxSelect || step.products.length;
  if (maximum === 1) return [pick];
  return picks.length < maximum ? [...picks, pick] : picks;
}

/** What choosing the product adds to the price of the combo. */
export const pickSurcharge = (step: ComboStep, { productId, selectedOptions }: ComboPick): number =>
  (step.products.find((choice) => choice.productId === productId)?.extraPrice ?? 0) + optionsPrice(selectedOptions);

export const comboPrice = (combo: Combo, picks: ComboPicks): number =>
  round2(
    combo.steps.reduce(
      (sum, step) => (picks[step.id] ?? []).reduce((subtotal, pick) => subtotal + pickSurcharge(step, pick), sum),
      combo.price,
    ),
  );

export const toComboChoices = (combo: Combo, picks: ComboPicks): ComboChoice[] =>
  sortedSteps(combo).flatMap((step) => (picks[step.id] ?? []).map((pick) => ({ stepId: step.id, ...pick })));

/** What of a combo's line is taxed at which rate: as the server books it, for a receipt that cannot wait for it. */
export function comboLineTaxes(
  { comboMenuId, comboSelections = [] }: Pick<CartLine, "comboMenuId" | "comboSelections">,
  combos: readonly Combo[],
): TaxPart[] {
  const combo = combos.find(({ id }) => id === comboMenuId);
  if (!combo) return [];
  const dishes = comboSelections.flatMap(({ stepId, productId, selectedOptions = [] }) => {
    const step = combo.steps.find(({ id }) => id === stepId);
    const product = step?.products.find((choice) => choice.productId === productId)?.product;
    if (!step || !product) return [];

    const { vatRate, originalPrice, price } = product;
    return { vatRate, menuPrice: originalPrice ?? price, extra: pickSurcharge(step, { productId, selectedOptions }) };
  });

  return comboTaxes(combo.price, dishes);
}

/**
 * The dishes of a combo's line with how they are wanted: by these two lunches are told apart, and read back to the
 * customer.
 */
export function comboDishes(
  { comboMenuId, comboSelections = [] }: Pick<CartLine, "comboMenuId" | "comboSelections">,
  combos: readonly Combo[],
): string[] {
  const products = combos.find(({ id }) => id === comboMenuId)?.steps.flatMap((step) => step.products) ?? [];

  return comboSelections.flatMap(({ productId, selectedOptions }) => {
    const name = products.find((choice) => choice.productId === productId)?.product.name;
    if (!name) return [];
    const options = optionSummaryText(selectedOptions);
    return [options ? `${name} (${options})` : name];
  });
}

/** Whoever pays for their own lunch, or confirms it, is shown which one that is. */
export const withComboDishes = (lines: readonly CartLine[], combos: readonly Combo[]): CartLine[] =>
  lines.map((line) =>
    isComboLine(line)
      ? { ...line, selectedOptions: comboDishes(line, combos).map((name) => ({ id: name, name, price: 0 })) }
      : line,
  );
