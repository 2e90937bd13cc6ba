import { type ReactElement, useCallback } from "react";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { useConfirm } from "@/ui/dialogs";
import { CartStore } from "./CartStore";
import { servingStore } from "./serving";
import { putSale } from "./wholeSale";

/**
 * Empties the cart, for its button and for the keyboard. While an order is being rewritten this also leaves that
 * order, after a question: the next sale would otherwise be written over it. The caller shows `dialog`.
 */
export function useClearCart(): { clearCart: () => void; dialog: ReactElement } {
  const { confirm, dialog } = useConfirm();
  const clearCart = useCallback(async () => {
    const { beingPaid } = servingStore.getState();
    // Refused, it is paid otherwise: only what was rung up since goes.
    if (beingPaid) return putSale(beingPaid);

    const { editingOrder, exitEditMode } = editingOrderStore.getState();

    if (editingOrder) {
      const message = tr("Le panier sera vidé et la commande restera comme elle était.");
      const isSure = await confirm(tr("Abandonner la modification ?"), message, "warning", { confirm: tr("Vider") });
      // Another order may have taken its place while the question stood.
      if (!isSure || editingOrderStore.getState().editingOrder !== editingOrder) return;
    }

    CartStore.getState().clear();
    // A sale that was rung up before the order was opened comes back.
    if (editingOrder) exitEditMode();
  }, [confirm]);

  return { clearCart: useCallback(() => void clearCart(), [clearCart]), dialog };
}
