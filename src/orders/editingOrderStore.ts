import { createStore } from "zustand/vanilla";
import { toNumber } from "@/core/lib/json";
import type { Order } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { CartStore } from "@/register/cart/CartStore";
import { deliveryDraftStore } from "./deliveryDraftStore";
import { serviceModeStore } from "./serviceModeStore";

interface EditingOrderState {
  /** The order that the register is rewriting. */
  editingOrder: Order | null;
  enterEditMode: (order: Order) => void;
  exitEditMode: () => void;
}

export const editingOrderStore = createStore<EditingOrderState>()((set) => ({
  editingOrder: null,
  enterEditMode: (order) => {
    serviceModeStore.getState().setMode(order.serviceMode ?? "DINE_IN");
    const { loadFromOrderAddress, reset } = deliveryDraftStore.getState();
    if (order.serviceMode === "DELIVERY") {
      loadFromOrderAddress({
        zoneId: order.deliveryZoneId,
        address: order.deliveryAddress,
        addressComplement: order.deliveryAddressComplement,
        postalCode: order.deliveryPostalCode,
        city: order.deliveryCity,
        instructions: order.deliveryInstructions,
      });
    } else reset();
    // What the customer's points already paid stays paid while the lines change.
    CartStore.getState().setLockedLoyaltyDiscount(toNumber(order.loyaltyDiscountAmount));
    set({ editingOrder: order });
  },
  exitEditMode: () => {
    deliveryDraftStore.getState().reset();
    CartStore.getState().setLockedLoyaltyDiscount(0);
    set({ editingOrder: null });
  },
}));

onLogout(() => editingOrderStore.setState({ editingOrder: null }));
