import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/orderRequest";
import { createOrder } from "@/core/orders/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../cart/CartStore";
import { checkoutStore } from "./checkoutStore";

interface SaleKey {
  /** The request as text: any change of the cart makes another sale of it. */
  signature: string;
  key: string;
}

/** On the device: whoever reloads the page while a sale is being sent must send the same one again. */
const KEY = keptKey("caisse_sale_key");

function readKept(): SaleKey | null {
  const value = storage.getJson(KEY);
  return isRecord(value) && typeof value.signature === "string" && typeof value.key === "string" ? { signature: value.signature, key: value.key } : null;
}

let current = readKept();

/** The same request gives the same key until it is sold: the server then makes one order of all its copies. */
export function idempotencyKeyFor(request: RegisterOrderInput): string {
  const signature = JSON.stringify(request);
  if (current?.signature !== signature) {
    current = { signature, key: uuid() };
    storage.setJson(KEY, current);
  }
  return current.key;
}

/** Called when a sale is over: the same products sold again are a new sale, and need a new key. */
export function forgetSaleKey(): void {
  current = null;
  storage.remove(KEY);
}

/** What the customer was told, and when. No part of the key: paid again later, it is still the same sale. */
export type ShownPrice = Pick<RegisterOrderInput, "pricedAt" | "shownTotal">;

/** The server's order of a cart, one whatever number of times it is asked for. */
export async function createSaleOrder(request: RegisterOrderInput, shown: ShownPrice): Promise<Order> {
  const create = async () => (await createOrder({ ...request, ...shown, idempotencyKey: idempotencyKeyFor(request) })).order;
  const order = await create();
  if (order.status !== "CANCELLED") return order;
  // An earlier attempt to sell this cart was cancelled meanwhile: its order cannot be paid any more.
  forgetSaleKey();
  return create();
}

CartStore.subscribe(({ items }) => {
  if (current && items.length === 0 && !checkoutStore.getState().isProcessing && !editingOrderStore.getState().saleBefore) forgetSaleKey();
});
onLogout(forgetSaleKey);
