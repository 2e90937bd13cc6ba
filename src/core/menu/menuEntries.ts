import { isMissing, toNumber } from "@/core/lib/json";

/** One product of a menu, as it is written. */
export interface MenuOverrideInput {
  productId: string;
  /** Null: the menu asks the product's own price. */
  priceOverride: number | null;
  isVisible: boolean;
}

interface Entry {
  productId?: unknown;
  priceOverride?: unknown;
  isVisible?: unknown;
}

/** The entry as it is written back; without one, that of a product which is new in the menu. */
export const entryInput = (productId: string, { priceOverride, isVisible }: Entry = {}): MenuOverrideInput => ({
  productId,
  priceOverride: isMissing(priceOverride) || priceOverride === "" ? null : toNumber(priceOverride),
  isVisible: isVisible !== false,
});

/**
 * What has to be written for a menu to hold the `chosen` products, where it held those of `before` when the person
 * began. One that stays keeps its price; one that was hidden and is chosen anew is shown.
 */
export function entryChanges(
  entries: readonly Entry[],
  before: readonly string[],
  chosen: readonly string[],
): { written: MenuOverrideInput[]; removed: string[] } {
  const known = new Map(entries.map((entry) => [entry.productId, entry]));
  const isToWrite = (id: string) => !known.has(id) || (known.get(id)?.isVisible === false && !before.includes(id));

  return {
    written: chosen.filter(isToWrite).map((id) => ({ ...entryInput(id, known.get(id)), isVisible: true })),
    removed: before.filter((id) => known.has(id) && !chosen.includes(id)),
  };
}
