import { businessStore } from "@/core/business/businessStore";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import type { ServiceMode } from "@/core/orders/order";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import { unitPriceWithoutOptions } from "@/pricing/formulas";
import { menuPriceOverrides, menusInForce } from "@/pricing/menuSelection";
import { applyMenuPrice, effectivePriceOf, priceForServiceMode, tierPriceDelta } from "@/pricing/productPrice";
import { serviceModeStore } from "@/register/serviceModeStore";
import { tellTierDeltas } from "@/tables/store/tierPrices";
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
export const isAtPrice = (line: PricedLine, price: number | null): boolean =>
  price !== null &&
  isSameAmount(unitPriceWithoutOptions({ ...line, price: line.price - (line.tierDelta ?? 0) }), price);

/** What its quantity changes of the price of one; null where nobody can say. */
export function tierDeltaOf(line: PricedLine, mode: ServiceMode): number | null {
  const { menuItemById, menuPrices } = catalogStore.getState();
  const product = menuItemById.get(line.menuItemId);
  const override = menuPrices.get(line.menuItemId);

  return product && isAtPrice(line, priceForServiceMode(product, mode, override))
    ? tierPriceDelta(product, mode, override, line.quantity)
    : null;
}

tellTierDeltas((line) => tierDeltaOf({ ...line, price: line.originalPrice ?? line.price }, "DINE_IN"));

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
