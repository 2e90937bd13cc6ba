import { LayoutGrid, ShoppingCart } from "lucide-react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import { CART_TITLE } from "../cart/cartPanelTexts";
import { CartStore } from "../cart/CartStore";
import { useCheckoutAmounts } from "../checkout/checkoutAmounts";

interface CartToggleProps {
  isCartShown: boolean;
  onToggle: () => void;
}

/** A phone has room for the catalogue or the cart: this leads from one to the other. */
export function CartToggle({ isCartShown, onToggle }: CartToggleProps) {
  const lineCount = useStore(CartStore, (state) => state.items.length);
  const { restToPay } = useCheckoutAmounts();
  return (
    <div className="shrink-0 border-t border-border bg-surface p-2 pb-(--caisse-bottom-nav-clearance) md:hidden">
      <POSButton variant={isCartShown ? "secondary" : "action"} className="w-full" onClick={onToggle}>
        {isCartShown ? (
          <>
            <LayoutGrid aria-hidden size={20} />
            {tr("Retour au catalogue")}
          </>
        ) : (
          <>
            <ShoppingCart aria-hidden size={20} />
            {tr(CART_TITLE)} ({lineCount}) · {formatMoney(restToPay, { compact: true })}
          </>
        )}
      </POSButton>
    </div>
  );
}
