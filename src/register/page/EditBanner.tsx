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

/** Says that the cart is an order which exists already. */
export function EditBanner({ order, onCancel, onSave }: EditBannerProps) {
  const isSaving = useStore(checkoutStore, (state) => state.isSavingEdit);
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);
  const isEmpty = useStore(CartStore, (state) => state.items.length === 0);
  const isBusy = isSaving || isProcessing;

  return (
    <div
      role="status"
      className="flex shrink-0 flex-wrap items-center justify-between gap-x-4 gap-y-2 border-b border-warning-solid bg-warning-solid/15 px-4 py-2"
    >
      <p className="font-semibold text-main">
        {tr("Modification commande #")}
        {getDisplayOrderNumber(order)}
      </p>
      <div className="flex flex-wrap gap-2">
        <POSButton variant="secondary" disabled={isBusy} onClick={onCancel}>
          {tr("Annuler la modification")}
        </POSButton>
        <POSButton variant="primary" disabled={isBusy || isEmpty} onClick={onSave}>
          {isSaving ? tr("Envoi...") : tr("Enregistrer sans encaisser")}
        </POSButton>
      </div>
    </div>
  );
}
