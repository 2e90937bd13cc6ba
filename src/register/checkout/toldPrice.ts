import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { isLess, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { applyDiscount, isSameDiscount } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { countedLess } from "@/core/orders/service/countedLess";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { fetchOrder, setOrderDiscount, setOrderItemDiscount } from "@/core/orders/service/orderService";
import { checkServerTotal } from "@/core/payments/paymentRules";
import { formatMoney, tr } from "@/i18n";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import { totalsOf } from "../cart/cartTotals";
import { isLineOf } from "../cart/soldCart";
import { aboutCartPrices } from "../catalog/cartPrices";
import { hasNewPrices } from "./newPrices";
import type { Sale } from "./sale";

/**
 * Some of a dish that was ordered are discounted: a plain server takes them for new ones, at the price of now. After
 * happy hour the order would cost more with the discount than without it. So it gets the amount that leaves the price
 * that the customer was told.
 */
async function withToldDishes(order: Order, { cart, editedOrder }: Sale): Promise<Order> {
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
    if (!line?.lineDiscount || !lineDiscount || !isLineOf(editedOrder, line.cartId)) continue;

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
 * was told. Prices that have changed are no matter of this discount.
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

/**
 * Happy hour has ended since the payment was opened, or somebody has changed a price. The customer pays what they were
 * told, and may have done so already at another terminal: the order gets that price. A difference that no new price
 * explains stops the payment.
 */
async function atToldPrice(order: Order, sale: Sale, request: RegisterOrderInput): Promise<Order> {
  const { cart, amounts, editedOrder } = sale;
  const told = round2(amounts.grandTotal - cart.tip);
  const by = round2(order.totalAmount - told);
  if (checkServerTotal({ localTotal: told, serverTotal: order.totalAmount }).ok) return order;
  // Nobody pays more than they were told for what is only put off, and the cooks of a changed order would read of it.
  if (by < 0 && (request.paymentDeferred || editedOrder)) return order;

  const counted = (await hasNewPrices(order, told, sale)) ? await countedLess(order, by, request) : undefined;

  // The manager reads of a discount that this member has not given. A line of its own explains itself.
  if (counted && by > 0)
    toast(
      tr("Les prix viennent de changer : {{p0}} sont comptés en remise, le client paie ce qui était annoncé.", {
        p0: formatMoney(by),
      }),
      "info",
      { topic: aboutCartPrices(cart) },
    );

  return counted ?? order;
}

/** The order at the price that the customer was told, where the server lets it be. */
export async function withToldPrice(order: Order, sale: Sale, request: RegisterOrderInput): Promise<Order> {
  try {
    return await atToldPrice(await withToldPercentage(await withToldDishes(order, sale), sale), sale, request);
  } catch (error) {
    // Whoever goes on with it compares the totals once more.
    reportError("checkout:toldPrice", error);
    return { ...order, ...(await fetchOrder(order.id).catch(() => order)) };
  }
}
