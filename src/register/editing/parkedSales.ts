import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { windowRole } from "@/core/lib/windowRole";
import { notifStore, toast } from "@/core/notify/notifStore";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import type { WholeSale } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { isLineBeingPaid, servedCart, servingStore } from "../cart/serving";
import { putSale, wholeSale } from "../cart/wholeSale";
import { serviceModeStore } from "../serviceModeStore";

const isParkedSale = (value: unknown): value is WholeSale =>
  isRecord(value) && isRecord(value.sale) && typeof value.sale.id === "string" && Array.isArray(value.sale.items);

const parked = storedRecords("caisse_parked_sales", isParkedSale, ({ sale }) => sale.id, { most: 20 });

/**
 * The sales that come back when they are asked for: somebody else ended the order for which one was set aside, its
 * window was closed after guests had paid a part of it, or it was refused while the next customer was served.
 */
export const parkedSalesStore = createStore<{ sales: readonly WholeSale[] }>()(() => ({ sales: parked.read() }));

parked.watch(() => parkedSalesStore.setState({ sales: parked.read() }));

/** What the register holds in training comes back by itself: nothing of it is put here, and nothing leaves. */
const isPractice = () => trainingModeStore.getState().isTraining;

export const parkSale = (sale: WholeSale): void => {
  if (!isPractice()) parked.put(sale);
};

/** Never into the cart of another customer, nor into two windows. */
export function resumeParkedSale(waiting: WholeSale): void {
  const { id } = waiting.sale;
  if (CartStore.getState().items.length > 0 || !parked.read().some(({ sale }) => sale.id === id)) return;

  putSale(waiting);
  notifStore.getState().settleNotif(id);
  if (!isPractice()) parked.drop(id);
}

/**
 * A payment has come to nothing, and the next customer's dishes are in the cart already: one of the two would pay for
 * both, and what was refused would hold up the next sale too. An order that is being changed stays, for only the
 * register can go on with it.
 */
export function partCustomers(): void {
  const { beingPaid } = servingStore.getState();
  const cart = CartStore.getState();
  const served = servedCart(cart);
  if (!beingPaid) return;

  if (served === cart) {
    // The next customer has no dish yet, but may have been asked who they are, and how and where they are served.
    const { customer, customerGroup, delivery } = beingPaid.sale;
    cart.replace({ ...cart, customer, customerGroup, delivery });
    serviceModeStore.getState().setMode(beingPaid.mode);
    return;
  }

  const next = { ...wholeSale(), sale: { ...served, id: uuid() } };
  // Its prices may have been brought up to date, or to the next customer's way of serving.
  const { items } = next.mode === beingPaid.mode ? cart : beingPaid.sale;
  const sale = { ...beingPaid.sale, items: items.filter(({ cartId }) => isLineBeingPaid(cartId)) };
  const refused = { ...beingPaid, sale };
  const [stays, waits] = sale.editedOrder ? [refused, next] : [next, refused];
  parkSale(waits);
  putSale(stays);
  toast(tr("Une vente attend : reprenez-la quand le panier est vide"), "warning", { about: waits.sale.id });
}

onLogout(() => parked.write([]));

/** A screen for customers has read the till's cart, and sells nothing of it. */
const mayHaveSale = windowRole === "till";

/** For a window that is closing. An order that is being changed has no sale of its own. */
export function leavePaidCart(): void {
  const cart = CartStore.getState();
  if (mayHaveSale && cart.split && !cart.editedOrder) parkSale(wholeSale());
}

/** The window was only reloaded, or another one has opened with its cart. */
const goOn = () => {
  const { id } = CartStore.getState();
  if (mayHaveSale && !isPractice() && parked.read().some(({ sale }) => sale.id === id)) parked.drop(id);
};

globalThis.addEventListener?.("pageshow", goOn);
goOn();
