import { businessStore } from "@/core/business/businessStore";
import { knowsAdditions } from "@/core/http/additions";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import { toastAll } from "@/core/notify/notifStore";
import type { ServiceMode } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import { unitPriceWithoutOptions } from "@/pricing/formulas";
import { menuPriceOverrides, menusInForce } from "@/pricing/menuSelection";
import { applyMenuPrice, effectivePriceOf, priceForServiceMode, tierPriceDelta } from "@/pricing/productPrice";
import { serviceModeStore } from "@/register/serviceModeStore";
import { tellTierDeltas } from "@/tables/store/tierPrices";
import { CartStore, cartTotals } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { pricesOfNow, promisedPricesStore } from "../cart/promisedPrices";
import { servedCart } from "../cart/serving";
import { isLineOf } from "../cart/soldCart";
import { editingOrderStore } from "../editing/editingOrderStore";
import { catalogStore } from "./catalogStore";

/**
 * The product at the price it enters the cart: that of its tile, menus in force and takeaway included. Whatever
 * adds a product (tile, barcode, formula, options picker, customer's screen) passes it through here first.
 */
export function sellableProduct(product: Product, mode: ServiceMode = serviceModeStore.getState().mode): Product {
  const { menuItemById, menuPrices } = catalogStore.getState();
  // A tile's product is priced already, maybe for the mode before: start again from the menu's own record.
  return applyMenuPrice(menuItemById.get(product.id) ?? product, mode, menuPrices.get(product.id));
}

/** Lines of an existing order already cost what their quantity makes them cost: it must not be taken off twice. */
export function withTiersInPrice(lines: readonly CartLine[]): CartLine[] {
  const { menuItemById, menuPrices } = catalogStore.getState();
  const { mode } = serviceModeStore.getState();

  return lines.map((line) => {
    const product = isComboLine(line) ? undefined : menuItemById.get(line.menuItemId);
    const tierDelta = product ? tierPriceDelta(product, mode, menuPrices.get(line.menuItemId), line.quantity) : 0;
    return tierDelta === 0 ? line : { ...line, tierDelta };
  });
}

/**
 * Lines of an existing order keep the deals that they were sold with: an offer that began since, or begins while the
 * order is changed, has not lowered their price.
 */
export function withOffersOfSale(lines: readonly CartLine[]): CartLine[] {
  const { menuItemById } = catalogStore.getState();

  return lines.map((line) => {
    const product = menuItemById.get(line.menuItemId);
    if (!product || isComboLine(line)) return line;
    const isDearer = isLess(effectivePriceOf(sellableProduct(product)), unitPriceWithoutOptions(line));
    return product.originalPrice === undefined || isDearer ? { ...line, isBeforeOffer: true } : line;
  });
}

type PricedLine = Pick<CartLine, "menuItemId" | "price" | "quantity" | "selectedOptions" | "tierDelta">;

/**
 * Whether the line was rung up at this price of its product. One from before a menu began or ended keeps the price that
 * the customer was told: the tiers of one price do not go with another.
 */
const isAtPrice = (line: PricedLine, price: number | null): boolean =>
  price !== null &&
  isSameAmount(unitPriceWithoutOptions({ ...line, price: line.price - (line.tierDelta ?? 0) }), price);

/** What its quantity changes of the price of one; null where nobody can say. */
function tierDeltaOf(line: PricedLine, mode: ServiceMode): number | null {
  const { menuItemById, menuPrices } = catalogStore.getState();
  const product = menuItemById.get(line.menuItemId);
  const override = menuPrices.get(line.menuItemId);

  return product && isAtPrice(line, priceForServiceMode(product, mode, override))
    ? tierPriceDelta(product, mode, override, line.quantity)
    : null;
}

tellTierDeltas((line) => tierDeltaOf({ ...line, price: line.originalPrice ?? line.price }, "DINE_IN"));

/** The mode that the prices in the cart are for. */
let pricedMode: ServiceMode = serviceModeStore.getState().mode;
let isAligning = false;

/** Brings the lines to the service mode, then each to the price of its quantity. */
function alignCartPrices(): void {
  if (isAligning) return;

  const { mode } = serviceModeStore.getState();
  const { items, repriceItems, applyTierDeltas } = CartStore.getState();
  if (items.length === 0) pricedMode = mode;
  const { menuItemById, menuPrices } = catalogStore.getState();
  // Without a menu nothing is known of prices: the change of mode is made up for when it arrives.
  if (items.length === 0 || menuItemById.size === 0) return;

  isAligning = true;

  try {
    const previous = pricedMode;
    pricedMode = mode;

    if (mode !== previous) {
      repriceItems(({ menuItemId }) => {
        const product = menuItemById.get(menuItemId);
        const override = menuPrices.get(menuItemId);
        const before = product && priceForServiceMode(product, previous, override);
        const after = product && priceForServiceMode(product, mode, override);
        return typeof before === "number" && typeof after === "number" ? round2(after - before) : null;
      });
    }

    applyTierDeltas((line) => tierDeltaOf(line, mode));
  } finally {
    isAligning = false;
  }
}

export type MenuPrices = Pick<ReturnType<typeof catalogStore.getState>, "menuItemById" | "menuPrices">;

/** The menu as last loaded, with the timed menus of that moment. */
export function menuAt(at: Date): MenuPrices {
  const { menuItemById, menus } = catalogStore.getState();
  return { menuItemById, menuPrices: menuPriceOverrides(menusInForce(menus, at, businessStore.getState().timeZone)) };
}

/** What the line costs by that menu. A combo costs what it was rung up for. */
export function priceBy({ menuItemById, menuPrices }: MenuPrices, line: CartLine, mode: ServiceMode): number {
  const product = isComboLine(line) ? undefined : menuItemById.get(line.menuItemId);
  if (!product) return line.price;

  const override = menuPrices.get(product.id);
  const options = line.price - unitPriceWithoutOptions(line);
  const price = effectivePriceOf(applyMenuPrice(product, mode, override));
  return round2(price + tierPriceDelta(product, mode, override, line.quantity) + options);
}

/**
 * A server charges the prices of now, whatever they were when the line was rung up. Our back end sells at what was
 * told, but for a dish that an order gets later; what that had before keeps its price everywhere.
 */
function repriceLines(now: MenuPrices, before: MenuPrices): void {
  const { editingOrder } = editingOrderStore.getState();
  if (knowsAdditions() && !editingOrder) return;

  const { mode } = serviceModeStore.getState();

  const priceIn = ({ menuItemById, menuPrices }: MenuPrices, id: string) => {
    const product = menuItemById.get(id);
    return product ? priceForServiceMode(product, mode, menuPrices.get(id)) : null;
  };

  CartStore.getState().repriceItems((line) => {
    if (isLineOf(editingOrder, line.cartId)) return null;
    const [former, latest] = [priceIn(before, line.menuItemId), priceIn(now, line.menuItemId)];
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
