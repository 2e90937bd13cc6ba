import { round2 } from "@/core/lib/money";
import type { LineDiscount, Order } from "./order";

export interface SentDiscount<Type extends string = LineDiscount["type"]> {
  type: Type;
  value: number;
  ours?: { grantedBy: string };
}

/** The unit price after a line's discount. Without one the price stays as it is, unrounded. */
export function applyDiscount(price: number, discount?: LineDiscount | null): number {
  if (!discount) return price;
  if (discount.type === "free") return 0;
  const off =
    discount.type === "percent" ? (price * Math.min(100, discount.value)) / 100 : Math.min(discount.value, price);

  return round2(Math.max(0, price - off));
}

/** As it is sent: only our back end asks who gave it. */
export const sentDiscount = <Type extends string>({
  type,
  value,
  grantedBy,
}: {
  type: Type;
  value: number;
  grantedBy?: string;
}): SentDiscount<Type> => ({ type, value, ...(grantedBy ? { ours: { grantedBy } } : {}) });

/** What formula deals take off an order. */
export const savingOf = ({ items }: Pick<Order, "items">): number =>
  round2(items.reduce((sum, { formula }) => sum + (formula?.amount ?? 0), 0));

export const savingsOf = (orders: readonly Order[]): number =>
  round2(orders.reduce((sum, order) => sum + savingOf(order), 0));

/** Whether nothing is left of the price. What a discount is called does not count: 99.999 % is a free item too. */
export const isGivenAway = (price: number, discount: LineDiscount | null | undefined): boolean =>
  discount?.type === "free" || (price > 0 && applyDiscount(price, discount) === 0);

type GivenDiscount = Pick<LineDiscount, "type" | "value"> | null | undefined;

/** The server knows an offered dish as one at 100 %. */
const isOffered = (discount: GivenDiscount): boolean =>
  discount?.type === "free" || (discount?.type === "percent" && discount.value >= 100);

/** Whoever gave it. Two dishes without a discount have the same. */
export const isSameDiscount = (one: GivenDiscount, other: GivenDiscount): boolean =>
  isOffered(other) ? isOffered(one) : one?.type === other?.type && one?.value === other?.value;

/** The short label of a line or order discount: "Offert", "-12.5%" or "-2.50 €". */
export function formatDiscountLabel(
  discount: { type: string; value: number },
  options: { currency?: string } = {},
): string {
  if (discount.type === "free" || (discount.type === "percent" && discount.value >= 100)) return "Offert";
  if (discount.type === "percent") return `-${round2(discount.value)}%`;
  return `-${discount.value.toFixed(2)}${options.currency ? ` ${options.currency}` : ""}`;
}
