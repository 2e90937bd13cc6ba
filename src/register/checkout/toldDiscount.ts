import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { fetchOrder, setOrderDiscount } from "@/core/orders/service/orderService";
import { totalsOf } from "../cart/cartTotals";
import type { Sale } from "./sale";

/**
 * A percentage is sent as one: as an amount it would soon pay for another dish whole, and a dish that leaves the order
 * would give back more than was paid for it. A server that makes another sum of it gets the amount that the customer
 * was told. Prices that have changed are no matter of the discount, and stay as the server has them.
 */
export async function withToldDiscount(order: Order, { cart, amounts }: Sale): Promise<Order> {
  const { id, discountType, discountAmount, totalAmount } = order;
  if (discountType !== "percent") return order;
  const value = round2(totalsOf(cart).discountAmount);
  const told = round2(amounts.grandTotal - cart.tip);
  const isOtherPrice = typeof discountAmount === "number" && round2(totalAmount + discountAmount - value) !== told;
  if (totalAmount === told || isOtherPrice) return order;

  try {
    await setOrderDiscount(id, { type: "amount", value });
    return { ...order, ...(await fetchOrder(id)) };
  } catch (error) {
    // The payment compares the totals once more.
    reportError("checkout:toldDiscount", error);
    return order;
  }
}
