import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { tellTables } from "@/tables/otherTills/tellTables";
import { tableStore } from "@/tables/store/tableStore";
import { labelOfTable } from "@/tables/tableName";
import { finishBooking } from "./bookTable";
import { oneAtATime } from "./oneAtATime";
// So does the cash of guests who have not paid all yet.
import "./tableDeposits";

const paidTables = () =>
  Object.values(tableStore.getState().sessions).flatMap(({ tableId, booking }) => (booking ? [tableId] : []));

/**
 * Tells the server of tables whose guests have paid, and of which it could not hear: the day's figures must not wait
 * for somebody to look at them.
 */
export async function resumeTableBookings(): Promise<void> {
  if (trainingModeStore.getState().isTraining) return;
  // Another till may have gone on with one.
  await tellTables({ isAsked: true });

  for (const tableId of paidTables()) {
    // Its end may take the table off the plan.
    const p0 = labelOfTable(tableId);
    const isClosed = await oneAtATime(tableId, () => finishBooking(tableId), { isQuiet: true }).catch(
      (error: unknown) => reportError("tableBookings:resume", error),
    );

    if (isClosed) toast(tr("{{p0}} : paiement enregistré, table libérée", { p0 }), "success");
  }
}

whileOpen(() => paidTables().length > 0, resumeTableBookings);
