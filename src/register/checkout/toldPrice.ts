import { untilAnswered } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { isLess, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { applyDiscount, isSameDiscount, savingOf } from "@/core/orders/discount";
import type { Order, OrderItem } from "@/core/orders/order";
import { countedLess } from "@/core/orders/service/countedLess";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { fetchOrder, setOrderDiscount, setOrderItemDiscount } from "@/core/orders/service/orderService";
import { checkServerTotal } from "@/core/payments/paymentRules";
import { formatMoney, tr } from "@/i18n";
import type { CartLine } from "@/pricing/cartLine";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import { totalsOf } from "../cart/cartTotals";
import { isLineOf } from "../cart/soldCart";
import { aboutCartPrices } from "../catalog/followPrices";
import { hasNewPrices } from "./newPrices";
import { type Sale, toldPriceOf } from "./sale";

/** A dish of the order, and the line of the cart that the customer was told the price of. */
interface ToldDish {
  item: OrderItem;
  line: CartLine;
}

/** A dish that a deal makes cheaper is left out: with a discount of its own it would have no part in it. */
function toldDishes({ items }: Order, { cart }: Sale): ToldDish[] {
  const lines = [...totalsOf(cart).lines];

  return items.flatMap((item) => {
    const alike = lines.filter(
      ({ menuItemId, quantity, lineDiscount }) =>
        menuItemId === item.menuItemId && quantity === item.quantity && isSameDiscount(lineDiscount, item.lineDiscount),
    );
    // Each stands for one line: of two alike burgers, the one with bacon would cost what the other one does.
    const line = alike.find((dish) => isPreparedAlike(dish, item)) ?? alike[0];
    if (!line) return [];

    lines.splice(lines.indexOf(line), 1);
    return item.formula ? [] : [{ item, line }];
  });
}

const fullPriceOf = ({ lineDiscount, unitPrice }: OrderItem): number => lineDiscount?.originalUnitPrice ?? unitPrice;

/** What one of them costs more than the customer was told. */
const risenBy = ({ item, line: { price, lineDiscount } }: ToldDish): number =>
  round2(applyDiscount(fullPriceOf(item), lineDiscount) - applyDiscount(price, lineDiscount));

/**
 * What a dish costs more than the customer was told comes off that dish. As a discount of the whole order it would be
 * missing when another dish is given back, and pay for what is left when some are cancelled.
 */
async function withToldDishes(order: Order, dishes: readonly ToldDish[]): Promise<Order> {
  const dearer = dishes.filter((dish) => risenBy(dish) > 0);
  if (dearer.length === 0) return order;

  for (const { item, line } of dearer) {
    const value = round2(fullPriceOf(item) - applyDiscount(line.price, line.lineDiscount));
    const discount = { ...line.lineDiscount, type: "amount", value } as const;
    const key = uuid();
    await untilAnswered(() => setOrderItemDiscount(order.id, item.id, discount, key, {}));
  }

  return { ...order, ...(await fetchOrder(order.id)) };
}

/**
 * A percentage is sent as one: as an amount it would soon pay for another dish whole, and a dish that leaves the order
 * would give back more than was paid for it. A server that makes another sum of it gets the amount that the customer
 * was told. Prices that have changed are no matter of this discount.
 */
async function withToldPercentage(order: Order, sale: Sale): Promise<Order> {
  const { id, discountType, discountAmount, totalAmount } = order;
  if (discountType !== "percent") return order;

  const value = round2(totalsOf(sale.cart).discountAmount);
  const told = toldPriceOf(sale);
  const isOtherPrice = typeof discountAmount === "number" && round2(totalAmount + discountAmount - value) !== told;
  if (totalAmount === told || isOtherPrice) return order;

  await untilAnswered(() => setOrderDiscount(id, { type: "amount", value }));
  return { ...order, ...(await fetchOrder(id)) };
}

/**
 * Happy hour has ended since the payment was opened, or somebody has changed a price. The customer pays what they were
 * told, and may have done so already at another terminal: the order gets that price. A difference that no new price
 * explains stops the payment.
 */
async function atToldPrice(order: Order, sale: Sale, request: RegisterOrderInput): Promise<Order> {
  const { cart, editedOrder } = sale;
  const told = toldPriceOf(sale);
  const isTold = ({ totalAmount }: Order) => checkServerTotal({ localTotal: told, serverTotal: totalAmount }).ok;
  if (isTold(order)) return order;

  const by = round2(order.totalAmount - told);
  // Nobody pays more than they were told for what is only put off, and the cooks of a changed order would read of it.
  if (by < 0 && (request.paymentDeferred || editedOrder)) return order;
  if (!(await hasNewPrices(order, sale))) return order;

  const dishes = toldDishes(order, sale);
  // In the same minute a menu or a deal may make others cheaper: the dearer dishes would then take off too much.
  const isAnyCheaper =
    dishes.some((dish) => risenBy(dish) < 0) || isLess(totalsOf(cart).formulaDiscountAmount, savingOf(order));
  const priced = isAnyCheaper ? order : await withToldDishes(order, dishes);
  // What is left is of no single dish, as when a deal has ended.
  const counted = isTold(priced)
    ? priced
    : await untilAnswered(() => countedLess(priced, round2(priced.totalAmount - told), request));

  // The manager reads of a discount that this member has not given. A line of its own explains itself.
  if (counted && by > 0)
    toast(
      tr("Les prix viennent de changer : {{p0}} sont comptés en remise, le client paie ce qui était annoncé.", {
        p0: formatMoney(by),
      }),
      "info",
      { topic: aboutCartPrices(cart) },
    );

  return counted ?? priced;
}

/** The order at the price that the customer was told, where the server lets it be. */
export async function withToldPrice(order: Order, sale: Sale, request: RegisterOrderInput): Promise<Order> {
  /** Some of a dish that was ordered are discounted: a plain server takes them for new ones, at the price of now. */
  const reordered = toldDishes(order, sale).filter(
    ({ line }) => line.lineDiscount && isLineOf(sale.editedOrder, line.cartId),
  );

  try {
    return await atToldPrice(await withToldPercentage(await withToldDishes(order, reordered), sale), sale, request);
  } catch (error) {
    // Whoever goes on with it compares the totals once more.
    reportError("checkout:toldPrice", error);
    return { ...order, ...(await fetchOrder(order.id).catch(() => order)) };
  }
}
