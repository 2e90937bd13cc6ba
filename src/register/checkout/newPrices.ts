import { failedAnswer } from "@/core/http/failures";
import { asList, toNumber } from "@/core/lib/json";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import { CUSTOM_ITEM_PREFIX, type Order } from "@/core/orders/order";
import { checkServerTotal } from "@/core/payments/paymentRules";
import { serverTime } from "@/core/time/clock";
import type { CartLine } from "@/pricing/cartLine";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { currentPrices, endPromisedPrices, type Prices, pricesOfNow } from "../cart/promisedPrices";
import { isLineOf } from "../cart/soldCart";
import { type MenuPrices, menuAt, priceBy, withTiersInPrice } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { toldMenu } from "../catalog/followPrices";
import { checkoutAmounts } from "./checkoutAmounts";
import { type Sale, toldPriceOf } from "./sale";

interface NewPrices {
  /** Tip included. */
  total: number;
  /** One a line: products in their order, then what was typed in by hand. */
  unitPrices: number[];
}

/** Ends a sale whose sum is not what the customer was told any more. */
export class TotalChanged extends Error {
  constructor(readonly total: number) {
    super("The total has changed");
  }
}

/** What a refused sale costs now. Nothing when it was refused for another reason. */
export function changedPrices(error: unknown): NewPrices | null {
  const { body } = failedAnswer(error);

  return body.code === "TOTAL_CHANGED"
    ? { total: toNumber(body.total), unitPrices: asList(body.unitPrices).map(toNumber) }
    : null;
}

const loadPrices = () =>
  Promise.all([catalogStore.getState().loadMenu({ silent: true }), formulasStore.getState().load()]);

/** Whether the sale costs this by that menu, with the deals of then. What was ordered before keeps its price. */
function isCostBy(
  menu: MenuPrices,
  deals: Prices,
  { cart, amounts, serviceMode, editedOrder }: Sale,
  serverTotal: number,
): boolean {
  const items = cart.items.map((line) =>
    isLineOf(editedOrder, line.cartId) ? line : { ...line, price: priceBy(menu, line, serviceMode) },
  );
  const localTotal = round2(totalsOf({ ...cart, items }, deals).total - cart.tip + amounts.deliveryFee);
  return checkServerTotal({ localTotal, serverTotal }).ok;
}

/**
 * Whether the server asks for another sum than the customer was told because a price has changed: it is what the till
 * would say by now. Of a lower one the till must also know that it was higher: nobody pays more for its mistakes.
 */
export async function hasNewPrices(order: Order, sale: Sale): Promise<boolean> {
  const told = toldPriceOf(sale);
  if (isSameAmount(order.totalAmount, told)) return false;
  if (isLess(order.totalAmount, told) && !isCostBy(toldMenu(), currentPrices(), sale, told)) return false;

  await loadPrices();
  // The server's clock is known to the second only, and the order was priced by it.
  const at = new Date(Math.max(serverTime(), Date.parse(order.createdAt)));
  return isCostBy(menuAt(at), pricesOfNow(at), sale, order.totalAmount);
}

/** Brings the cart to the prices of now, so that it can be paid at once. Whether it then costs what the server says. */
export async function followNewPrices({ cart, serviceMode }: Sale, { total, unitPrices }: NewPrices): Promise<boolean> {
  endPromisedPrices();
  await loadPrices();
  const isCustom = ({ menuItemId }: CartLine) => menuItemId.startsWith(CUSTOM_ITEM_PREFIX);
  const sent = [...cart.items.filter((line) => !isCustom(line)), ...cart.items.filter(isCustom)];
  const prices = new Map(sent.map(({ cartId }, index) => [cartId, unitPrices[index]]));
  const priced = (lines: readonly CartLine[]) =>
    withTiersInPrice(
      lines.map(({ tierDelta: _old, ...line }) => ({ ...line, price: prices.get(line.cartId) ?? line.price })),
    );
  const { items, setItems } = CartStore.getState();
  const isSold = ({ cartId }: CartLine) => prices.has(cartId);
  const renewed = new Map(priced(items.filter(isSold)).map((line) => [line.cartId, line]));
  setItems(items.map((line) => renewed.get(line.cartId) ?? line));
  const { grandTotal } = checkoutAmounts(
    totalsOf({ ...cart, items: priced(cart.items) }).total,
    serviceMode,
    cart.delivery.zoneFee,
    null,
  );

  return checkServerTotal({ localTotal: grandTotal, serverTotal: total }).ok;
}
