import { round2 } from "@/core/lib/money";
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

/** What the same dish costs now, as often as it was sold. */
function priceNow(item: Product, { quantity, selectedOptions }: SoldLine, mode: ServiceMode): number {
  const { menuItemById, menuPrices } = catalogStore.getState();
  const tier = tierPriceDelta(menuItemById.get(item.id) ?? item, mode, menuPrices.get(item.id), quantity);
  const options = optionsSurcharge(item.optionGroups, initialSelection(item.optionGroups, selectedOptions));
  return round2(effectivePriceOf(item) + options + tier);
}

/**
 * What to know before the options of an ordered dish are changed: it gets its price of now by that, and happy hour may
 * have ended since. `item`: at the price of now.
 */
export function priceNotice(item: Product, line: SoldLine, mode: ServiceMode): string | undefined {
  const now = priceNow(item, line, mode);
  if (now <= line.price + 0.005) return undefined;

  return tr("Le prix a changé depuis la commande : {{p0}} au lieu de {{p1}}.", {
    p0: formatMoney(now),
    p1: formatMoney(line.price),
  });
}
