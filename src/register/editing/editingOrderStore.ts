import { createStore } from "zustand/vanilla";
import { isRecord, toNumber } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { Order } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { onCartTaken } from "@/register/cart/cartDraft";
import { CartStore } from "@/register/cart/CartStore";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { serviceModeStore } from "../serviceModeStore";

interface EditingOrderState {
  /** The order that the register is rewriting. */
  editingOrder: Order | null;
  enterEditMode: (order: Order) => void;
  exitEditMode: () => void;
}

const KEY = "caisse_editing_order";

/** What the order brings besides its lines. */
function bringAlong(order: Order) {
  const { loadFromOrderAddress, reset, setField } = deliveryDraftStore.getState();
  if (order.serviceMode === "DELIVERY") {
    loadFromOrderAddress({
      zoneId: order.deliveryZoneId,
      address: order.deliveryAddress,
      addressComplement: order.deliveryAddressComplement,
      postalCode: order.deliveryPostalCode,
      city: order.deliveryCity,
      instructions: order.deliveryInstructions,
    });
    setField("zoneFee", order.deliveryFee ?? 0);
  } else reset();
  const { setGuestName, setLockedLoyaltyDiscount } = CartStore.getState();
  setGuestName(order.customerId ? "" : (order.customerName ?? ""));
  // What the customer's points already paid stays paid while the lines change.
  setLockedLoyaltyDiscount(toNumber(order.loyaltyDiscountAmount));
}

/** The order of before a reload, if the cart still holds its lines. */
function keptOrder(): Order | null {
  const { editedOrder } = CartStore.getState();
  const order = storage.getJson(KEY);
  return editedOrder && isRecord(order) && order.id === editedOrder.id ? (order as unknown as Order) : null;
}

export const editingOrderStore = createStore<EditingOrderState>()((set) => ({
  editingOrder: keptOrder(),
  enterEditMode: (order) => {
    // The register brings the order's own lines once it has the menu. Until then nothing may be written over the order.
    const { setItems, setEditedOrder } = CartStore.getState();
    setItems([]);
    setEditedOrder(null);
    serviceModeStore.getState().setMode(order.serviceMode ?? "DINE_IN");
    bringAlong(order);
    storage.setJson(KEY, order);
    set({ editingOrder: order });
  },
  exitEditMode: () => {
    deliveryDraftStore.getState().reset();
    const { editedOrder, setEditedOrder, setLockedLoyaltyDiscount } = CartStore.getState();
    setLockedLoyaltyDiscount(0);
    if (editedOrder) setEditedOrder(null);
    storage.remove(KEY);
    set({ editingOrder: null });
  },
}));

const { editingOrder: restored } = editingOrderStore.getState();
if (restored) bringAlong(restored);
// Lines of an order that nobody edits any more: sold from here, they would be sold twice.
else if (CartStore.getState().editedOrder) CartStore.getState().clear();

onCartTaken(() => {
  if (!editingOrderStore.getState().editingOrder) return;
  deliveryDraftStore.getState().reset();
  editingOrderStore.setState({ editingOrder: null });
});
onLogout(() => {
  storage.remove(KEY);
  editingOrderStore.setState({ editingOrder: null });
});
