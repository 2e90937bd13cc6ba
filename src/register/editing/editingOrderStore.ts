import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { isRecord, toNumber } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import type { Order, ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import type { CartLine } from "@/pricing/cartLine";
import { type CartState, onCartTaken, wholeCartOf } from "@/register/cart/cartDraft";
import { CartStore } from "@/register/cart/CartStore";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { serviceModeStore } from "../serviceModeStore";
import { parkSale } from "./parkedSales";
import { keepOverTraining } from "./practice";

interface EditingOrderState {
  /** The order that the register is rewriting. */
  editingOrder: Order | null;
  /** Names this edit to the server, which tells by it a repeat from a colleague's change. */
  editId: string;
  /**
   * The lines of the last save that may have arrived: at a plain server they tell this till's own change from a
   * colleague's.
   */
  sent: readonly CartLine[] | null;
  /** How the register was selling before: it goes on so afterwards. */
  modeBefore: ServiceMode;
  /** The sale that was being rung up then: it comes back afterwards. */
  saleBefore: CartState | null;
  enterEditMode: (order: Order) => void;
  noteSent: (lines: readonly CartLine[] | null) => void;
  exitEditMode: () => void;
  /**
   * Somebody else has ended the order. What is left in the cart goes on as it stands, as a sale of its own. The sale
   * that was set aside waits until it is asked for: the next dish would go to that customer.
   */
  leaveEndedOrder: () => void;
}

const KEY = keptKey("caisse_editing_order");

/** What the order brings besides its lines. */
function bringAlong(order: Order) {
  const { loadFromOrderAddress, reset } = deliveryDraftStore.getState();
  if (order.serviceMode === "DELIVERY") {
    loadFromOrderAddress({
      zoneId: order.deliveryZoneId,
      zoneFee: order.deliveryFee ?? 0,
      address: order.deliveryAddress,
      addressComplement: order.deliveryAddressComplement,
      postalCode: order.deliveryPostalCode,
      city: order.deliveryCity,
      instructions: order.deliveryInstructions,
    });
  } else reset();
  const { setGuestName, setLockedLoyaltyDiscount } = CartStore.getState();
  setGuestName(order.customerId ? "" : (order.customerName ?? ""));
  // What the customer's points already paid stays paid while the lines change.
  setLockedLoyaltyDiscount(toNumber(order.loyaltyDiscountAmount));
}

type KeptEdit = Pick<EditingOrderState, "editingOrder" | "editId" | "sent" | "modeBefore" | "saleBefore">;

/** The order that was under edit before the page was reloaded, if its lines are still in the cart. */
function keptEdit(): KeptEdit {
  const { editedOrder } = CartStore.getState();
  const kept = storage.getJson(KEY);
  const isSame =
    editedOrder && isRecord(kept) && isRecord(kept.editingOrder) && kept.editingOrder.id === editedOrder.id;

  if (isSame) return kept as unknown as KeptEdit;

  return {
    editingOrder: null,
    editId: uuid(),
    sent: null,
    modeBefore: serviceModeStore.getState().mode,
    saleBefore: null,
  };
}

export const editingOrderStore = createStore<EditingOrderState>()((set, get) => ({
  ...keptEdit(),
  enterEditMode: (order) => {
    // The register brings the order's own lines once it has the menu. Until then nothing may be written over the order.
    const { mode, setMode } = serviceModeStore.getState();
    const { editingOrder, modeBefore, saleBefore } = get();
    const { setItems, setEditedOrder, ...cart } = CartStore.getState();
    const saleNow = cart.items.length > 0 ? wholeCartOf(cart) : null;
    const before = editingOrder ? { modeBefore, saleBefore } : { modeBefore: mode, saleBefore: saleNow };
    const edit: KeptEdit = { editingOrder: order, editId: uuid(), sent: null, ...before };
    // Before the sale is set aside: it must keep its key, because it may have been sent under that key already.
    set(edit);
    setItems([]);
    setEditedOrder(null);
    setMode(order.serviceMode ?? "DINE_IN");
    bringAlong(order);
    storage.setJson(KEY, edit);
  },
  noteSent: (sent) => {
    const { editingOrder, editId, modeBefore, saleBefore } = get();
    if (!editingOrder) return;
    set({ sent });
    storage.setJson(KEY, { editingOrder, editId, sent, modeBefore, saleBefore } satisfies KeptEdit);
  },
  exitEditMode: () => {
    deliveryDraftStore.getState().reset();
    const { editedOrder, setEditedOrder, setLockedLoyaltyDiscount } = CartStore.getState();
    setLockedLoyaltyDiscount(0);
    if (editedOrder) setEditedOrder(null);
    storage.remove(KEY);
    const { editingOrder, modeBefore, saleBefore } = get();
    set({ editingOrder: null, saleBefore: null });
    if (editingOrder) serviceModeStore.getState().setMode(modeBefore);
    if (saleBefore) CartStore.getState().bringBack(saleBefore);
  },
  leaveEndedOrder: () => {
    const { modeBefore, saleBefore, exitEditMode } = get();
    if (saleBefore) parkSale({ sale: saleBefore, mode: modeBefore });
    const hasSale = CartStore.getState().items.length > 0;
    const { draft } = deliveryDraftStore.getState();
    set({ saleBefore: null, ...(hasSale ? { modeBefore: serviceModeStore.getState().mode } : {}) });
    exitEditMode();
    if (hasSale) deliveryDraftStore.setState({ draft });
  },
}));

const { editingOrder: restored } = editingOrderStore.getState();
if (restored) bringAlong(restored);
// Lines of an order that nobody edits any more: sold from here, they would be sold twice.
else if (CartStore.getState().editedOrder) CartStore.getState().clear();

keepOverTraining(
  (): KeptEdit => {
    const { editingOrder, editId, sent, modeBefore, saleBefore } = editingOrderStore.getState();
    return { editingOrder, editId, sent, modeBefore, saleBefore };
  },
  (edit) => {
    editingOrderStore.setState(edit);
    if (edit.editingOrder) storage.setJson(KEY, edit);
    else storage.remove(KEY);
  },
);

onCartTaken(() => {
  if (!editingOrderStore.getState().editingOrder) return;
  deliveryDraftStore.getState().reset();
  editingOrderStore.setState({ editingOrder: null, saleBefore: null });
});
onLogout(() => {
  storage.remove(KEY);
  editingOrderStore.setState({ editingOrder: null, saleBefore: null });
});
