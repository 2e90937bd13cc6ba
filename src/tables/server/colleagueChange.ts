import { failedAnswer } from "@/core/http/failures";
import { isRecord } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { SeenLine } from "@/core/orders/seenLine";
import { orderFrom } from "@/core/orders/service/saidDishes";
import { tr } from "@/i18n";
import { isExternalLine } from "@/tables/rules/lines";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { reconcileTableBills } from "@/tables/sync/reconcileBills";

/**
 * What the table shows of the order's line: several of its own may be one there. A line whose counterpart is not known
 * cannot tell.
 */
export const seenLine = ({ items }: Pick<TableSession, "items">, { backendLineId }: TableLine): SeenLine | undefined =>
  backendLineId
    ? { quantity: items.reduce((sum, line) => (line.backendLineId === backendLineId ? sum + line.quantity : sum), 0) }
    : undefined;

/**
 * A colleague has changed the dish since the table showed it. Shows theirs, and says so: whoever still wants the change
 * makes it again, knowing that. Other options that wait for the kitchen stay.
 */
export function showColleagues(tableId: string, line: TableLine, order: Order): void {
  const { sessions, setItemPendingCancel, setItemOpenMove, setItemPendingOptions, followOrder } = tableStore.getState();
  const staged = sessions[tableId]?.items.find(({ id }) => id === line.id)?.pendingOptions;
  // What waits to be sent would keep the line from following the order.
  setItemPendingCancel(tableId, line.id, null);
  setItemOpenMove(tableId, line.id, null);
  setItemPendingOptions(tableId, line.id, null);

  if (isExternalLine(line)) void reconcileTableBills();
  else {
    followOrder(order);
    if (staged) setItemPendingOptions(tableId, line.id, staged);
  }

  toast(
    tr("{{p0}} : un collègue l’a modifié entre-temps. Vérifie la table, puis recommence si besoin.", { p0: line.name }),
    "error",
    { link: `/tables/${tableId}` },
  );
}

/** False when something else was refused than a change of what a colleague has changed. */
export function goOnFromColleague(tableId: string, line: TableLine, error: unknown): boolean {
  const { code, order } = failedAnswer(error).body;
  if (code !== "ORDER_CHANGED" || !isRecord(order)) return false;
  showColleagues(tableId, line, orderFrom(order));
  return true;
}
