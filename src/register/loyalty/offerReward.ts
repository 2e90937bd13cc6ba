import { isProductAvailable } from "@/core/menu/availability";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { findRewardLine, type LoyaltyCartContext, type LoyaltyRedemption, type RewardProduct } from "@/pricing/loyalty";
import { CartStore, cartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import type { SellProduct } from "../page/useProductPicker";

/**
 * Sells the product unless it is in the cart, and takes its price off if the cart, as it then stands, allows it. Its
 * options are asked for: the cook needs them of a dish that is free too.
 */
export function offerReward(
  { id, name, price }: RewardProduct,
  build: (context: LoyaltyCartContext) => LoyaltyRedemption | null,
  sell: SellProduct,
): void {
  const fail = (message: string) => notifStore.getState().addNotif(message, "error");
  const { items, addItem, setLoyalty } = CartStore.getState();

  const takeOff = () => {
    const redemption = build(cartTotals().loyaltyCartContext);
    if (redemption) setLoyalty(redemption);
    else fail(tr("{{p0}} : récompense non applicable sur ce panier", { p0: name }));
  };

  // The program knows one price; taken away, or in a menu of the hour, the product costs another.
  const product = catalogStore.getState().menuItemById.get(id);

  if (findRewardLine(items, id)) takeOff();
  else if (!product) {
    addItem({ menuItemId: id, name, price });
    takeOff();
  } else if (isProductAvailable({ stock: product.stock })) sell(product, takeOff);
  else fail(tr("{{p0}} est indisponible", { p0: name }));
}
