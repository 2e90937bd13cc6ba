import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/orderRequest";
import { createOrder, fetchOrder } from "@/core/orders/orderService";
import { authStore } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../cart/CartStore";
import { checkoutStore } from "./checkoutStore";

interface SaleKey {
  /** The request as text: any change of the cart makes another sale of it. */
  signature: string;
  key: string;
  /** The server's order of it, once known. */
  orderId?: string;
}

/** On the device: whoever reloads the page while a sale is being sent must send the same one again. */
const KEY = keptKey("caisse_sale_key");

function readKept(): SaleKey | null {
  const value = storage.getJson(KEY);
  if (!isRecord(value) || typeof value.signature !== "string" || typeof value.key !== "string") return null;
  return { signature: value.signature, key: value.key, ...(typeof value.orderId === "string" ? { orderId: value.orderId } : {}) };
}

let current = readKept();

/**
 * A sale that is given up with its order on the server: the page was reloaded in the middle of its payment. When that
 * payment was booked all the same, the page that would have printed it is gone, and the kitchen may know nothing.
 */
async function tellIfPaid({ orderId }: SaleKey): Promise<void> {
  if (!orderId) return;
  // A logout empties the cart a moment before it forgets who was signed in: the question would be refused.
  await Promise.resolve();
  if (!authStore.getState().token) return;
  try {
    const order = await fetchOrder(orderId);
    if (order.paymentStatus !== "SUCCEEDED") return;
    const p0 = getDisplayOrderNumber(order);
    toast(tr("Commande #{{p0}} deja encaissee avant le rechargement de la page. Verifiez que ses tickets sont sortis, sinon reimprimez-les depuis l'historique.", { p0 }), "error", { about: orderId, link: "/history" });
  } catch (error) {
    reportError("ManualOrderPage:givenUpSale", error);
  }
}

/** The same request gives the same key until it is sold: the server then makes one order of all its copies. */
export function idempotencyKeyFor(request: RegisterOrderInput): string {
  const signature = JSON.stringify(request);
  if (current?.signature !== signature) {
    if (current) void tellIfPaid(current);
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
  if (!current || items.length > 0 || checkoutStore.getState().isProcessing || editingOrderStore.getState().saleBefore) return;
  void tellIfPaid(current);
  forgetSaleKey();
});
onLogout(forgetSaleKey);
