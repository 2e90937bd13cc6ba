import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { notePaidAgain } from "@/payments/collect/openCollections";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { leavePaidCart } from "@/register/editing/parkedSales";
import { isCartTaken } from "../../cart/cartDraft";
import { CartStore } from "../../cart/CartStore";
import { checkoutStore } from "../checkoutStore";

export interface SaleKey {
  /** The request as text: any change of the cart makes another sale of it. */
  signature: string;
  key: string;
  /** The next customer may take just the same. */
  cartId: string;
  /** The server's order of it: absent until it has answered, null where it has refused to make one. */
  orderId?: string | null;
  /** No answer came, and the cart is another sale by now, or its customer has gone: see `leftSales.ts`. */
  isLeft?: boolean;
}

const isSaleKey = (value: unknown): value is SaleKey =>
  isRecord(value) && [value.signature, value.key, value.cartId].every((text) => typeof text === "string");

/** On the device: whoever reloads the page while a sale is being sent must send the same one again. */
export const saleKeys = storedRecords("caisse_sale_keys", isSaleKey, ({ key }) => key, { most: 20 });

/** What the cart was last sent as. */
const keyOf = (cartId: string): SaleKey | undefined =>
  saleKeys.read().find((sale) => sale.cartId === cartId && !sale.isLeft);

/** Paid now, later, or later for another reason, it is still the same sale. */
const signatureOf = ({ paymentDeferred: _isLater, deferReason: _reason, ...sale }: RegisterOrderInput): string =>
  JSON.stringify(sale);

/** Nobody will press for this sale again. */
function leave({ orderId, ...sale }: SaleKey): void {
  if (orderId === undefined) saleKeys.put({ ...sale, isLeft: true });
  else saleKeys.drop(sale.key);
}

/** The same request gives the same key until it is sold: the server then makes one order of all its copies. */
export function idempotencyKeyFor(request: RegisterOrderInput, cartId: string): string {
  const signature = signatureOf(request);
  const former = keyOf(cartId);
  const isSame = former?.signature === signature;
  // One that was refused is sent anew: this time the server may take it, and its answer be lost.
  if (isSame && former.orderId !== null) return former.key;

  if (former?.orderId) notePaidAgain(former.orderId);
  if (former) leave(former);
  const key = isSame ? former.key : uuid();
  saleKeys.put({ signature, key, cartId });
  return key;
}

/** What the server has made of the cart as it was last sent. */
export function noteOrder(cartId: string, orderId: string | null): void {
  const sale = keyOf(cartId);
  if (sale) saleKeys.put({ ...sale, orderId });
}

/** The server's order of a sale that was sent before, as far as it is known. */
export function orderIdOf(request: RegisterOrderInput, cartId: string): string | undefined {
  const sale = keyOf(cartId);
  return (sale?.signature === signatureOf(request) && sale.orderId) || undefined;
}

/** The same of what the cart was before it became this sale. */
export function formerOrderIdOf(request: RegisterOrderInput, cartId: string): string | undefined {
  const sale = keyOf(cartId);
  return (sale?.signature !== signatureOf(request) && sale?.orderId) || undefined;
}

/** Called when a sale is over: the same products sold again are a new sale, and need a new key. */
export function forgetSaleKey(cartId: string): void {
  const sale = keyOf(cartId);
  if (sale) saleKeys.drop(sale.key);
}

CartStore.subscribe(({ items }, { id }) => {
  if (items.length > 0 || checkoutStore.getState().isProcessing || editingOrderStore.getState().before) return;
  const sale = id && !isCartTaken(id) && keyOf(id);
  if (sale) leave(sale);
});

// Closed for good, a window tells nobody of the money that guests have given there: the others offer its sale. Once it
// was sent, they find it in the list of orders, and would send it as another one.
globalThis.addEventListener?.("pagehide", () => {
  if (!keyOf(CartStore.getState().id)) leavePaidCart();
});
