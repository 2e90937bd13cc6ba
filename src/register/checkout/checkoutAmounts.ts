import { useStore } from "zustand";
import { round2 } from "@/core/lib/money";
import type { ServiceMode } from "@/core/orders/order";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { type CartCreditNote, CartStore, cartTotals, useCartTotals } from "../cart/CartStore";
import { creditNoteAppliedAmount } from "@/payments/collect/paymentDetails";

export interface CheckoutAmounts {
  /** Tip and delivery included. */
  grandTotal: number;
  creditNoteApplied: number;
  /** What the customer still pays: the amount of every payment dialog. */
  restToPay: number;
}

export function checkoutAmounts(cartTotal: number, serviceMode: ServiceMode, zoneFee: number, creditNote: CartCreditNote | null): CheckoutAmounts {
  const grandTotal = round2(cartTotal + (serviceMode === "DELIVERY" ? zoneFee : 0));
  const creditNoteApplied = creditNote ? creditNoteAppliedAmount(creditNote.available, grandTotal) : 0;
  return { grandTotal, creditNoteApplied, restToPay: round2(grandTotal - creditNoteApplied) };
}

export const currentAmounts = (): CheckoutAmounts =>
  checkoutAmounts(cartTotals().total, serviceModeStore.getState().mode, deliveryDraftStore.getState().draft.zoneFee, CartStore.getState().creditNote);

export function useCheckoutAmounts(): CheckoutAmounts {
  const { total } = useCartTotals();
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const zoneFee = useStore(deliveryDraftStore, (state) => state.draft.zoneFee);
  const creditNote = useStore(CartStore, (state) => state.creditNote);
  return checkoutAmounts(total, serviceMode, zoneFee, creditNote);
}
