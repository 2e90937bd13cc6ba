import { trainingModeStore } from "@/core/training/trainingMode";
import { externalActions } from "@/tables/store/externalActions";
import { tableStore } from "@/tables/store/tableStore";
import type { TableBill } from "../store/billData";
import { forgetDrafts, joinMoneyOfBill } from "./billPushes";
import { sayPaidElsewhere } from "./paidElsewhere";
import { reconcileTableBills } from "./reconcileBills";
import { cancelPush, forgetStatuses, schedulePush } from "./statusPush";

export { reconcileTableBills };

/**
 * Keeps the tables of this till in step with the shared floor plan and the waiters' app. It runs whatever the
 * restaurant has switched on: each push and each pass asks whether the plan is shared.
 */

const RECONCILE_INTERVAL_MS = 10_000;

let stop: (() => void) | undefined;

/** Starts the exchange; the answer stops it. A second start does nothing. */
export function startTableStatusSync(): () => void {
  if (stop) return stop;

  forgetStatuses();
  forgetDrafts();
  const unsubscribe = tableStore.subscribe((state, before) => {
    sayPaidElsewhere(state, before);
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

  const { openSession, recordHandoff } = tableStore.getState();
  openSession(tableId, Math.max(1, bill.covers || 1));
  externalActions.adoptExternalOrders(tableId, bill);
  // Its discount too, and what its guests have paid at another till.
  externalActions.syncExternalBill(tableId, bill);
  joinMoneyOfBill(tableId, bill);
  recordHandoff(tableId, { type: "TAKEN_FROM_WAITER", fromName: "App serveur" });
}
