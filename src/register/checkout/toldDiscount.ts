import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { isLess, round2 } from "@/core/lib/money";
import { applyDiscount, isSameDiscount } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { fetchOrder, setOrderDiscount, setOrderItemDiscount } from "@/core/orders/service/orderService";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import { totalsOf } from "../cart/cartTotals";
import { originOf } from "../cart/soldCart";
import type { Sale } from "./sale";

/**
 * Some of a dish that was ordered are discounted: a plain server takes them for new ones, at the price of now. After
 * happy hour the order would cost more with the discount than without it. So it gets the amount that leaves the price
 * that the customer was told.
 */
async function withToldDishes(order: Order, { cart, editedOrder }: Sale): Promise<Order> {
  const isOrdered = (cartId: string) => editedOrder?.items.some(({ id }) => id === originOf(cartId));
  const told = totalsOf(cart).lines.filter((line) => line.lineDiscount);
  let isChanged = false;

  for (const item of order.items) {
    const { id, menuItemId, quantity, lineDiscount } = item;
    const alike = told.filter(
      (dish) =>
        dish.menuItemId === menuItemId && dish.quantity === quantity && isSameDiscount(dish.lineDiscount, lineDiscount),
    );
    // Each stands for one line: of two alike burgers, the one with bacon would cost what the other one does.
    const line = alike.find((dish) => isPreparedAlike(dish, item)) ?? alike[0];
    if (line) told.splice(told.indexOf(line), 1);
    if (!line?.lineDiscount || !lineDiscount || !isOrdered(line.cartId)) continue;

    const price = applyDiscount(line.price, line.lineDiscount);
    const { originalUnitPrice } = lineDiscount;
    if (!isLess(price, applyDiscount(originalUnitPrice, line.lineDiscount))) continue;

    const value = round2(originalUnitPrice - price);
    await setOrderItemDiscount(order.id, id, { ...line.lineDiscount, type: "amount", value }, uuid(), {});
    isChanged = true;
  }

  return isChanged ? { ...order, ...(await fetchOrder(order.id)) } : order;
}

/**
 * A percentage is sent as one: as an amount it would soon pay for another dish whole, and a dish that leaves the order
 * would give back more than was paid for it. A server that makes another sum of it gets the amount that the customer
 * was told. Prices that have changed are no matter of the discount, and stay as the server has them.
 */
async function withToldPercentage(order: Order, { cart, amounts }: Sale): Promise<Order> {
  const { id, discountType, discountAmount, totalAmount } = order;
  if (discountType !== "percent") return order;

  const value = round2(totalsOf(cart).discountAmount);
  const told = round2(amounts.grandTotal - cart.tip);
  const isOtherPrice = typeof discountAmount === "number" && round2(totalAmount + discountAmount - value) !== told;
  if (totalAmount === told || isOtherPrice) return order;

  await setOrderDiscount(id, { type: "amount", value });
  return { ...order, ...(await fetchOrder(id)) };
}

/** The order with its discounts worth what the customer was told, where the server lets them be. */
export async function withToldDiscount(order: Order, sale: Sale): Promise<Order> {
  try {
    return await withToldPercentage(await withToldDishes(order, sale), sale);
  } catch (error) {
    // Whoever goes on with it compares the totals once more.
    reportError("checkout:toldDiscount", error);
    return { ...order, ...(await fetchOrder(order.id).catch(() => order)) };
  }
}
