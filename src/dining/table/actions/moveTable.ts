import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { toast } from "@/core/notify/notifStore";
import { cachedOrder } from "@/core/orders/service/orderCaches";
import { tableKey } from "@/core/orders/texts/tableNote";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { settleTableSends } from "@/kitchen/table/sendTableItems";
import { openUnits } from "@/kitchen/table/tableSends";
import { discountedPart } from "@/register/formulas/discountedPart";
import { unpaidQuantity } from "@/tables/rules/lines";
import { unpaidOrderIds } from "@/tables/rules/money";
import { restBehind } from "@/tables/rules/sentLines";
import { hasConflictingCreditNotes } from "@/tables/rules/sessions";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { relocateTableBills } from "@/tables/sync/tableBills";
import { tableLabel, tableNameOf } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { finishBooking } from "../../settlement/service/bookTable";
import { oneAtATime } from "../../settlement/service/oneAtATime";
import { attachCustomerToOrders } from "../cart/attachCustomer";

/**
 * What other devices call the table of these guests: they go by what their latest order says. A bill of the waiters'
 * app moves.
 */
function nameElsewhere(tableId: string): string | undefined {
  const session = sessionOf(tableId);
  const latest = session && !session.externalBillIds?.length ? unpaidOrderIds(session).at(-1) : undefined;
  if (knowsAdditions() || !latest) return undefined;

  const { tables } = tableStore.getState();
  const order = cachedOrder(latest);
  return (order && tableOfOrder(order, { tables, sessions: {} }).tableName) ?? tableNameOf(tableId);
}

/** The waiters' app follows: its bills go first, or the table would come back with them. */
async function relocateWaiterBills(tableId: string, targetId: string): Promise<boolean> {
  const billIds = sessionOf(tableId)?.externalBillIds ?? [];
  if (billIds.length === 0) return true;
  if (trainingGuard()) return false;
  if (await relocateTableBills(billIds, targetId)) return true;

  toast(tr("Impossible de déplacer l’addition de l’app serveurs : réessaie"), "error");
  return false;
}

/** No server changes what an order says of its table: whoever collects it elsewhere has to ask for that one. */
function tellMoved(said: string, ordered: string | undefined, targetId: string): void {
  if (!ordered || tableKey(ordered) === tableKey(tableNameOf(targetId) ?? "")) toast(said, "success");
  else
    toast(
      tr("{{p0}}. Ailleurs, sa commande reste au nom de {{p1}}.", { p0: said, p1: tableLabel(ordered) }),
      "success",
    );
}

/** The guests change tables. True when they have. */
export async function transferTable(tableId: string, targetId: string): Promise<boolean> {
  if (sessionOf(targetId) || sessionOf(tableId)?.booking) {
    toast(tr("Transfert impossible"), "error");
    return false;
  }

  if (!(await relocateWaiterBills(tableId, targetId))) return false;

  const ordered = nameElsewhere(tableId);
  const isMoved = tableStore.getState().transferSession(tableId, targetId);
  if (isMoved) tellMoved(tr("Table transferee"), ordered, targetId);
  else toast(tr("Transfert impossible"), "error");
  return isMoved;
}

type MovedLines = ReadonlyArray<{ item: TableLine; quantity: number }>;

/**
 * Has dishes leave the table, as they are by then. The kitchen may have those that were sent and got no answer: until
 * that is known, both tables would order them.
 */
export async function withSettledLines(
  tableId: string,
  lines: MovedLines,
  move: (lines: MovedLines) => Promise<boolean>,
): Promise<boolean> {
  if (!lines.some(({ item }) => !item.sent && openUnits(item.id) > 0)) return move(lines);

  const before = new Set(sessionOf(tableId)?.items.map(({ id }) => id));

  if (!(await settleTableSends(tableId))) {
    toast(tr("Transfert impossible"), "error");
    return false;
  }

  const items = sessionOf(tableId)?.items ?? [];

  return move(
    lines.flatMap(({ item, quantity }) => {
      const line = items.find(({ id }) => id === item.id);
      if (!line) return [];

      const next = restBehind(items, item.id, before);
      const ordered = Math.min(quantity, unpaidQuantity(line) - (line.pendingCancel?.quantity ?? 0));
      const rest = next ? Math.min(quantity - ordered, unpaidQuantity(next)) : 0;

      return [
        ...(ordered > 0 ? [{ item: line, quantity: ordered }] : []),
        ...(next && rest > 0 ? [{ item: next, quantity: rest }] : []),
      ];
    }),
  );
}

/** Whether two tables can be one. */
export function canMergeTables(tableId: string, targetId: string): boolean {
  const [session, target] = [sessionOf(tableId), sessionOf(targetId)];
  if (!session || !target || !hasConflictingCreditNotes(session, target)) return true;
  toast(tr("Les deux tables ont un avoir différent : retire l'avoir d'une des deux avant de fusionner."), "error");
  return false;
}

/** A table that is paid, and of which the server has not heard, cannot be joined to another. */
async function isFreeToMerge(tableId: string): Promise<boolean> {
  if (!sessionOf(tableId)?.booking) return settleTableSends(tableId);
  await oneAtATime(tableId, () => finishBooking(tableId));
  return sessionOf(tableId) !== undefined && !sessionOf(tableId)?.booking;
}

/** The guests join those of another table. True when they have. */
export async function mergeTables(tableId: string, targetId: string): Promise<boolean> {
  if (!(await isFreeToMerge(tableId)) || !(await isFreeToMerge(targetId))) {
    toast(tr("Fusion impossible"), "error");
    return false;
  }

  if (!(await relocateWaiterBills(tableId, targetId))) return false;

  const ordered = nameElsewhere(tableId);

  if (!tableStore.getState().mergeSessions(tableId, targetId, discountedPart)) {
    toast(tr("Fusion impossible"), "error");
    return false;
  }

  tellMoved(tr("Tables fusionnees"), ordered, targetId);
  const merged = sessionOf(targetId);

  if (merged?.customer?.id) {
    attachCustomerToOrders(unpaidOrderIds(merged), merged.customer.id).catch((error: unknown) =>
      reportError("TableSessionPage:mergeAttachCustomer", error),
    );
  }

  return true;
}
