import { toast } from "@/core/notify/notifStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { hasUnbookedMoney } from "@/tables/rules/sessions";
import type { TableData } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { forgetDrafts, joinMoneyOfBill } from "./billPushes";
import { reconcileTableBills } from "./reconcileBills";
import { cancelPush, forgetStatuses, schedulePush } from "./statusPush";
import type { TableBill } from "../store/billData";

export { reconcileTableBills };

/**
 * Keeps the tables of this till in step with the shared floor plan and the waiters' app. It runs whatever the
 * restaurant has switched on: each push and each pass asks whether the plan is shared.
 */

const RECONCILE_INTERVAL_MS = 10_000;

let stop: (() => void) | undefined;

/**
 * A part of the table was taken here, and another till has collected it. It asks only for the rest, but its list of
 * orders asks for all: the message stays until somebody has read it.
 */
function sayCollectedElsewhere({ history: [last] }: TableData, { history: [known], sessions }: TableData): void {
  const session = last && last !== known && last.isPaidElsewhere ? sessions[last.tableId] : undefined;
  if (!last || !session || !hasUnbookedMoney(session)) return;
  toast(
    tr(
      "{{p0}} : encaissée sur une autre caisse. Ce qui a été reçu ici compte dans ce règlement ; rendez-le si tout a été payé là-bas.",
      { p0: last.tableName },
    ),
    "info",
    { about: `collected:${last.id}` },
  );
}

/** Starts the exchange; the answer stops it. A second start does nothing. */
export function startTableStatusSync(): () => void {
  if (stop) return stop;
  forgetStatuses();
  forgetDrafts();
  const unsubscribe = tableStore.subscribe((state, before) => {
    sayCollectedElsewhere(state, before);
    if (state.sessions !== before.sessions || state.tables !== before.tables) schedulePush();
  });

  schedulePush();
  const passes = setInterval(() => void reconcileTableBills(), RECONCILE_INTERVAL_MS);
  void reconcileTableBills();

  stop = () => {
    stop = undefined;
    unsubscribe();
    clearInterval(passes);
    cancelPush();
  };

  return stop;
}

/**
 * Takes a bill of the waiters' app onto a table of this till, which is opened for it. In training it stays the
 * waiter's.
 */
export function adoptExternalBill(tableId: string, bill: TableBill): void {
  if (trainingModeStore.getState().isTraining) return;
  const { openSession, adoptExternalOrders, syncExternalBill, recordHandoff } = tableStore.getState();
  openSession(tableId, Math.max(1, bill.covers || 1));
  adoptExternalOrders(tableId, bill);
  // Its discount too, and what its guests have paid at another till.
  syncExternalBill(tableId, bill);
  joinMoneyOfBill(tableId, bill);
  recordHandoff(tableId, { type: "TAKEN_FROM_WAITER", fromName: "App serveur" });
}
