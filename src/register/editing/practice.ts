import type { ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { type CartState, heldBeforeTraining, holdForTraining, type WholeSale } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { putSale, wholeSale } from "../cart/wholeSale";
import { checkoutStore, closeCheckoutDialogs } from "../checkout/checkoutStore";

interface Held<Edit> {
  cart: CartState;
  mode: ServiceMode;
  edit: Edit;
}

/**
 * Keeps what the register holds when training begins, and puts it back when that ends: what was tapped for practice
 * would be sold and cooked, and what was sold for practice would be forgotten.
 */
export function keepOverTraining<Edit extends { before: WholeSale | null }>(
  readEdit: () => Edit,
  putEdit: (edit: Edit) => void,
): void {
  const follow = () => {
    // A payment under way ends as what it began as.
    if (checkoutStore.getState().isProcessing) return;

    const held = heldBeforeTraining() as Held<Edit> | null;
    const { isTraining } = trainingModeStore.getState();
    if (isTraining === (held !== null)) return;

    if (held) {
      holdForTraining(null);
      // First: the sale that is set aside for it keeps its key.
      putEdit(held.edit);
      putSale({ sale: held.cart, mode: held.mode });
    } else {
      const { sale: cart, mode } = wholeSale();
      const edit = readEdit();
      holdForTraining({ cart, mode, edit } satisfies Held<Edit>);
      const { before } = edit;
      // Carts of other names: what becomes of the real ones meanwhile is not about these lines.
      putEdit({ ...edit, before: before && { ...before, sale: { ...before.sale, id: "" } } });
      CartStore.getState().replace({ ...cart, id: "" });
    }

    // Another window may have had one open.
    closeCheckoutDialogs();
  };

  follow();
  trainingModeStore.subscribe(follow);
  checkoutStore.subscribe(follow);
}

// The end of training may just have brought it back.
onLogout(() => {
  holdForTraining(null);
  CartStore.getState().clear();
});
