import { useCallback, useEffect, useMemo, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { round2 } from "@/core/lib/money";
import { signedInRestaurant } from "@/core/session/authStore";
import { formatMoney, tr } from "@/i18n";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { useOpenPayment } from "@/payments/collect/taking";
import { catalogStore } from "@/register/catalog/catalogStore";
import { unnamedMoney } from "@/tables/rules/billMoney";
import { defaultTablePayer, tableLoyaltyShareKey } from "@/tables/rules/payerLoyalty";
import { externalActions } from "@/tables/store/externalActions";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { sayOpenBillPaid } from "@/tables/sync/paidElsewhere";
import { useConfirm } from "@/ui/dialogs";
import { buildCategoryPathIndex } from "../settlement/dialog/categoryTabs";
import { PaidSharesDialog } from "../settlement/dialog/PaidSharesDialog";
import { TablePaymentModal } from "../settlement/dialog/TablePaymentModal";
import { useTableBill } from "../settlement/dialog/useTableBill";
import { reprintPaymentReceipt } from "../settlement/receipts/paymentReceipts";
import type { PaidTable } from "../settlement/service/charge";
import { payingTables } from "../settlement/service/oneAtATime";
import { payTableAmount, payTableSelection } from "../settlement/service/payTable";
import { vatRateOf } from "./vatRateOf";

export interface TablePaymentProps {
  session: TableSession;
  tableName: string;
  kitchenNote: string;
  /** The bill, or only what was paid of it. */
  view: "bill" | "shares";
  onClose: () => void;
}

/**
 * Another till has taken the money, and the bill goes with the table: whoever is counting a guest's cash would have
 * them pay twice.
 */
function usePaidElsewhere(tableId: string, tableName: string) {
  useEffect(
    () =>
      tableStore.subscribe(({ history: [last] }, { history: [known], sessions: { [tableId]: before } }) => {
        if (last === known || last?.tableId !== tableId || !last.isPaidElsewhere) return;
        if (before && !payingTables.getState().ids.includes(tableId)) sayOpenBillPaid(before, tableName);
      }),
    [tableId, tableName],
  );
}

/**
 * Asks how guests have paid at another till, before this one books it: between two guests, and once a payment is given,
 * for a bill that has been open since. Whoever counts the cash of a guest would answer with the next key.
 */
function useMoneyOfOthers(tableId: string, guest: number, isAsked: boolean) {
  const { confirm, dialog } = useConfirm();

  const nameIt = useCallback(async () => {
    const { sessions } = tableStore.getState();
    const amount = sessions[tableId] ? unnamedMoney(sessions[tableId]) : 0;
    if (amount === 0) return;

    const question = tr("{{p0}} ont été reçus pour cette table sur une autre caisse. En espèces ?", {
      p0: formatMoney(amount),
    });
    const answers = { confirm: tr("En espèces"), cancel: tr("Carte ou autre") };
    const isCash = await confirm(tr("Déjà payé sur une autre caisse"), question, "default", answers);
    externalActions.nameMoneyOfBill(tableId, isCash ? "CASH" : "COUNTER");
  }, [tableId, confirm]);

  useEffect(() => {
    if (isAsked) void nameIt();
  }, [guest, isAsked, nameIt]);

  return { nameIt, dialog };
}

/** Everything about paying a table. Once that is free its page leaves for the floor plan, if it is still shown. */
export function TablePayment({ session, tableName, kitchenNote, view, onClose }: TablePaymentProps) {
  useOpenPayment();
  usePaidElsewhere(session.tableId, tableName);
  const navigate = useNavigate();
  const bill = useTableBill(session);
  const hasLoyalty = useStore(businessStore, (state) => state.features.loyalty);
  const categories = useStore(catalogStore, (state) => state.categories);
  const products = useStore(catalogStore, (state) => state.menuItemById);
  const paths = useMemo(() => buildCategoryPathIndex(categories), [categories]);
  const [areSharesShown, setSharesShown] = useState(view === "shares");
  /** Each guest starts with a fresh dialog. */
  const [guest, setGuest] = useState(0);
  const moneyOfOthers = useMoneyOfOthers(session.tableId, guest, view === "bill");
  const { tableId, openedAt, customer, loyaltyShares = [] } = session;
  const table: PaidTable = { tableId, kitchenNote, vatRateOf };

  const leave = () => {
    onClose();
    // A guest's money waits to be booked: nothing else is done at the table before.
    if (tableStore.getState().sessions[tableId]?.guestPart) void navigate("/tables");
  };

  const closeShares = () => {
    setSharesShown(false);
    if (view === "shares") onClose();
  };

  return (
    <>
      {view === "bill" && (
        <TablePaymentModal
          key={guest}
          session={session}
          tableName={tableName}
          bill={bill}
          imageOf={(id) => products.get(id)?.image}
          categoryOf={(id) => paths.get(id)}
          onPay={async (payment, isShared) => {
            await moneyOfOthers.nameIt();
            const outcome = await payTableSelection(table, payment);
            if (outcome === "part" && !isShared) setGuest((number) => number + 1);
            return outcome;
          }}
          onPayAmount={async (amount, method) => {
            await moneyOfOthers.nameIt();
            return payTableAmount(table, amount, method);
          }}
          onTipChange={(tip) => tableStore.getState().setSessionTip(tableId, tip)}
          onSendKept={(items) =>
            sendTableItemsToKitchen({
              tableId,
              tableName,
              restaurantId: signedInRestaurant() ?? "",
              customer,
              kitchenNote,
              items,
            })
          }
          onShowPayments={() => setSharesShown(true)}
          payerLoyalty={
            hasLoyalty
              ? {
                  defaultPayer: defaultTablePayer(customer, loyaltyShares),
                  shareKeyFor: (phone) => tableLoyaltyShareKey({ tableId, openedAt, phone, shares: loyaltyShares }),
                }
              : null
          }
          onClose={leave}
        />
      )}
      {areSharesShown && (
        <PaidSharesDialog
          tableName={tableName}
          records={session.payments}
          remaining={round2(Math.max(0, bill.figures.left))}
          onPrint={(record) => reprintPaymentReceipt({ session, tableName, vatRateOf }, record)}
          onClose={closeShares}
        />
      )}
      {moneyOfOthers.dialog}
    </>
  );
}
