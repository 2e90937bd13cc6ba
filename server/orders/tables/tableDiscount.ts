import { round2 } from "@/core/lib/money";
import { betterBill } from "@/pricing/discountOrFormula";
import { spreadAmountDiscount } from "@/pricing/spreadDiscount";
import type { OrderRecord } from "../../model";
import { withDiscount } from "../prices/orderDiscount";
import { applyTableFormulas, formulasAt, totalOrder } from "../prices/totals";
import type { RequestedOrderDiscount } from "../requests";
import type { Desk } from "../rights/desk";

/** An order with another discount, or without one. */
export const withOrderDiscount = (
  desk: Desk,
  order: OrderRecord,
  discount: RequestedOrderDiscount | null,
): OrderRecord => totalOrder(desk, withDiscount(order, discount));

/** An order with its share of its table's discount. A larger one that a colleague gave to this order alone stays. */
export function withTableDiscount(desk: Desk, order: OrderRecord, share: RequestedOrderDiscount | null): OrderRecord {
  const shared = withOrderDiscount(desk, order, share);
  if (!order.isDiscountOfTable && order.discountAmount > shared.discountAmount) return order;
  return shared.discountType ? { ...shared, isDiscountOfTable: true } : shared;
}

/** The orders of a bill with the deals over all of them, and with its discount. */
function pricedTogether(
  desk: Desk,
  unpaid: readonly OrderRecord[],
  paid: readonly OrderRecord[],
  discount: RequestedOrderDiscount | null,
): OrderRecord[] {
  const orders =
    formulasAt(desk).length > 0
      ? applyTableFormulas(desk, unpaid, discount !== null).map((order) => totalOrder(desk, order))
      : unpaid;

  if (!discount) return [...orders];

  const given = discount.type === "amount" ? paid.reduce((sum, order) => sum + order.discountAmount, 0) : 0;
  const bases = orders.map(({ id, items }) => ({ id, base: items.reduce((sum, { subtotal }) => sum + subtotal, 0) }));
  const shares = spreadAmountDiscount(bases, { ...discount, value: Math.max(0, round2(discount.value - given)) });
  return orders.map((order, index) => withTableDiscount(desk, order, shares[index]?.discount ?? null));
}

/**
 * What a bill's unpaid orders come to once a till collects them together: with the better of the discount and the deals
 * that it switches off, as the till has it. Writes nothing.
 */
export function chargedTogether(
  desk: Desk,
  unpaid: readonly OrderRecord[],
  paid: readonly OrderRecord[],
  discount: RequestedOrderDiscount | null,
): OrderRecord[] {
  if (!discount) return pricedTogether(desk, unpaid, paid, null);
  const undiscounted = () => unpaid.map((order) => withTableDiscount(desk, order, null));

  return betterBill(
    (hasDiscount) => pricedTogether(desk, hasDiscount ? unpaid : undiscounted(), paid, hasDiscount ? discount : null),
    formulasAt(desk),
    (orders) => ({ due: orders.reduce((sum, { total }) => sum + total, 0), formulas: 0 }),
  ).bill;
}
