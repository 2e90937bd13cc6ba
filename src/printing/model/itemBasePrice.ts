import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";

export interface PricedOption {
  price?: unknown;
}

/** What the options add to one unit. */
export const positiveOptionsTotal = (options: ReadonlyArray<PricedOption | string> | null | undefined): number =>
  (options ?? []).reduce(
    (sum, option) => sum + (typeof option === "string" ? 0 : Math.max(0, toNumber(option.price))),
    0,
  );

/** The unit price without its options. */
export const itemBasePrice = (unitPrice: unknown, options?: ReadonlyArray<PricedOption | string> | null): number =>
  Math.max(0, round2(toNumber(unitPrice) - positiveOptionsTotal(options)));
