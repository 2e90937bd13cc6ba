import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore, onOtherCart } from "../../cart/CartStore";
import { serviceModeStore } from "../../serviceModeStore";
import type { Sale } from "../sale";
import { forgetSaleKey } from "./saleKey";

type EndedSale = Pick<Sale, "cart" | "editedOrder" | "serviceMode">;

const MAX_KEPT = 20;

const isEndedSale = (value: unknown): value is EndedSale =>
  isRecord(value) && isRecord(value.cart) && typeof value.cart.id === "string";

/** Sales that ended while their cart was elsewhere: its lines would be sold a second time when it comes back. */
const ended = storedRecords("caisse_ended_sales", isEndedSale, ({ cart }) => cart.id, { most: MAX_KEPT });

/** What was tapped, scanned or typed since the sale began belongs to the next one. */
function clearCart({ cart, editedOrder, serviceMode }: EndedSale): void {
  forgetSaleKey(cart.id);
  const { mode, setMode } = serviceModeStore.getState();
  CartStore.getState().removeSold(cart);
  const { editingOrder, exitEditMode } = editingOrderStore.getState();
  if (!editedOrder || editingOrder?.id !== editedOrder.id) return;

  exitEditMode();
  // Somebody has chosen it for the next customer since.
  if (mode !== serviceMode) setMode(mode);
}

/** Whether the cart of the register is the one that was being sold. */
export const isCartHere = ({ cart }: Pick<Sale, "cart">): boolean => cart.id === CartStore.getState().id;

/**
 * Takes a sale out of the register, however it has ended: now, or as soon as its cart is here again. Somebody may be
 * changing another order meanwhile.
 */
export function clearSoldCart({ cart, editedOrder, serviceMode }: EndedSale): void {
  const sale = { cart, editedOrder, serviceMode };
  if (isCartHere(sale)) clearCart(sale);
  else ended.put(sale);
}

function clearEndedCart(): void {
  const { id } = CartStore.getState();
  const sale = id ? ended.read().find(({ cart }) => cart.id === id) : undefined;
  if (!sale) return;

  ended.drop(id);
  clearCart(sale);
}

clearEndedCart();
ended.watch(clearEndedCart);
onOtherCart(clearEndedCart);
