import { knowsAdditions } from "@/core/http/additions";
import { isLess, round2 } from "@/core/lib/money";
import { toastAll } from "@/core/notify/notifStore";
import type { ServiceMode } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { priceForServiceMode } from "@/pricing/productPrice";
import { serviceModeStore } from "@/register/serviceModeStore";
import { CartStore, cartTotals } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { pricesOfNow, promisedPricesStore } from "../cart/promisedPrices";
import { servedCart } from "../cart/serving";
import { isLineOf } from "../cart/soldCart";
import { editingOrderStore } from "../editing/editingOrderStore";
import { isAtPrice, type MenuPrices, tierDeltaOf } from "./cartPrices";
import { catalogStore } from "./catalogStore";

/** What a product costs by that menu, when it is served so; null where nobody can say. */
function priceIn({ menuItemById, menuPrices }: MenuPrices, id: string, mode: ServiceMode): number | null {
  const product = menuItemById.get(id);
  return product ? priceForServiceMode(product, mode, menuPrices.get(id)) : null;
}

/** The mode that the prices in the cart are for. */
let pricedMode: ServiceMode = serviceModeStore.getState().mode;
let isAligning = false;

/** Brings the lines to the service mode, then each to the price of its quantity. */
function alignCartPrices(): void {
  if (isAligning) return;

  const { mode } = serviceModeStore.getState();
  const { items, repriceItems, applyTierDeltas } = CartStore.getState();
  if (items.length === 0) pricedMode = mode;
  const menu = catalogStore.getState();
  // Without a menu nothing is known of prices: the change of mode is made up for when it arrives.
  if (items.length === 0 || menu.menuItemById.size === 0) return;

  isAligning = true;

  try {
    const previous = pricedMode;
    pricedMode = mode;

    if (mode !== previous) {
      repriceItems(({ menuItemId }) => {
        const [before, after] = [priceIn(menu, menuItemId, previous), priceIn(menu, menuItemId, mode)];
        return before === null || after === null ? null : round2(after - before);
      });
    }

    applyTierDeltas((line) => tierDeltaOf(line, mode));
  } finally {
    isAligning = false;
  }
}

/**
 * A server charges the prices of now, whatever they were when the line was rung up. Our back end sells at what was
 * told, but for a dish that an order gets later; what that had before keeps its price everywhere.
 */
function repriceLines(now: MenuPrices, before: MenuPrices): void {
  const { editingOrder } = editingOrderStore.getState();
  if (knowsAdditions() && !editingOrder) return;

  const { mode } = serviceModeStore.getState();
  CartStore.getState().repriceItems((line) => {
    if (isLineOf(editingOrder, line.cartId)) return null;
    const [former, latest] = [priceIn(before, line.menuItemId, mode), priceIn(now, line.menuItemId, mode)];
    return former !== null && latest !== null && isAtPrice(line, former) ? round2(latest - former) : null;
  });
}

/** The prices that the cart shows: those of the last look at them. */
let followed = { menu: catalogStore.getState() as MenuPrices, deals: pricesOfNow() };

/** The menu by which the cart was rung up, as long as its payment is open. */
export const toldMenu = (): MenuPrices => followed.menu;

/** Of what is said of a cart's prices, the last word holds. */
export const aboutCartPrices = ({ id }: { id: string }): string => `prices:${id}`;

/**
 * Happy hour has ended, or a menu, or a deal, or the owner has changed a price. A payment that is open keeps what the
 * customer was told: the cart follows once it is given up. What then costs more is said, for the customer may have
 * heard the former sum already.
 */
export function followPrices(): void {
  // Of a cart that guests have begun to pay, the others pay what was told, though the page was reloaded since.
  if (promisedPricesStore.getState().promised || CartStore.getState().split) return;

  const { menu, deals } = followed;
  followed = { menu: catalogStore.getState(), deals: pricesOfNow() };
  const cart = servedCart(CartStore.getState());
  const former = totalsOf(cart, deals).total;
  repriceLines(followed.menu, menu);
  alignCartPrices();
  const { total } = cartTotals();
  // The page has just been opened: what the deals go by was not known before.
  if (menu.menuItemById.size === 0 || !isLess(former, total)) return;

  toastAll(
    [formatMoney(former)],
    ([p1 = ""]) =>
      tr("Les prix ont changé : le panier est à {{p0}} au lieu de {{p1}}. Préviens le client.", {
        p0: formatMoney(total),
        p1,
      }),
    "warning",
    { topic: aboutCartPrices(cart) },
  );
}

serviceModeStore.subscribe(alignCartPrices);
catalogStore.subscribe((state, previous) => {
  if (state.menuItemById === previous.menuItemById && state.menuPrices === previous.menuPrices) return;
  followPrices();
});
promisedPricesStore.subscribe(followPrices);
CartStore.subscribe((state, previous) => {
  if (state.items !== previous.items) alignCartPrices();
});
