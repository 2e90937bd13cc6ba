import { readDecimal } from "@/core/lib/money";
import { isGivenAway } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import type { LineDiscountRights } from "./useLineDiscountRights";

export type DiscountType = LineDiscount["type"];

/** A discount as it is being typed. */
export interface DiscountEntry {
  type: DiscountType;
  text: string;
}

export function entryOf(
  discount: { type: DiscountType; value: number } | null | undefined,
  offered: readonly DiscountType[],
): DiscountEntry {
  if (!discount || !offered.includes(discount.type)) return { type: offered[0] ?? "percent", text: "" };
  return { type: discount.type, text: discount.type === "free" ? "" : String(discount.value) };
}

export const offeredTypes = (order: readonly DiscountType[], { discount, offer }: LineDiscountRights): DiscountType[] =>
  order.filter((type) => (type === "free" ? offer : discount));

function typedDiscount({ type, text }: DiscountEntry, highest: number): LineDiscount | null {
  if (type === "free") return { type, value: 0 };
  const value = readDecimal(text);
  const most = type === "percent" ? 100 : highest;
  // Totals are sums of binary fractions: an amount equal to the total must not fail by a hair.
  return value > 0 && value < most + 0.0001 ? { type, value } : null;
}

/**
 * The typed discount, or null while it cannot be given, or not by this member. An amount may take off the whole `price`
 * at most.
 */
export function readEntry(
  entry: DiscountEntry,
  price: number,
  { offer }: Pick<LineDiscountRights, "offer">,
): LineDiscount | null {
  const typed = typedDiscount(entry, price);
  return offer || !isGivenAway(price, typed) ? typed : null;
}
