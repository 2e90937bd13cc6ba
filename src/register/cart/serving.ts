import { useEffect } from "react";
import { createStore } from "zustand/vanilla";
import type { CustomerRef } from "@/customers/records";
import type { CartLine } from "@/pricing/cartLine";
import { type CartState, EMPTY_CART, type WholeSale } from "./cartDraft";
import { chosen, isOfSale, unsoldLines, withoutSold } from "./soldCart";

interface Serving {
  /**
   * Goes up by one when the register turns to the next customer: the one before pays, or has left. Whose only dish was
   * taken out is about to get another.
   */
  customer: number;
  /**
   * The sale that is being paid, as it was when that began. Its lines stay in the cart until it is known what comes of
   * it: refused, they are paid otherwise.
   */
  beingPaid: WholeSale | null;
}

/** Whom the cashier serves. */
export const servingStore = createStore<Serving>()(() => ({ customer: 0, beingPaid: null }));

export function beginPayment(beingPaid: WholeSale): void {
  const { discount, customer, delivery } = beingPaid.sale;
  // On whatever page: the next customer may be given the same, live in the same house, or be the same one.
  [discount, customer, delivery].forEach(chosen);
  servingStore.setState(({ customer }) => ({ customer: customer + 1, beingPaid }));
}

/** Whatever has come of it: refused, its lines are open again. */
export const endPayment = (): void => servingStore.setState({ beingPaid: null });

/** The cart leaves the register. While it was being paid, the next customer was served already. */
export function endServing(leave: () => void): void {
  const { beingPaid } = servingStore.getState();
  leave();
  servingStore.setState(({ customer }) => ({ customer: beingPaid ? customer : customer + 1, beingPaid: null }));
}

export const isLineBeingPaid = (cartId: string): boolean =>
  servingStore.getState().beingPaid?.sale.items.some((line) => line.cartId === cartId) === true;

/** The lines that are not being paid: one more of a dish is a line of its own until then. */
export function openLines(items: readonly CartLine[]): readonly CartLine[] {
  const { beingPaid } = servingStore.getState();
  return beingPaid ? unsoldLines(items, beingPaid.sale.items) : items;
}

/** More was rung up than what is being paid. */
export const isNextServed = (cart: CartState): boolean => servedCart(cart) !== cart;

let last: { cart: CartState; beingPaid: WholeSale; served: CartState } | undefined;

/**
 * The cart of whoever is served, just as it will be once the sale before is booked. Until more is rung up than what is
 * being paid, that is the sale itself.
 */
export function servedCart(cart: CartState): CartState {
  const { beingPaid } = servingStore.getState();
  if (!beingPaid) return cart;

  if (last?.cart !== cart || last.beingPaid !== beingPaid) {
    const next = withoutSold(cart, beingPaid.sale, EMPTY_CART);
    last = { cart, beingPaid, served: next.items.length > 0 ? next : cart };
  }

  return last.served;
}

/** Whom a delivery goes to. A guest who is being paid has said how they are served; the next may have no dish yet. */
export function servedCustomer(cart: CartState): CustomerRef | null {
  const { beingPaid } = servingStore.getState();
  const served = servedCart(cart);
  return beingPaid && isOfSale("customer", served, beingPaid.sale) ? null : served.customer;
}

/** Calls back when the register turns to the next customer. */
export const useNextCustomer = (callback: () => void): void =>
  useEffect(
    () => servingStore.subscribe(({ customer }, previous) => customer !== previous.customer && callback()),
    [callback],
  );
