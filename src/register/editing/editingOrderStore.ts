import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { isRecord, toNumber } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import type { Order } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import type { CartLine } from "@/pricing/cartLine";
import { EMPTY_CART, onCartTaken, type WholeSale } from "@/register/cart/cartDraft";
import { CartStore } from "@/register/cart/CartStore";
import { putSale, wholeSale } from "@/register/cart/wholeSale";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { serviceModeStore } from "../serviceModeStore";
import { parkSale } from "./parkedSales";
import { keepOverTraining } from "./practice";

interface KeptEdit {
  /** The order that the register is rewriting. */
  editingOrder: Order | null;
  /** Names this edit to the server, which tells by it a repeat from a colleague's change. */
  editId: string;
  /**
   * The lines of the last save that may have arrived: at a plain server they tell this till's own change from a
   * colleague's.
   */
  sent: readonly CartLine[] | null;
  /** What the register held before, be it only how it was selling: it goes on so afterwards. */
  before: WholeSale | null;
}

interface EditingOrderState extends KeptEdit {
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

function bringAddress(order: Order) {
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
}

/** What else the order brings besides its lines, and the cart does not keep over a reload. */
function bringAlong(order: Order) {
  const { setGuestName, setLockedLoyaltyDiscount } = CartStore.getState();
  setGuestName(order.customerId ? "" : (order.customerName ?? ""));
  // What the customer's points already paid stays paid while the lines change.
  setLockedLoyaltyDiscount(toNumber(order.loyaltyDiscountAmount));
}

const keptOf = ({ editingOrder, editId, sent, before }: KeptEdit): KeptEdit => ({ editingOrder, editId, sent, before });

/** The order that was under edit before the page was reloaded, if its lines are still in the cart. */
function keptEdit(): KeptEdit {
  const { editedOrder } = CartStore.getState();
  const kept = storage.getJson(KEY);
  const isSame =
    editedOrder && isRecord(kept) && isRecord(kept.editingOrder) && kept.editingOrder.id === editedOrder.id;

  return isSame ? (kept as unknown as KeptEdit) : { editingOrder: null, editId: uuid(), sent: null, before: null };
}

export const editingOrderStore = createStore<EditingOrderState>()((set, get) => ({
  ...keptEdit(),
  enterEditMode: (order) => {
    // The register brings the order's own lines once it has the menu. Until then nothing may be written over the order.
    const { setItems, setEditedOrder } = CartStore.getState();
    const edit: KeptEdit = { editingOrder: order, editId: uuid(), sent: null, before: get().before ?? wholeSale() };
    // Before the sale is set aside: it must keep its key, because it may have been sent under that key already.
    set(edit);
    setItems([]);
    setEditedOrder(null);
    serviceModeStore.getState().setMode(order.serviceMode ?? "DINE_IN");
    bringAddress(order);
    bringAlong(order);
    storage.setJson(KEY, edit);
  },
  noteSent: (sent) => {
    if (!get().editingOrder) return;
    set({ sent });
    storage.setJson(KEY, keptOf(get()));
  },
  exitEditMode: () => {
    const { items, customer, delivery, editedOrder, setEditedOrder, setLockedLoyaltyDiscount, bringBack } =
      CartStore.getState();

    setLockedLoyaltyDiscount(0);
    if (editedOrder) setEditedOrder(null);
    storage.remove(KEY);
    const { before } = get();
    set({ editingOrder: null, before: null });
    if (!before) return;

    // What was tapped meanwhile belongs to the sale of before. Where there was none, it is the next customer's, who was
    // told its price.
    const isFree = items.length === 0 && customer === null && delivery === EMPTY_CART.delivery;
    if (isFree || before.sale.items.length > 0) putSale(before, bringBack);
  },
  leaveEndedOrder: () => {
    const { before, exitEditMode } = get();
    if (before && before.sale.items.length > 0) parkSale(before);
    const isFree = CartStore.getState().items.length === 0;
    set({ before: before && isFree ? { ...before, sale: EMPTY_CART } : null });
    exitEditMode();
  },
}));

const { editingOrder: restored } = editingOrderStore.getState();
if (restored) bringAlong(restored);
// Lines of an order that nobody edits any more: sold from here, they would be sold twice.
else if (CartStore.getState().editedOrder) CartStore.getState().clear();

keepOverTraining(
  () => keptOf(editingOrderStore.getState()),
  (edit) => {
    editingOrderStore.setState(edit);
    if (edit.editingOrder) storage.setJson(KEY, edit);
    else storage.remove(KEY);
  },
);

onCartTaken(() => {
  if (!editingOrderStore.getState().editingOrder) return;
  editingOrderStore.setState({ editingOrder: null, before: null });
});
onLogout(() => {
  storage.remove(KEY);
  editingOrderStore.setState({ editingOrder: null, before: null });
});
