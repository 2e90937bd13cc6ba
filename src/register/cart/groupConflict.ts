import { tr } from "@/i18n";
import type { OrderTotals } from "@/pricing/orderTotals";
import type { CartState } from "./cartDraft";
import { totalsOf } from "./cartTotals";

/**
 * A group that does not add up with other discounts stands beside one: the cart cannot be paid until one of them
 * is taken away.
 */
export function hasGroupConflict(
  cart: CartState,
  { discountAmount, hasGroup }: Pick<OrderTotals, "discountAmount" | "hasGroup"> = totalsOf(cart),
): boolean {
  const hasOtherDiscount = discountAmount > 0 || (cart.loyalty?.redemptionEuros ?? 0) > 0;
  return hasGroup && cart.customerGroup?.stackable === false && hasOtherDiscount;
}

/**
 * Why the cart cannot be paid as it stands; nothing when it can. The customer may have come with the payment dialog,
 * after the discount.
 */
export const groupConflictText = (cart: CartState): string | undefined =>
  hasGroupConflict(cart)
    ? `${tr("La remise")} ${cart.customerGroup?.name} ${tr("ne se cumule pas : retirez la remise manuelle ou la fidelite pour encaisser.")}`
    : undefined;
