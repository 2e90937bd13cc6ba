import type { OrderDiscount } from "@/core/orders/order";

/**
 * A discount on the whole table as discounts on its orders: an amount goes by their worth, the last takes what rounding
 * leaves. Each share is the discount whole, with who gave it, but for its value.
 */
export function spreadAmountDiscount<D extends Pick<OrderDiscount, "type" | "value">>(
  orders: ReadonlyArray<{ id: string; base: number }>,
  discount: D,
): Array<{ id: string; discount: D | null }> {
  if (discount.type === "percent") return orders.map(({ id }) => ({ id, discount }));

  const total = orders.reduce((sum, { base }) => sum + base, 0);
  const cents = Math.round(Math.min(discount.value, total) * 100);
  let left = cents;

  return orders.map(({ id, base }, index) => {
    const share = index === orders.length - 1 ? left : Math.min(left, Math.round((cents * base) / (total || 1)));
    left -= share;
    return { id, discount: share > 0 ? { ...discount, value: share / 100 } : null };
  });
}
