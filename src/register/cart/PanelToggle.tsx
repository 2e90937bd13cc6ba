import { LayoutGrid, ShoppingCart } from "lucide-react";
import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";

export interface PanelToggleProps {
  isCartShown: boolean;
  onToggle: () => void;
  /** What the cart holds. */
  cartLabel: string;
}

/** A phone has room for the catalogue or the cart: this leads from one to the other. */
export const PanelToggle = ({ isCartShown, onToggle, cartLabel }: PanelToggleProps) => (
  <div className="shrink-0 border-t border-border bg-surface ps-2 pt-2 pe-(--beside-floating) pb-(--caisse-bottom-nav-clearance) md:hidden">
    <POSButton
      data-taps="choose"
      data-meaning={isCartShown}
      data-back={isCartShown || undefined}
      variant={isCartShown ? "secondary" : "action"}
      className="w-full"
      onClick={onToggle}
    >
      {isCartShown ? (
        <>
          <LayoutGrid aria-hidden size={20} />
          {tr("Retour au catalogue")}
        </>
      ) : (
        <>
          <ShoppingCart aria-hidden size={20} />
          {cartLabel}
        </>
      )}
    </POSButton>
  </div>
);
