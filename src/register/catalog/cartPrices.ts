import { knowsAdditions } from "@/core/http/additions";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import type { ServiceMode } from "@/core/orders/order";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import { unitPriceWithoutOptions } from "@/pricing/formulas";
import { applyMenuPrice, effectivePriceOf, priceForServiceMode, tierPriceDelta } from "@/pricing/productPrice";
import { serviceModeStore } from "@/register/serviceModeStore";
import { tellTierDeltas } from "@/tables/store/tierPrices";
import { CartStore } from "../cart/CartStore";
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

type Prices = Pick<ReturnType<typeof catalogStore.getState>, "menuItemById" | "menuPrices">;

/**
 * Happy hour has ended, or a menu: a plain server charges the prices of now, whatever they were when the line was rung
 * up. Our back end sells at what was told.
 */
function followPrices(now: Prices, before: Prices): void {
  const { editedOrder, repriceItems } = CartStore.getState();
  if (knowsAdditions() || editedOrder) return;

  const { mode } = serviceModeStore.getState();

  const priceIn = ({ menuItemById, menuPrices }: Prices, id: string) => {
    const product = menuItemById.get(id);
    return product ? priceForServiceMode(product, mode, menuPrices.get(id)) : null;
  };

  repriceItems((line) => {
    const [former, latest] = [priceIn(before, line.menuItemId), priceIn(now, line.menuItemId)];
    return former !== null && latest !== null && isAtPrice(line, former) ? round2(latest - former) : null;
  });
}

serviceModeStore.subscribe(alignCartPrices);
catalogStore.subscribe((state, previous) => {
  if (state.menuItemById === previous.menuItemById && state.menuPrices === previous.menuPrices) return;
  followPrices(state, previous);
  alignCartPrices();
});
CartStore.subscribe((state, previous) => {
  if (state.items !== previous.items) alignCartPrices();
});
