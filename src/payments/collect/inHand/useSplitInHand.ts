import { useCallback } from "react";
import type { RecordedPayment, SplitNotes } from "../../split/splitPayment";
import type { SplitPaymentModalProps } from "../../split/SplitPaymentModal";
import { cardLegs, keepReceived, moneyInHandOf, type ReceivedPart } from "./moneyInHand";

/**
 * The split payment of an order that exists goes on from what its guests have given, and keeps what the next ones give:
 * they may have to fetch their money first, while others want to pay.
 */
export function useSplitInHand(
  orderId: string,
): Required<Pick<SplitPaymentModalProps, "notes" | "onNote" | "isKept" | "initialTab">> {
  const money = moneyInHandOf(orderId);
  const charged = cardLegs(money).map((leg) => ({ ...leg, isCharged: true as const }));
  const legs: (ReceivedPart & Pick<RecordedPayment, "isCharged">)[] = [...charged, ...money.parts];
  // Who has paid in two ways gets both back: else one of them would stand for all their dishes.
  const payments = legs.map((leg, at): RecordedPayment => {
    const first = legs.findIndex(({ group }) => group !== undefined && group === leg.group);
    return { ...leg, group: first < 0 ? at : first };
  });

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
