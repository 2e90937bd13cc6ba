import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order } from "@/core/orders/order";

interface TakenBack {
  orderId: string;
  itemIds: readonly string[];
}

const isTakenBack = (value: unknown): value is TakenBack =>
  isRecord(value) && typeof value.orderId === "string" && Array.isArray(value.itemIds);
const records = storedRecords("caisse_dishes_taken_back", isTakenBack, ({ orderId }) => orderId, { most: 100 });
/** Whoever shows what is to be made follows it. */
export const takenBackStore = createStore(() => ({ dishes: records.read() }));
records.watch(() => takenBackStore.setState({ dishes: records.read() }));
const takenBackHere = (orderId: string) => records.read().find((entry) => entry.orderId === orderId)?.itemIds ?? [];

/** A plain server does not say which dishes of an order were given back: the till where that was done remembers. */
export const keepTakenBack = ({ id }: Order, itemIds: readonly string[]): void =>
  void records.put({ orderId: id, itemIds: [...takenBackHere(id), ...itemIds] });

/** The order with the dishes that somebody still has to make: whoever reads another on a ticket cooks it. */
export function withoutTakenBack(order: Order): Order {
  const gone = new Set([...(order.refundedItemIds ?? []), ...takenBackHere(order.id)]);
  return gone.size > 0 ? { ...order, items: order.items.filter(({ id }) => !gone.has(id)) } : order;
}
