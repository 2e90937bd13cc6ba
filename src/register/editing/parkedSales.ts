import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { windowRole } from "@/core/lib/windowRole";
import type { ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { type CartState, wholeCartOf } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { serviceModeStore } from "../serviceModeStore";

/**
 * A sale that comes back when it is asked for: somebody else ended the order for which it was set aside, or its window
 * was closed after guests had paid a part of it.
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
  if (!isPractice()) parked.drop(sale.id);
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
