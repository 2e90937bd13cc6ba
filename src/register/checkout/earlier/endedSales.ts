import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../../cart/CartStore";
import { isChosenAnew } from "../../cart/soldCart";
import type { Sale } from "../sale";
import { forgetSaleKey } from "./saleKey";

type EndedSale = Pick<Sale, "cart" | "deliveryDraft" | "editedOrder">;

const MAX_KEPT = 20;

const isEndedSale = (value: unknown): value is EndedSale =>
  isRecord(value) && isRecord(value.cart) && typeof value.cart.id === "string";

/** Sales that ended while their cart was elsewhere: its lines would be sold a second time when it comes back. */
const ended = storedRecords("caisse_ended_sales", isEndedSale, ({ cart }) => cart.id, { most: MAX_KEPT });

/** After a reload the cart has copies of its records, and what is the same must count as the same. */
function soldDiscount({ cart }: EndedSale) {
  const { discount } = CartStore.getState();

  return !isChosenAnew(discount, cart.discount) && JSON.stringify(discount) === JSON.stringify(cart.discount)
    ? discount
    : cart.discount;
}

/** What was tapped, scanned or typed since the sale began belongs to the next one. */
function clearCart(sale: EndedSale): void {
  const { cart, deliveryDraft, editedOrder } = sale;
  // A rewritten order was sent under no key: the one that is kept belongs to the sale that was set aside for it.
  if (!editedOrder) forgetSaleKey();
  CartStore.getState().removeSold({ ...cart, discount: soldDiscount(sale) });
  const { editingOrder, exitEditMode } = editingOrderStore.getState();
  if (editedOrder && editingOrder?.id === editedOrder.id) exitEditMode();
  const { draft, reset } = deliveryDraftStore.getState();
  if (draft === deliveryDraft) reset();
}

/** Whether the cart of the register is the one that was being sold. */
export const isCartHere = ({ cart }: Pick<Sale, "cart">): boolean => cart.id === CartStore.getState().id;

/**
 * Takes a sale out of the register, however it has ended: now, or as soon as its cart is here again. Somebody may be
 * changing another order meanwhile.
 */
export function clearSoldCart({ cart, deliveryDraft, editedOrder }: EndedSale): void {
  const sale = { cart, deliveryDraft, editedOrder };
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
CartStore.subscribe(({ id }, previous) => {
  if (id !== previous.id) clearEndedCart();
});
