import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { windowRole } from "@/core/lib/windowRole";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { type CartState, wholeCartOf } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { isLineBeingPaid, servedCart, servingStore } from "../cart/serving";
import { type DeliveryDraft, deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { serviceModeStore } from "../serviceModeStore";

/**
 * A sale that comes back when it is asked for: somebody else ended the order for which it was set aside, its window was
 * closed after guests had paid a part of it, or it was refused while the next customer was served.
 */
export interface ParkedSale {
  sale: CartState;
  mode: ServiceMode;
}

const isParkedSale = (value: unknown): value is ParkedSale =>
  isRecord(value) && isRecord(value.sale) && typeof value.sale.id === "string" && Array.isArray(value.sale.items);

const parked = storedRecords("caisse_parked_sales", isParkedSale, ({ sale }) => sale.id, { most: 20 });

export const parkedSalesStore = createStore<{ sales: readonly ParkedSale[] }>()(() => ({ sales: parked.read() }));

parked.watch(() => parkedSalesStore.setState({ sales: parked.read() }));

/** What the register holds in training comes back by itself: nothing of it is put here, and nothing leaves. */
const isPractice = () => trainingModeStore.getState().isTraining;

export const parkSale = (sale: ParkedSale): void => {
  if (!isPractice()) parked.put(sale);
};

/** Never into the cart of another customer, nor into two windows. */
export function resumeParkedSale({ sale, mode }: ParkedSale): void {
  const { items, bringBack } = CartStore.getState();
  if (items.length > 0 || !parked.read().some((other) => other.sale.id === sale.id)) return;

  serviceModeStore.getState().setMode(mode);
  bringBack(sale);
  notifStore.getState().settleNotif(sale.id);
  if (!isPractice()) parked.drop(sale.id);
}

/**
 * A payment has come to nothing, and the next customer's dishes are in the cart already: one of the two would pay for
 * both, and what was refused would hold up the next sale too. An order that is being changed stays, for only the
 * register can go on with it. `draftThen` is where the refused sale was to be delivered.
 */
export function partCustomers(draftThen: DeliveryDraft): void {
  const { beingPaid } = servingStore.getState();
  const cart = CartStore.getState();
  const next = servedCart(cart);
  if (!beingPaid || next === cart) return;

  const isEdited = beingPaid.editedOrder !== null;
  // Its prices may have been brought up to date.
  const refused = { ...beingPaid, items: cart.items.filter(({ cartId }) => isLineBeingPaid(cartId)) };
  const sale = wholeCartOf(isEdited ? { ...next, id: uuid() } : refused);
  parkSale({ sale, mode: serviceModeStore.getState().mode });

  if (isEdited) cart.replace(refused);
  else {
    cart.removeSold(beingPaid);
    const { draft, reset } = deliveryDraftStore.getState();
    if (draft === draftThen) reset();
  }

  toast(tr("Une vente attend : reprenez-la quand le panier est vide"), "warning", { about: sale.id });
}

onLogout(() => parked.write([]));

/** A screen for customers has read the till's cart, and sells nothing of it. */
const mayHaveSale = windowRole === "till";

/** For a window that is closing. An order that is being changed has no sale of its own. */
export function leavePaidCart(): void {
  const cart = CartStore.getState();
  if (mayHaveSale && cart.split && !cart.editedOrder)
    parkSale({ sale: wholeCartOf(cart), mode: serviceModeStore.getState().mode });
}

/** The window was only reloaded, or another one has opened with its cart. */
const goOn = () => {
  const { id } = CartStore.getState();
  if (mayHaveSale && !isPractice() && parked.read().some(({ sale }) => sale.id === id)) parked.drop(id);
};

globalThis.addEventListener?.("pageshow", goOn);
goOn();
