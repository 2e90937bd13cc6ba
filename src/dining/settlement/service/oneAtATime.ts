import { createStore } from "zustand/vanilla";
import { withWindowLock } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";

/** The tables that are being paid right now: a second payment would ask for money that is on its way already. */
export const payingTables = createStore<{ ids: readonly string[] }>()(() => ({ ids: [] }));

/**
 * Null when a payment of this table is running, here or in another window of the till. `isQuiet`: nobody asked for it.
 */
export async function oneAtATime<T>(
  tableId: string,
  work: () => Promise<T>,
  { isQuiet = false } = {},
): Promise<T | null> {
  if (payingTables.getState().ids.includes(tableId)) return null;
  payingTables.setState(({ ids }) => ({ ids: [...ids, tableId] }));

  try {
    const run = await withWindowLock(`table_payment_${tableId}`, work);
    if (run.done) return run.result;
    if (!isQuiet)
      toast(tr("Cette table est en cours de paiement dans une autre fenêtre : rien n’a été encaissé ici."), "error");
    return null;
  } finally {
    payingTables.setState(({ ids }) => ({ ids: ids.filter((id) => id !== tableId) }));
  }
}
