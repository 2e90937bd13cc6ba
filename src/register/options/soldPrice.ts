import { knowsAdditions } from "@/core/http/additions";
import { isLess, round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import type { SelectedOption, ServiceMode } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { optionsSurcharge } from "@/pricing/options";
import { effectivePriceOf, tierPriceDelta } from "@/pricing/productPrice";
import { catalogStore } from "../catalog/catalogStore";
import { initialSelection } from "./optionChoices";

export interface SoldLine {
  /** Of one, its options included, before a discount. */
  price: number;
  quantity: number;
  selectedOptions?: readonly SelectedOption[] | undefined;
}

/**
 * What the same dish costs now, as often as it was sold. `item`: at the price of now. What its options cost is in the
 * menu: not every server says it of an order.
 */
export function priceNow(item: Product, { quantity, selectedOptions }: SoldLine, mode: ServiceMode): number {
  const { menuItemById, menuPrices } = catalogStore.getState();
  const tier = tierPriceDelta(menuItemById.get(item.id) ?? item, mode, menuPrices.get(item.id), quantity);
  const options = optionsSurcharge(item.optionGroups, initialSelection(item.optionGroups, selectedOptions));
  return round2(effectivePriceOf(item) + options + tier);
}

/**
 * What the options picker begins with when an ordered dish is changed: happy hour may have ended since. Our back end
 * goes on from the price that the dish was ordered at. Any other gives it its price of now, which is said before.
 * `item`: at the price of now.
 */
export function orderedDish(item: Product, line: SoldLine, mode: ServiceMode): { item: Product; notice?: string } {
  const now = priceNow(item, line, mode);
  if (!isLess(line.price, now)) return { item };
  if (knowsAdditions()) return { item: { ...item, effectivePrice: round2(effectivePriceOf(item) + line.price - now) } };

  const p = { p0: formatMoney(now), p1: formatMoney(line.price) };
  return { item, notice: tr("Le prix a changé depuis la commande : {{p0}} au lieu de {{p1}}.", p) };
}
