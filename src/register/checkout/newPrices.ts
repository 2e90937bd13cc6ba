import { failedAnswer } from "@/core/http/failures";
import { asList, toNumber } from "@/core/lib/json";
import { CUSTOM_ITEM_PREFIX } from "@/core/orders/order";
import { checkServerTotal } from "@/core/payments/paymentRules";
import type { CartLine } from "@/pricing/cartLine";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { endPromisedPrices } from "../cart/promisedPrices";
import { withTiersInPrice } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { checkoutAmounts } from "./checkoutAmounts";
import type { Sale } from "./sale";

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

/** Brings the cart to the prices of now, so that it can be paid at once. Whether it then costs what the server says. */
export async function followNewPrices({ cart, serviceMode }: Sale, { total, unitPrices }: NewPrices): Promise<boolean> {
  endPromisedPrices();
  await Promise.all([catalogStore.getState().loadMenu({ silent: true }), formulasStore.getState().load()]);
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
