import { isProductAvailable } from "@/core/menu/availability";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { findRewardLine, type LoyaltyCartContext, type LoyaltyRedemption, type RewardProduct } from "@/pricing/loyalty";
import { effectivePriceOf } from "@/pricing/productPrice";
import { CartStore, cartTotals } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";

/**
 * Puts the product in the cart unless it is there, and takes its price off if the cart, as it then stands, allows it.
 */
export function offerReward(
  { id, name, price }: RewardProduct,
  build: (context: LoyaltyCartContext) => LoyaltyRedemption | null,
): void {
  const { items, addItem, setLoyalty } = CartStore.getState();
  // The program knows one price; taken away, or in a menu of the hour, the product costs another.
  const product = catalogStore.getState().menuItemById.get(id);
  const isInCart = findRewardLine(items, id) !== undefined;

  if (!isInCart && product && !isProductAvailable({ stock: product.stock })) {
    notifStore.getState().addNotif(tr("{{p0}} est indisponible", { p0: name }), "error");
    return;
  }

  if (!isInCart) addItem({ menuItemId: id, name, price: product ? effectivePriceOf(sellableProduct(product)) : price });
  const redemption = build(cartTotals().loyaltyCartContext);
  if (redemption) setLoyalty(redemption);
  else notifStore.getState().addNotif(tr("{{p0}} : récompense non applicable sur ce panier", { p0: name }), "error");
}
