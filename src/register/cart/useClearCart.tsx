import type { ReactElement } from "react";
import { editingOrderStore } from "@/orders/editingOrderStore";
import { tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { CartStore } from "./CartStore";

/**
 * Empties the cart, for its button and for the keyboard. While an order is being rewritten this also leaves that
 * order, after a question: the next sale would otherwise be written over it. The caller shows `dialog`.
 */
export function useClearCart(): { clearCart: () => void; dialog: ReactElement } {
  const { confirm, dialog } = useConfirm();
  const clearCart = async () => {
    const { editingOrder, exitEditMode } = editingOrderStore.getState();
    if (editingOrder) {
      const message = tr("Le panier sera vidé et la commande restera comme elle était.");
      if (!(await confirm(tr("Abandonner la modification ?"), message, "warning", { confirm: tr("Vider") }))) return;
      exitEditMode();
    }
    CartStore.getState().clear();
  };
  return { clearCart: () => void clearCart(), dialog };
}
