import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { CartStore } from "../cart/CartStore";
import { isChosenAnew } from "../cart/soldCart";
import { resetAfterOrder, type Sale } from "./sale";

type EndedSale = Pick<Sale, "cart" | "deliveryDraft" | "editedOrder">;

const MAX_KEPT = 20;

const isEndedSale = (value: unknown): value is EndedSale =>
  isRecord(value) && isRecord(value.cart) && typeof value.cart.id === "string";

/** Sales that ended while their cart was elsewhere: its lines would be sold a second time when it comes back. */
const ended = storedRecords("caisse_ended_sales", isEndedSale, ({ cart }) => cart.id, { most: MAX_KEPT });

/**
 * The sale as the cart holds it: after a reload the cart has copies of its lines, and what is the same must count as
 * the same.
 */
export function asInCart<T extends EndedSale>(sale: T): T {
  const { discount } = CartStore.getState();

  return !isChosenAnew(discount, sale.cart.discount) && JSON.stringify(discount) === JSON.stringify(sale.cart.discount)
    ? { ...sale, cart: { ...sale.cart, discount } }
    : sale;
}

/** Whether the cart of the register is the one that was being sold. */
export const isCartHere = ({ cart }: Pick<Sale, "cart">): boolean => cart.id === CartStore.getState().id;

/** Takes the lines of a sale out of the register: now, or as soon as their cart is here again. */
export function clearSoldCart(sale: Sale): void {
  if (isCartHere(sale)) return resetAfterOrder(asInCart(sale));
  const { cart, deliveryDraft, editedOrder } = sale;
  ended.put({ cart, deliveryDraft, editedOrder });
}

function clearEndedCart(): void {
  const { id } = CartStore.getState();
  const sale = id ? ended.read().find(({ cart }) => cart.id === id) : undefined;
  if (!sale) return;
  ended.drop(id);
  resetAfterOrder(asInCart(sale));
}

clearEndedCart();
ended.watch(clearEndedCart);
CartStore.subscribe(({ id }, previous) => {
  if (id !== previous.id) clearEndedCart();
});
