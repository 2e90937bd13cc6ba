import { createStore } from "zustand/vanilla";

/** The tables that are being paid right now: a second payment would ask for money that is on its way already. */
export const payingTables = createStore<{ ids: readonly string[] }>()(() => ({ ids: [] }));

/** Null when a payment of this table is running. */
export async function oneAtATime<T>(tableId: string, work: () => Promise<T>): Promise<T | null> {
  if (payingTables.getState().ids.includes(tableId)) return null;
  payingTables.setState(({ ids }) => ({ ids: [...ids, tableId] }));
  try {
    return await work();
  } finally {
    payingTables.setState(({ ids }) => ({ ids: ids.filter((id) => id !== tableId) }));
  }
}
