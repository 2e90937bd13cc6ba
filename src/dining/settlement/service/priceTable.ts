import { catalogStore } from "@/register/catalog/catalogStore";
import { payingTables } from "./oneAtATime";
import { readTableBill, tableBillStore } from "./tableBillStore";

/** Has the server price a table whose bill nobody has open. False while it has not answered. */
export async function priceTable(tableId: string): Promise<boolean> {
  // Whoever pays has the bill priced.
  if (payingTables.getState().ids.includes(tableId)) return false;
  // Without the menu no dish is in a formula, and the discount would seem to be worth more than one.
  if (catalogStore.getState().categories.length === 0) await catalogStore.getState().loadMenu({ silent: true });
  const orders = await readTableBill(tableId);
  // What it has refused once is refused again.
  return orders !== null || tableBillStore.getState().bills[tableId]?.problem !== undefined;
}
