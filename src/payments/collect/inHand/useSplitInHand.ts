import { useCallback } from "react";
import type { RecordedPayment, SplitNotes } from "../../split/splitPayment";
import type { SplitPaymentModalProps } from "../../split/SplitPaymentModal";
import { cardLegs, keepReceived, moneyInHandOf } from "./moneyInHand";

/**
 * The split payment of an order that exists goes on from what its guests have given, and keeps what the next ones give:
 * they may have to fetch their money first, while others want to pay.
 */
export function useSplitInHand(
  orderId: string,
): Required<Pick<SplitPaymentModalProps, "notes" | "onNote" | "isKept" | "initialTab">> {
  const money = moneyInHandOf(orderId);
  const charged = cardLegs(money).map((leg) => ({ ...leg, isCharged: true as const }));
  const payments = [...charged, ...money.parts].map((leg, group): RecordedPayment => ({ ...leg, group }));

  return {
    notes: payments.length > 0 ? { payments, legs: [], selection: {} } : null,
    onNote: useCallback(
      (notes: SplitNotes | null) => keepReceived(orderId, notes ? [...notes.payments, ...notes.legs] : []),
      [orderId],
    ),
    isKept: true,
    // It goes on as the last one paid: where nobody knows for which dishes, the others would pay for theirs twice.
    initialTab: payments.length > 0 && !payments.at(-1)?.selection ? "amount" : "items",
  };
}
