import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import type { CartDraft } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { serviceModeStore } from "../serviceModeStore";

/** A sale that was set aside for an order, when somebody else ended that order: it comes back when it is asked for. */
export interface ParkedSale {
  sale: CartDraft;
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
