import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { isLess, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { applyDiscount, isSameDiscount } from "@/core/orders/discount";
import type { Order, OrderItem } from "@/core/orders/order";
import { countedLess } from "@/core/orders/service/countedLess";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { fetchOrder, fullEditOrder, setOrderDiscount, setOrderItemDiscount } from "@/core/orders/service/orderService";
import { checkServerTotal } from "@/core/payments/paymentRules";
import { formatMoney, tr } from "@/i18n";
import type { CartLine } from "@/pricing/cartLine";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import { totalsOf } from "../cart/cartTotals";
import { isLineOf } from "../cart/soldCart";
import { aboutCartPrices } from "../catalog/cartPrices";
import { hasNewPrices } from "./newPrices";
import type { Sale } from "./sale";

/** Takes the line out of the cart's that became this dish. */
function takeLineOf(item: OrderItem, lines: CartLine[]): CartLine | undefined {
  const alike = lines.filter(
    ({ menuItemId, quantity, lineDiscount }) =>
      menuItemId === item.menuItemId && quantity === item.quantity && isSameDiscount(lineDiscount, item.lineDiscount),
  );
  // Each stands for one line: of two alike burgers, the one with bacon would cost what the other one does.
  const line = alike.find((dish) => isPreparedAlike(dish, item)) ?? alike[0];
  if (line) lines.splice(lines.indexOf(line), 1);
  return line;
}

/**
 * What a dish costs more than the customer was told comes off that dish. As a discount of the whole order it would be
 * missing when another dish is given back, and pay for what is left when some are cancelled.
 */
async function withToldDishes(order: Order, { cart }: Sale, isTold: (line: CartLine) => boolean): Promise<Order> {
  const lines = [...totalsOf(cart).lines];
  let isChanged = false;

  for (const item of order.items) {
    const line = takeLineOf(item, lines);
    // A discounted dish has no part in a deal.
    if (!line || item.formula || !isTold(line)) continue;

    const price = applyDiscount(line.price, line.lineDiscount);
    const originalUnitPrice = item.lineDiscount?.originalUnitPrice ?? item.unitPrice;
    if (!isLess(price, applyDiscount(originalUnitPrice, line.lineDiscount))) continue;

    const value = round2(originalUnitPrice - price);
    await setOrderItemDiscount(order.id, item.id, { ...line.lineDiscount, type: "amount", value }, uuid(), {});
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

  if (!(await hasNewPrices(order, told, sale))) return order;

  let dishes = by > 0 ? await withToldDishes(order, sale, () => true) : order;
  // What a menu or a deal has made cheaper in the same minute goes against it: too much came off.
  if (by > 0 && isLess(dishes.totalAmount, told)) dishes = (await fullEditOrder(order, request)).order;
  const { totalAmount } = dishes;
  // A deal that has ended is of several dishes.
  const counted = checkServerTotal({ localTotal: told, serverTotal: totalAmount }).ok
    ? dishes
    : await countedLess(dishes, round2(totalAmount - told), request);

  // The manager reads of a discount that this member has not given. A line of its own explains itself.
  if (counted && by > 0)
    toast(
      tr("Les prix viennent de changer : {{p0}} sont comptés en remise, le client paie ce qui était annoncé.", {
        p0: formatMoney(by),
      }),
      "info",
      { topic: aboutCartPrices(cart) },
    );

  return counted ?? dishes;
}

/** The order at the price that the customer was told, where the server lets it be. */
export async function withToldPrice(order: Order, sale: Sale, request: RegisterOrderInput): Promise<Order> {
  /** Some of a dish that was ordered are discounted: a plain server takes them for new ones, at the price of now. */
  const isOrdered = ({ cartId, lineDiscount }: CartLine) => Boolean(lineDiscount) && isLineOf(sale.editedOrder, cartId);

  try {
    return await atToldPrice(
      await withToldPercentage(await withToldDishes(order, sale, isOrdered), sale),
      sale,
      request,
    );
  } catch (error) {
    // Whoever goes on with it compares the totals once more.
    reportError("checkout:toldPrice", error);
    return { ...order, ...(await fetchOrder(order.id).catch(() => order)) };
  }
}
