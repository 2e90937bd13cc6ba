import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import { CartStore } from "../cart/CartStore";
import { checkoutStore } from "../checkout/checkoutStore";

interface EditBannerProps {
  order: Order;
  onCancel: () => void;
  onSave: () => void;
}

const BUTTON = "h-auto min-h-11 min-w-0 flex-1 px-1 py-0.5 text-sm leading-tight";

/**
 * Says that the cart is an order which exists already. It says so under its buttons: there the first line of a new sale
 * has its "+", which is touched by heart.
 */
export function EditBanner({ order, onCancel, onSave }: EditBannerProps) {
  const isSaving = useStore(checkoutStore, (state) => state.isSavingEdit);
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);
  const isEmpty = useStore(CartStore, (state) => state.items.length === 0);
  const isBusy = isSaving || isProcessing;

  return (
    <div
      role="status"
      className="-mx-3 -my-1 flex flex-col-reverse gap-1 bg-warning-solid/15 px-3 pt-1 pb-1.5 sideways:flex-row sideways:items-center sideways:gap-3"
    >
      <p className="text-sm font-semibold text-main">
        {tr("Modification commande #")}
        {getDisplayOrderNumber(order)}
      </p>
      <div className="flex flex-1 gap-2">
        <POSButton variant="secondary" size="sm" disabled={isBusy} onClick={onCancel} className={BUTTON}>
          {tr("Annuler la modification")}
        </POSButton>
        <POSButton variant="primary" size="sm" disabled={isBusy || isEmpty} onClick={onSave} className={BUTTON}>
          {isSaving ? tr("Envoi...") : tr("Enregistrer sans encaisser")}
        </POSButton>
      </div>
    </div>
  );
}
