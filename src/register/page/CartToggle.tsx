import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { CART_TITLE } from "../cart/cartPanelTexts";
import { CartStore } from "../cart/CartStore";
import { PanelToggle, type PanelToggleProps } from "../cart/PanelToggle";
import { servedCart } from "../cart/serving";
import { useCheckoutAmounts } from "../checkout/checkoutAmounts";

/**
 * The way to the register's cart. It reads the cart itself, so that a tap on a product does not draw the page again.
 */
export function CartToggle(props: Omit<PanelToggleProps, "cartLabel">) {
  const lineCount = useStore(CartStore, (cart) => servedCart(cart).items.length);
  const { restToPay } = useCheckoutAmounts();
  const cartLabel = `${tr(CART_TITLE)} (${lineCount}) · ${formatMoney(restToPay, { compact: true })}`;
  return <PanelToggle {...props} cartLabel={cartLabel} />;
}
