import { round2, ROUNDING } from "@/core/lib/money";
import { type SoldOrder, type TaxedLine, type TaxedOrder, worthOfLines } from "./receipts";

/**
 * What a movement of money bought, or gave back. A soup of 10 and a steak of 30, with 4 off the whole order, cost 36.
 * The steak alone has a `weight` of 30 / 40 = 0.75: 3 of the 4 were taken off for it, and it is worth 0.75 × 36 = 27.
 * These 27 given back are a `share` of -1.
 */
export interface SoldPart<L extends TaxedLine> {
  lines: readonly L[];
  /** How much of these lines: all of them once is 1, all of them given back is -1. */
  share: number;
  /** How much of what was taken off the whole order belongs to them. */
  weight: number;
  deliveryFee: number;
}

/**
 * Money pays in proportion for all of the order that was not given back before, unless single lines are given back:
 * those alone, at their own VAT.
 */
export function soldPart<O extends TaxedOrder>({
  order,
  paid,
  itemIds = [],
  refundedItemIds = [],
}: SoldOrder<O>): SoldPart<O["items"][number]> {
  const all = worthOfLines(order.items);
  const ofLines = order.total - order.deliveryFee;
  const lines = order.items.filter(({ id }) => itemIds.includes(id));
  const weight = all > 0 ? worthOfLines(lines) / all : 0;
  const worth = weight * ofLines;
  const beyond = Math.max(0, round2(Math.abs(paid) - worth));

  // More was given back than these lines cost: it was a gesture for the whole order, so it is spread over all that is
  // left of it.
  if (worth <= 0 || beyond > order.deliveryFee + ROUNDING) {
    const open = order.items.filter(({ id }) => !refundedItemIds.includes(id));
    const worthOfRest = worthOfLines(open);
    // All that cost anything was given back before: this is for the delivery alone, and no dish has a part in it.
    if (all > 0 && worthOfRest <= 0 && order.deliveryFee > 0)
      return { lines: open, share: paid / order.deliveryFee, weight: 0, deliveryFee: paid };

    const rest = worthOfRest > 0 ? { lines: open, weight: worthOfRest / all } : { lines: order.items, weight: 1 };
    const total = order.total - (1 - rest.weight) * ofLines;
    const share = total > 0 ? paid / total : 1;
    return { ...rest, share, deliveryFee: share * order.deliveryFee };
  }

  // The last lines may be given back together with the delivery.
  const deliveryFee = Math.sign(paid) * Math.min(beyond, order.deliveryFee);
  return { lines, share: (paid - deliveryFee) / worth, weight, deliveryFee };
}

/**
 * What was taken off the price goes with the dishes: a gesture before a change of the order leaves nothing of what the
 * dishes were given that go.
 */
export function reducedPart<O extends TaxedOrder>(sold: SoldOrder<O>): SoldPart<O["items"][number]> {
  const { order, refundedItemIds = [], times } = sold;
  const part = soldPart(sold);
  if (times === undefined) return part;

  const all = worthOfLines(order.items);
  const lines = part.lines.filter(({ id }) => !refundedItemIds.includes(id));
  return { ...part, lines, share: times, weight: all > 0 ? worthOfLines(lines) / all : 1 };
}
