import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { formatMoney, tr } from "@/i18n";
import { CART_TITLE } from "../cart/cartPanelTexts";
import { CartStore } from "../cart/CartStore";
import { PanelToggle, type PanelToggleProps } from "../cart/PanelToggle";
import { isNextServed, servedCart } from "../cart/serving";
import { useCheckoutAmounts } from "../checkout/checkoutAmounts";
import { editingOrderStore } from "../editing/editingOrderStore";

/**
 * The way to the register's cart. It reads the cart itself, so that a tap on a product does not draw the page again.
 */
export function CartToggle(props: Omit<PanelToggleProps, "cartLabel">) {
  const lineCount = useStore(CartStore, (cart) => servedCart(cart).items.length);
  const { restToPay } = useCheckoutAmounts();
  const isNext = useStore(CartStore, isNextServed);
  const editedOrder = useStore(editingOrderStore, ({ editingOrder }) => (isNext ? null : editingOrder));
  const title = editedOrder ? tr("Commande {{p0}}", { p0: `#${getDisplayOrderNumber(editedOrder)}` }) : tr(CART_TITLE);
  const cartLabel = `${title} (${lineCount}) · ${formatMoney(restToPay, { compact: true })}`;
  return <PanelToggle {...props} cartLabel={cartLabel} />;
}
