import { useStore } from "zustand";
import { round2 } from "@/core/lib/money";
import type { Order, ServiceMode } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { creditNoteAppliedAmount } from "@/payments/collect/paymentDetails";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import type { CartCreditNote, CartState } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { servedCart } from "../cart/serving";

export interface CheckoutAmounts {
  deliveryFee: number;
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
  const deliveryFee = serviceMode === "DELIVERY" ? zoneFee : 0;
  const grandTotal = round2(cartTotal + deliveryFee);
  const due = round2(grandTotal - deposit);
  const open = Math.max(0, due);
  const creditNoteApplied = creditNote ? creditNoteAppliedAmount(creditNote.available, open) : 0;

  return {
    deliveryFee,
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

/** For whoever is served. The deposit belongs to the sale that is still being paid. */
function amountsOf(cart: CartState, serviceMode: ServiceMode, deposit: number): CheckoutAmounts {
  const served = servedCart(cart);
  const { delivery, creditNote } = served;

  return checkoutAmounts(
    totalsOf(served).total,
    serviceMode,
    delivery.zoneFee,
    creditNote,
    served === cart ? deposit : 0,
  );
}

export const currentAmounts = (): CheckoutAmounts =>
  amountsOf(CartStore.getState(), serviceModeStore.getState().mode, depositOf(editingOrderStore.getState()));

export function useCheckoutAmounts(): CheckoutAmounts {
  const cart = useStore(CartStore);
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const deposit = useStore(editingOrderStore, depositOf);
  return amountsOf(cart, serviceMode, deposit);
}
