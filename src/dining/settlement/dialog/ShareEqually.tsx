import { useCallback } from "react";
import { round2 } from "@/core/lib/money";
import { type SplitItem, type SplitNotes } from "@/payments/split/splitPayment";
import { SplitPaymentModal } from "@/payments/split/SplitPaymentModal";
import { givenLegs, sumOfLegs } from "@/tables/rules/money";
import { joinedPart } from "@/tables/rules/sessions";
import { openTip } from "@/tables/rules/tips";
import { amountForSelection } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import type { BillFigures } from "../rules/billFigures";
import type { PaymentOutcome } from "../service/charge";
import { payingTables } from "../service/oneAtATime";
import { entriesOf, TABLE_PAYMENT_METHODS, type TakesMoney, toTableMethod } from "./shares";

interface ShareEquallyProps extends TakesMoney {
  session: TableSession;
  figures: BillFigures;
  items: SplitItem[];
  /** Names this bill: what it has noted of a share is its own. */
  sharesId: string;
  isReady: boolean;
  onClose: () => void;
}

/** Guests share what is left by amount. What one of them has handed over is on the table at once. */
export function ShareEqually({
  session,
  figures,
  items,
  sharesId,
  isReady,
  onPay,
  onPayAmount,
  onClose,
}: ShareEquallyProps) {
  const { tableId } = session;
  const leftToPay = Math.max(0, figures.left);
  const noteShare = useCallback(
    (notes: SplitNotes | null) => {
      // The payment has noted all that it takes.
      if (payingTables.getState().ids.includes(tableId)) return;
      const legs = notes?.legs.map(({ method, amount }) => ({ method: toTableMethod(method), amount })) ?? [];
      const given = notes && legs.length > 0 ? { units: notes.selection, legs, sharesId } : null;

      tableStore.getState().changeGuestPart(tableId, (part) => {
        if (!part || part.sharesId === sharesId) return given;
        return given ? joinedPart(part, given) : part;
      });
    },
    [tableId, sharesId],
  );

  const closeShares = () => {
    onClose();
    noteShare(null);
  };

  const amountOf = (chosen: Readonly<Record<string, number>>) =>
    amountForSelection(session, figures.totals, entriesOf(chosen)).amount;

  return (
    <SplitPaymentModal
      cartItems={items}
      cartTotal={round2(sumOfLegs(givenLegs(session)) + leftToPay)}
      amountRemaining={leftToPay}
      tip={openTip(session)}
      selectionAmount={amountOf}
      isProcessing={!isReady}
      methods={TABLE_PAYMENT_METHODS}
      initialTab="amount"
      onNote={noteShare}
      onConfirm={closeShares}
      onCancel={closeShares}
      onPayNow={async (payments, chosen) => {
        const taken = payments.map(({ method, amount }) => ({ method: toTableMethod(method), amount }));
        const last = taken.at(-1);
        if (!last) return;

        // What was refused stays chosen in the dialog.
        const require = (outcome: PaymentOutcome) => {
          if (outcome === "refused") throw new Error("The payment was refused");
        };

        if (!chosen) for (const { amount, method } of taken) require(await onPayAmount(amount, method));
        else
          require(
            await onPay(
              {
                selection: entriesOf(chosen),
                method: last.method,
                legs: taken.length > 1 ? taken : undefined,
                shown: sumOfLegs(taken),
              },
              true,
            ),
          );
      }}
    />
  );
}
