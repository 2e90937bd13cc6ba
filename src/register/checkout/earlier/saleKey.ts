import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { createOrder } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { notePaidAgain } from "@/payments/collect/openCollections";
import { leftBookings, resumeBooking } from "@/payments/collect/resumeCollections";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { leavePaidCart } from "@/register/editing/parkedSales";
import { CartStore } from "../../cart/CartStore";
import { checkoutStore } from "../checkoutStore";

interface SaleKey {
  /** The request as text: any change of the cart makes another sale of it. */
  signature: string;
  key: string;
  /** The next customer may take just the same. */
  cartId: string;
  /** The server's order of it, once known. */
  orderId?: string;
}

/** On the device: whoever reloads the page while a sale is being sent must send the same one again. */
const KEY = keptKey("caisse_sale_key");

function readKept(): SaleKey | null {
  const value = storage.getJson(KEY);
  if (!isRecord(value)) return null;

  const { signature, key, cartId, orderId } = value;
  if (typeof signature !== "string" || typeof key !== "string" || typeof cartId !== "string") return null;
  return { signature, key, cartId, ...(typeof orderId === "string" ? { orderId } : {}) };
}

let current = readKept();

/** Paid now, later, or later for another reason, it is still the same sale. */
const signatureOf = ({ paymentDeferred: _isLater, deferReason: _reason, ...sale }: RegisterOrderInput): string =>
  JSON.stringify(sale);

const isCurrent = (request: RegisterOrderInput, cartId: string): boolean =>
  current?.cartId === cartId && current.signature === signatureOf(request);

/** Thrown in place of selling the lines of a sale a second time: it was paid before, and has just been ended. */
export class PaidBefore extends Error {}

/** The cart is another sale by now. If the former one was paid after all, its lines must not be sold again. */
async function endFormerSale(request: RegisterOrderInput, cartId: string): Promise<void> {
  const orderId = isCurrent(request, cartId) ? undefined : current?.orderId;
  const former = orderId && leftBookings().find(({ payments }) => payments.some(({ order }) => order.id === orderId));
  if (former && (await resumeBooking(former.id)) === "ended") throw new PaidBefore();
}

/** The same request gives the same key until it is sold: the server then makes one order of all its copies. */
export function idempotencyKeyFor(request: RegisterOrderInput, cartId: string): string {
  if (current && isCurrent(request, cartId)) return current.key;

  if (current?.orderId && current.cartId === cartId) notePaidAgain(current.orderId);
  const key = uuid();
  current = { signature: signatureOf(request), key, cartId };
  storage.setJson(KEY, current);
  return key;
}

/** The server's order of a sale that was sent before, as far as it is known. */
export const orderIdOf = (request: RegisterOrderInput, cartId: string): string | undefined =>
  isCurrent(request, cartId) ? current?.orderId : undefined;

/**
 * Called when a sale is over: the same products sold again are a new sale, and need a new key. Practice has none: the
 * key is that of the cart which comes back after it.
 */
export function forgetSaleKey(): void {
  if (trainingModeStore.getState().isTraining) return;
  current = null;
  storage.remove(KEY);
}

/** What the customer was told, and when. No part of the key: paid again later, it is still the same sale. */
export type ShownPrice = Pick<RegisterOrderInput, "pricedAt" | "shownTotal">;

/** The server's order of a cart, one whatever number of times it is asked for. */
export async function createSaleOrder(
  request: RegisterOrderInput,
  cartId: string,
  shown: ShownPrice,
  signal?: AbortSignal,
): Promise<Order> {
  await endFormerSale(request, cartId);
  const create = async () =>
    (await createOrder({ ...request, ...shown, idempotencyKey: idempotencyKeyFor(request, cartId) }, signal)).order;
  const order = await create();

  if (order.status !== "CANCELLED") {
    if (current) {
      current = { ...current, orderId: order.id };
      storage.setJson(KEY, current);
    }

    return order;
  }

  // An earlier attempt to sell this cart was cancelled meanwhile: its order cannot be paid any more.
  forgetSaleKey();
  return create();
}

CartStore.subscribe(({ items }) => {
  if (!current || items.length > 0 || checkoutStore.getState().isProcessing || editingOrderStore.getState().before)
    return;
  forgetSaleKey();
});
onLogout(forgetSaleKey);

// Closed for good, a window tells nobody of the money that guests have given there: the others offer its sale. Once it
// was sent, they find it in the list of orders, and would send it as another one.
globalThis.addEventListener?.("pagehide", () => {
  if (current?.cartId !== CartStore.getState().id) leavePaidCart();
});
