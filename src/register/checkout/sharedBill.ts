import { useStore } from "zustand";
import { trainingModeStore } from "@/core/training/trainingMode";
import { isAnyInHand, moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { useSplitInHand } from "@/payments/collect/inHand/useSplitInHand";
import type { SplitItem } from "@/payments/split/splitPayment";
import type { SplitPaymentModalProps } from "@/payments/split/SplitPaymentModal";
import type { SplitPaymentInput } from "@/payments/split/useSplitPayment";
import { sharedDeals } from "@/pricing/billParts";
import type { CartLine } from "@/pricing/cartLine";
import { formulasStore } from "@/pricing/formulasStore";
import { findRewardLine, isRewardRedemption } from "@/pricing/loyalty";
import { CartStore, cartTotals } from "../cart/CartStore";
import { editingOrderStore } from "../editing/editingOrderStore";

/** The cart as guests share it: what is taken off a dish is for whoever had it. */
export function sharedBill(
  lines: readonly CartLine[],
): Pick<SplitPaymentInput, "cartItems" | "deals" | "savingsAlone"> {
  const { loyalty } = CartStore.getState();
  const { formulaResult, savingsAlone, groupDiscounts } = cartTotals();
  const offered = isRewardRedemption(loyalty) ? findRewardLine(lines, loyalty.rewardProductId) : undefined;
  const rewardOf = (line: CartLine) => (line === offered && loyalty ? loyalty.redemptionEuros : 0);

  return {
    cartItems: lines.map((line): SplitItem => ({
      ...line,
      reduction: (groupDiscounts.get(line.cartId) ?? 0) + rewardOf(line),
    })),
    deals: sharedDeals(formulaResult.applications, formulasStore.getState().formulas),
    savingsAlone,
  };
}

/** An order that exists keeps what its guests have given, wherever it is paid. In training nobody gives any. */
const keepingOrderId = (): string | undefined =>
  trainingModeStore.getState().isTraining ? undefined : editingOrderStore.getState().editingOrder?.id;

/** Some guests have paid already: a choice for the whole bill would take their money twice. */
export function hasBegunSplit(): boolean {
  const orderId = keepingOrderId();
  return CartStore.getState().split !== null || (orderId !== undefined && isAnyInHand(moneyInHandOf(orderId)));
}

/** Where the split payment notes what guests have given: beside an order that exists, else in the cart. */
export function useSplitNotes(): Pick<SplitPaymentModalProps, "notes" | "onNote" | "isKept" | "initialTab"> {
  const { split, setSplit } = useStore(CartStore);
  const orderId = keepingOrderId();
  const inHand = useSplitInHand(orderId ?? "");
  return orderId === undefined ? { notes: split, onNote: setSplit } : inHand;
}
