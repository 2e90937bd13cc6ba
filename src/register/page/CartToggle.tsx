import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { CART_TITLE } from "../cart/cartPanelTexts";
import { CartStore } from "../cart/CartStore";
import { PanelToggle, type PanelToggleProps } from "../cart/PanelToggle";
import { unsoldLines } from "../cart/soldCart";
import { useCheckoutAmounts } from "../checkout/checkoutAmounts";
import { dueAfter, saleBefore } from "../checkout/nextPayment";

/**
 * The way to the register's cart. It reads the cart itself, so that a tap on a product does not draw the page again.
 */
export function CartToggle(props: Omit<PanelToggleProps, "cartLabel">) {
  const items = useStore(CartStore, (state) => state.items);
  const { restToPay } = useCheckoutAmounts();
  const before = saleBefore();
  const { length } = before ? unsoldLines(items, before.items) : items;

  return (
    <PanelToggle
      {...props}
      cartLabel={`${tr(CART_TITLE)} (${length}) · ${formatMoney(dueAfter(before, restToPay), { compact: true })}`}
    />
  );
}
