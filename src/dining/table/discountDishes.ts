import { toast } from "@/core/notify/notifStore";
import type { LineDiscount } from "@/core/orders/order";
import { tr } from "@/i18n";
import type { ItemSelection } from "@/payments/discounts/discountItems";
import { withLineDiscount } from "@/tables/rules/lines";
import { discountTableLine } from "@/tables/server/discountLine";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { currentTableTotals } from "../shared/tableFormulas";

function costWith(session: TableSession, selection: ItemSelection, discount: LineDiscount | null): number {
  const items = selection.reduce(
    (lines, { id, quantity }) => withLineDiscount(lines, id, discount, { quantity, newId: `${id}-part` }),
    session.items,
  );
  const { full, formulaDiscount, discountAmount } = currentTableTotals({ ...session, items });
  return full - formulaDiscount - discountAmount;
}

/**
 * Discounts dishes of a table, or takes their discounts off. A discounted dish is in no formula: where that saves the
 * guests more, they get no discount. Whether all is done.
 */
export async function discountDishes(
  tableId: string,
  selection: ItemSelection,
  chosen: LineDiscount | null,
): Promise<boolean> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return false;
  const isDearer = costWith(session, selection, chosen) > costWith(session, selection, null) + 0.005;
  if (isDearer) toast(tr("Remise non appliquée : avec la formule, le client paie moins."), "info");
  let isDone = true;

  for (const { id, quantity } of selection) {
    const line = tableStore.getState().sessions[tableId]?.items.find((item) => item.id === id);
    if (!line || (isDearer && !line.lineDiscount)) continue;
    if (!(await discountTableLine(tableId, line, isDearer ? null : chosen, quantity))) isDone = false;
  }

  return isDone;
}
