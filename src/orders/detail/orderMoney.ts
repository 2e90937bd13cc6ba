import { round2 } from "@/core/lib/money";
import { isPaidPriceLine, type Order, type OrderItem } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { moneyOfLines, pointsOfLines, type RefundableOrder } from "@/pricing/refundShare";
import { vatOf } from "@/pricing/vat";

const sum = <T>(list: readonly T[], amount: (entry: T) => number): number =>
  list.reduce((total, entry) => total + amount(entry), 0);

export interface OrderVat {
  lines: Array<{ rate: number; ht: number; vat: number }>;
  totalHt: number;
  totalVat: number;
}

/** The tax in an order's total, by rate. */
export function orderVatBreakdown({
  items,
  totalAmount,
}: {
  items: readonly Pick<OrderItem, "totalPrice" | "taxRate" | "taxParts" | "rewardAmount">[];
  totalAmount: number;
}): OrderVat | undefined {
  if (sum(items, (item) => item.totalPrice) <= 0) return undefined;
  const lines = Object.entries(vatOf(items, totalAmount))
    .map(([rate, { ht, tva }]) => ({ rate: Number(rate), ht, vat: tva }))
    .sort((a, b) => a.rate - b.rate);

  return { lines, totalHt: round2(sum(lines, (line) => line.ht)), totalVat: round2(sum(lines, (line) => line.vat)) };
}

type Refundable = Pick<
  Order,
  "items" | "totalAmount" | "deliveryFee" | "refundedItemIds" | "loyaltyDiscountAmount" | "loyaltyRewardName"
>;

/**
 * A plain server says what a reward was worth, and not which dish it paid: the one of its name, or else the only one at
 * that price. Spread over all of them, it would make the others cheaper than what their customer has paid.
 */
function withReward({
  items,
  loyaltyDiscountAmount: value,
  loyaltyRewardName: name,
}: Refundable): readonly OrderItem[] {
  if (!value || !name || items.some(({ rewardAmount }) => rewardAmount)) return items;
  const atItsPrice = items.filter(({ totalPrice, quantity }) => round2(totalPrice / quantity - value) === 0);
  const paid = items.find((line) => line.name === name) ?? (atItsPrice.length === 1 ? atItsPrice[0] : undefined);
  return items.map((line) => (line === paid ? { ...line, rewardAmount: value } : line));
}

const refundable = (order: Refundable): RefundableOrder => ({
  lines: withReward(order),
  paidForLines: order.totalAmount - (order.deliveryFee ?? 0),
  refundedIds: order.refundedItemIds,
});

/** The share of the total that belongs to some lines, or the total when none is chosen. */
export const selectionAmount = (order: Refundable, selected: ReadonlySet<string>): number =>
  selected.size === 0 ? order.totalAmount : moneyOfLines(refundable(order), [...selected]);

/** How many dishes are in some lines, or in the whole order when none is chosen. */
export const dishCount = ({ items }: Pick<Order, "items">, selected: ReadonlySet<string> = new Set()): number =>
  sum(items, (item) => ((selected.size === 0 ? !isPaidPriceLine(item) : selected.has(item.id)) ? item.quantity : 0));

/** The points or stamps that go back to the customer with some lines. A plain server does not tell. */
export const selectionPoints = (
  order: Refundable & Pick<Order, "loyaltyLeft">,
  selected: ReadonlySet<string>,
): number => (order.loyaltyLeft ? pointsOfLines(refundable(order), [...selected], order.loyaltyLeft) : 0);

/** What can still be given back: of some lines, or of everything that was paid. */
export function creditableAmount(order: Order, selected: ReadonlySet<string> = new Set()): number {
  const kept = Math.max(0, round2(order.totalAmount - (order.refundedAmount ?? 0) - owedFor(order).left));
  return selected.size === 0 ? kept : Math.min(kept, selectionAmount(order, selected));
}

export const isPartialSelection = (selected: ReadonlySet<string>, lineCount: number): boolean =>
  selected.size > 0 && selected.size < lineCount;
