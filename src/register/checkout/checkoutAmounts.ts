import { useStore } from "zustand";
import { round2 } from "@/core/lib/money";
import type { Order, ServiceMode } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { creditNoteAppliedAmount } from "@/payments/collect/paymentDetails";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import type { CartCreditNote } from "../cart/cartDraft";
import { CartStore, cartTotals, useCartTotals } from "../cart/CartStore";

export interface CheckoutAmounts {
  /** Tip and delivery included. */
  grandTotal: number;
  /** Taken in advance on the order under edit. */
  deposit: number;
  /** What the deposit was too much by now. */
  toReturn: number;
  creditNoteApplied: number;
  /** What the customer still pays: the amount of every payment dialog. */
  restToPay: number;
}

export function checkoutAmounts(
  cartTotal: number,
  serviceMode: ServiceMode,
  zoneFee: number,
  creditNote: CartCreditNote | null,
  deposit = 0,
): CheckoutAmounts {
  const grandTotal = round2(cartTotal + (serviceMode === "DELIVERY" ? zoneFee : 0));
  const due = round2(grandTotal - deposit);
  const open = Math.max(0, due);
  const creditNoteApplied = creditNote ? creditNoteAppliedAmount(creditNote.available, open) : 0;

  return {
    grandTotal,
    deposit,
    toReturn: Math.max(0, -due),
    creditNoteApplied,
    restToPay: round2(open - creditNoteApplied),
  };
}

const depositOf = ({ editingOrder }: { editingOrder: Order | null }): number =>
  editingOrder ? owedFor(editingOrder).deposit : 0;

/** The tip of an earlier guest came with the deposit: whoever pays the rest chooses only their own. */
export function tipBefore({ editingOrder }: { editingOrder: Order | null }): number {
  if (!editingOrder) return 0;
  const { tip, deposit } = owedFor(editingOrder);
  return Math.min(tip, deposit);
}

export const currentAmounts = (): CheckoutAmounts =>
  checkoutAmounts(
    cartTotals().total,
    serviceModeStore.getState().mode,
    deliveryDraftStore.getState().draft.zoneFee,
    CartStore.getState().creditNote,
    depositOf(editingOrderStore.getState()),
  );

export function useCheckoutAmounts(): CheckoutAmounts {
  const { total } = useCartTotals();
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const zoneFee = useStore(deliveryDraftStore, (state) => state.draft.zoneFee);
  const creditNote = useStore(CartStore, (state) => state.creditNote);
  const deposit = useStore(editingOrderStore, depositOf);
  return checkoutAmounts(total, serviceMode, zoneFee, creditNote, deposit);
}
