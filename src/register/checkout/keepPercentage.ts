import { reportError } from "@/core/errors/reportError";
import type { Order, OrderDiscount } from "@/core/orders/order";
import { fetchOrder, setOrderDiscount } from "@/core/orders/service/orderService";

/**
 * A percentage is sent as the amount that the customer was told. An order that waits for its payment may still change,
 * and an amount would soon pay for another dish whole: so a server that kept the amount alone gets the percentage,
 * unless it makes another sum of it.
 */
export async function keepPercentage(order: Order, given: OrderDiscount | null): Promise<void> {
  const { id, discountType, discountValue, totalAmount } = order;
  if (given?.type !== "percent" || discountType !== "amount" || !discountValue) return;

  try {
    await setOrderDiscount(id, { type: "percent", value: given.value });
    const kept = await fetchOrder(id);
    if (Math.abs(kept.totalAmount - totalAmount) > 0.005)
      await setOrderDiscount(id, { type: "amount", value: discountValue });
  } catch (error) {
    reportError("checkout:keepPercentage", error);
  }
}
