import { round2 } from "@/core/lib/money";
import type { TaxedLine, TaxedOrder } from "./receipts";

/** What a movement of money bought, or gave back. */
export interface SoldPart<L extends TaxedLine> {
  lines: readonly L[];
  /** How much of these lines: all of them once is 1, all of them given back is -1. */
  share: number;
  /** How much of what was taken off the whole order belongs to them. */
  weight: number;
  deliveryFee: number;
}

/** What cents of several lines may add up to. */
const ROUNDING = 0.05;

/** Money pays for the whole order in proportion, unless single lines are given back: those alone, at their own VAT. */
export function soldPart<L extends TaxedLine>(order: Pick<TaxedOrder, "total" | "deliveryFee"> & { items: readonly L[] }, paid: number, itemIds?: readonly string[]): SoldPart<L> {
  const lines = itemIds ? order.items.filter(({ id }) => itemIds.includes(id)) : [];
  const sum = (some: readonly TaxedLine[]) => some.reduce((total, line) => total + line.subtotal, 0);
  const all = sum(order.items);
  const weight = all > 0 ? sum(lines) / all : 0;
  const worth = weight * (order.total - order.deliveryFee);
  const beyond = Math.max(0, round2(Math.abs(paid) - worth));
  // More was given back than these lines cost: it was a gesture for the whole order, so it is spread over all its lines.
  if (worth <= 0 || beyond > order.deliveryFee + ROUNDING) {
    const share = order.total > 0 ? paid / order.total : 1;
    return { lines: order.items, share, weight: 1, deliveryFee: share * order.deliveryFee };
  }
  // The last lines may be given back together with the delivery.
  const deliveryFee = Math.sign(paid) * Math.min(beyond, order.deliveryFee);
  return { lines, share: (paid - deliveryFee) / worth, weight, deliveryFee };
}
