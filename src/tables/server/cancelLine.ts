import { reportError } from "@/core/errors/reportError";
import { isDoneLater, mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import { cancelOrderItem, fetchOrder, type SaidByTable } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { type BackendLine, isGoneFrom } from "./backendLine";
import { goOnFromColleague, seenLine, showColleagues } from "./colleagueChange";
import { atBackendLine, changeKey, hasLost, type LineChange, whileChanging } from "./lineChange";

/** It was done before, in other words: an earlier reason, an earlier name of the table. */
const isDoneAlready = (error: unknown) => readFailure(error).code === "KEY_ALREADY_USED";

async function cancelOnce(
  { orderId, lineId }: BackendLine,
  quantity: number,
  reason: string,
  key: string,
  table: SaidByTable,
): Promise<{ orderCancelled: boolean }> {
  try {
    return await cancelOrderItem(orderId, lineId, quantity, reason, key, table);
  } catch (error) {
    if (!isDoneAlready(error)) throw error;
    return { orderCancelled: (await fetchOrder(orderId)).status === "CANCELLED" };
  }
}

/**
 * Cancels so many units of a sent line. "already": the server had done it before. `isLate`: somebody pressed a while
 * ago. A colleague may have cancelled the same dish meanwhile, and a plain server would take off one more.
 */
export const cancelTableLine = (
  tableId: string,
  line: TableLine,
  quantity: number,
  reason: string,
  isLate = false,
): Promise<boolean | "already"> => whileChanging(tableId, () => cancelNow(tableId, line, quantity, reason, isLate));

async function cancelNow(
  tableId: string,
  line: TableLine,
  quantity: number,
  reason: string,
  isLate: boolean,
): Promise<boolean | "already"> {
  const { sessions, recordItemCancellation, setItemPendingCancel } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;

  const keepStaged = (isOpen: boolean, isPressed = false) => {
    const staged = tableStore.getState().sessions[tableId]?.items.find(({ id }) => id === line.id)?.pendingCancel;
    if (!staged) return;
    setItemPendingCancel(tableId, line.id, {
      quantity,
      reason,
      ...(isOpen ? { isOpen } : {}),
      ...(isPressed ? { isPressed } : {}),
    });
  };

  const table = { name: tableNameOf(tableId), seen: seenLine(session, line) };
  const key = changeKey("cancel", line, quantity);
  // The page may be closed before the answer.
  const isPressed = line.pendingCancel?.isPressed;
  keepStaged(true, isPressed);

  try {
    const change: LineChange<{ orderCancelled: boolean }> = {
      key,
      takesAway: true,
      write: (at) => cancelOnce(at, quantity, reason, key, table),
      read: (before, order) =>
        hasLost(before, order, quantity) ? { orderCancelled: order.status === "CANCELLED" } : undefined,
    };

    const done = await atBackendLine(session, line, quantity, change, isLate);

    if (done) {
      recordItemCancellation(tableId, line.id, quantity, reason, done.answer.orderCancelled ? done.at.orderId : null);
      toast(tr("{{p0}} × {{p1}} annulé", { p0: quantity, p1: line.name }), "success", { link: `/tables/${tableId}` });
      return true;
    }

    keepStaged(false);

    const order = line.backendOrderId ? await fetchOrder(line.backendOrderId) : undefined;

    if (!order || !isGoneFrom(order, session, line)) {
      // With another note, for instance, it is another line of the order.
      if (order && line.backendLineId) showColleagues(tableId, line, order);
      else toast(tr("Article introuvable dans les commandes de la table : annulez-le depuis l’historique."), "error");
      return false;
    }

    const emptiedOrderId = order.status === "CANCELLED" ? line.backendOrderId : null;
    recordItemCancellation(tableId, line.id, quantity, reason, emptiedOrderId);
    toast(tr("{{p0}} était déjà annulé au serveur : retiré de la table.", { p0: line.name }), "success");
    return "already";
  } catch (error) {
    if (goOnFromColleague(tableId, line, error)) return false;

    reportError("tableItemActions:cancel", error);
    const isLater = isPressed && isDoneLater(error);
    keepStaged(mayHaveBeenDone(error), isLater);
    if (!isLater) toast(tr("Annulation refusée par le serveur : l’article reste sur la table."), "error");
    return false;
  }
}

/** Whether a line may change in another way: what the server may have cancelled of it must be known first. */
export function isCancellationKnown(tableId: string, lineId: string): boolean {
  const line = tableStore.getState().sessions[tableId]?.items.find(({ id }) => id === lineId);
  if (!line?.pendingCancel?.isOpen) return true;
  toast(
    tr("Le serveur n’a pas répondu à l’annulation de {{p0}} : envoie d’abord les modifications.", { p0: line.name }),
    "error",
  );
  return false;
}
