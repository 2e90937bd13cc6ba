import { reportError } from "@/core/errors/reportError";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { retry } from "@/core/lib/retry";
import { toast } from "@/core/notify/notifStore";
import type { LineDiscount } from "@/core/orders/order";
import { cancelOrderItem, fetchOrder, type SaidByTable, setOrderItemDiscount, splitOrderItem } from "@/core/orders/orderService";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { grantedNow } from "@/tables/store/staff";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { type BackendLine, isBackendLineGone, resolveBackendLine } from "./backendLine";
import { goOnFromColleague, seenLine, showColleagues } from "./colleagueChange";

/**
 * What is changed on a dish that the server knows: there first, then on the table, and not at all when the server
 * refuses.
 */

/**
 * The same press on the same line, however late it is made again after a lost answer. Once it is done the line has
 * another quantity, or another id.
 */
const changeKey = (change: string, line: TableLine, quantity: number) => `table-${change}-${line.id}-${line.quantity}-${quantity}`;

/** Writes to the line where it was last known, and looks for it when the server refuses that. Null when it is nowhere. */
async function atBackendLine<T>(session: TableSession, line: TableLine, quantity: number, write: (at: BackendLine) => Promise<T>): Promise<{ at: BackendLine; answer: T } | null> {
  const { backendOrderId: orderId, backendLineId: lineId } = line;
  let refusal: unknown;
  if (orderId && lineId) {
    const at = { orderId, lineId };
    try {
      return { at, answer: await write(at) };
    } catch (error) {
      const { kind, status, code } = readFailure(error);
      if (kind !== "refused" || status === 403 || code === "ORDER_CHANGED") throw error;
      refusal = error;
    }
  }
  const at = await resolveBackendLine(session, line, quantity);
  if (at && refusal && at.lineId === lineId) throw refusal;
  return at && { at, answer: await write(at) };
}

/** It was done before, in other words: an earlier reason, an earlier name of the table. */
const isDoneAlready = (error: unknown) => readFailure(error).code === "KEY_ALREADY_USED";

async function cancelOnce({ orderId, lineId }: BackendLine, line: TableLine, quantity: number, reason: string, table: SaidByTable): Promise<{ orderCancelled: boolean }> {
  try {
    return await cancelOrderItem(orderId, lineId, quantity, reason, changeKey("cancel", line, quantity), table);
  } catch (error) {
    if (!isDoneAlready(error)) throw error;
    return { orderCancelled: (await fetchOrder(orderId)).status === "CANCELLED" };
  }
}

/** Cancels so many units of a sent line. "already": the server had done it before. */
export const cancelTableLine = (tableId: string, line: TableLine, quantity: number, reason: string): Promise<boolean | "already"> =>
  whileChanging(tableId, () => cancelNow(tableId, line, quantity, reason));

async function cancelNow(tableId: string, line: TableLine, quantity: number, reason: string): Promise<boolean | "already"> {
  const { sessions, recordItemCancellation, setItemPendingCancel } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;
  const keepStaged = (isOpen: boolean) => {
    const staged = tableStore.getState().sessions[tableId]?.items.find(({ id }) => id === line.id)?.pendingCancel;
    if (staged) setItemPendingCancel(tableId, line.id, { quantity, reason, ...(isOpen ? { isOpen } : {}) });
  };
  const table = { name: tableNameOf(tableId), seen: seenLine(session, line) };
  try {
    const done = await atBackendLine(session, line, quantity, (at) => cancelOnce(at, line, quantity, reason, table));
    if (done) {
      recordItemCancellation(tableId, line.id, quantity, reason, done.answer.orderCancelled ? done.at.orderId : null);
      toast(tr("{{p0}} × {{p1}} annulé", { p0: quantity, p1: line.name }), "success");
      return true;
    }
    if (!(await isBackendLineGone(session, line))) {
      // With another note, for instance, it is another line of the order.
      if (line.backendOrderId && line.backendLineId) showColleagues(tableId, line, await fetchOrder(line.backendOrderId));
      else toast(tr("Article introuvable dans les commandes de la table : annulez-le depuis l’historique."), "error");
      return false;
    }
    const isOrderGone = line.backendOrderId && (await fetchOrder(line.backendOrderId)).status === "CANCELLED";
    recordItemCancellation(tableId, line.id, quantity, reason, isOrderGone ? line.backendOrderId : null);
    toast(tr("{{p0}} était déjà annulé au serveur : retiré de la table.", { p0: line.name }), "success");
    return "already";
  } catch (error) {
    if (goOnFromColleague(tableId, line, error)) return false;
    reportError("tableItemActions:cancel", error);
    keepStaged(mayHaveBeenDone(error));
    toast(tr("Annulation refusée par le serveur : l’article reste sur la table."), "error");
    return false;
  }
}

/** Whether a line may change in another way: what the server may have cancelled of it must be known first. */
export function isCancellationKnown(tableId: string, lineId: string): boolean {
  const line = tableStore.getState().sessions[tableId]?.items.find(({ id }) => id === lineId);
  if (!line?.pendingCancel?.isOpen) return true;
  toast(tr("Le serveur n’a pas répondu à l’annulation de {{p0}} : envoie d’abord les modifications.", { p0: line.name }), "error");
  return false;
}

const changing = new Map<string, number>();

/** Whether a change of a dish is on its way to the server: until it has been answered, the table says less than the order. */
export const isTableChanging = (tableId: string): boolean => (changing.get(tableId) ?? 0) > 0;

async function whileChanging<T>(tableId: string, work: () => Promise<T>): Promise<T> {
  const count = (more: number) => void changing.set(tableId, (changing.get(tableId) ?? 0) + more);
  count(1);
  try {
    return await work();
  } finally {
    count(-1);
  }
}

/** Discounts a line, or so many of its units, or takes its discount off. */
export const discountTableLine = (tableId: string, line: TableLine, discount: LineDiscount | null, partQuantity?: number): Promise<boolean> =>
  whileChanging(tableId, () => discountNow(tableId, line, discount, partQuantity));

async function discountNow(tableId: string, line: TableLine, chosen: LineDiscount | null, partQuantity?: number): Promise<boolean> {
  const discount = grantedNow(chosen);
  const { sessions, setItemLineDiscount } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;
  const part = partQuantity && partQuantity < unpaidQuantity(line) ? partQuantity : undefined;
  let partLineId: string | undefined;
  if (line.sent) {
    if (trainingGuard() || !isCancellationKnown(tableId, line.id) || (line.openMove && !(await finishOpenMoves(tableId)))) return false;
    // A whole line may take the same discount again later: only a part, which splits the line, has a lasting key.
    const known = seenLine(session, line);
    const seen = known && { ...known, lineDiscount: line.lineDiscount ?? null };
    const key = part ? `${changeKey("discount", line, part)}-${discount?.type ?? "none"}-${discount?.value ?? 0}` : undefined;
    try {
      const done = await atBackendLine(session, line, line.quantity, ({ orderId, lineId }) =>
        retry(() => setOrderItemDiscount(orderId, lineId, discount, part, key, seen), { attempts: 2, delayMs: () => 300, isWorthIt: mayHaveBeenDone }),
      );
      if (!done) {
        toast(tr("Article introuvable dans les commandes de la table : remise impossible."), "error");
        return false;
      }
      if (part) partLineId = done.answer;
    } catch (error) {
      if (goOnFromColleague(tableId, line, error)) return false;
      reportError("tableItemActions:discount", error);
      toast(apiErrorMessage(error, tr("Remise refusée par le serveur.")), "error");
      return false;
    }
  }
  setItemLineDiscount(tableId, line.id, discount, part, partLineId);
  return true;
}

/** Ends the moves of a table's dishes that no answer came for: they may be on another bill already. True when none is left. */
export async function finishOpenMoves(tableId: string): Promise<boolean> {
  const linesNow = () => tableStore.getState().sessions[tableId]?.items ?? [];
  for (const line of linesNow()) {
    if (line.openMove) await transferTableLine(tableId, line, line.openMove.quantity, line.openMove.targetId, line.openMove.targetName);
  }
  return !linesNow().some(({ openMove }) => openMove);
}

/** Moves so many units to another table. What the kitchen has already goes there without a new ticket. */
export const transferTableLine = (tableId: string, line: TableLine, quantity: number, targetId: string, targetName: string, isQuiet = false): Promise<boolean> =>
  whileChanging(tableId, () => whileChanging(targetId, () => transferNow(tableId, line, quantity, targetId, targetName, isQuiet)));

async function transferNow(tableId: string, line: TableLine, quantity: number, targetId: string, targetName: string, isQuiet: boolean): Promise<boolean> {
  const { sessions, moveItemToTable, setItemOpenMove } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;
  if (line.sent) {
    if (trainingGuard() || !isCancellationKnown(tableId, line.id)) return false;
    const open = session.items.find(({ id }) => id === line.id)?.openMove;
    if (open && (open.quantity !== quantity || open.targetId !== targetId)) {
      // Where these units are must be known before more of them go.
      if (await finishOpenMoves(tableId)) toast(tr("Un premier transfert de {{p0}} vient d’être terminé : vérifie la table.", { p0: line.name }), "info");
      return false;
    }
    const key = open?.key ?? `${changeKey("move", line, quantity)}-${targetId}`;
    try {
      const done = await atBackendLine(session, line, quantity, ({ orderId, lineId }) => splitOrderItem(orderId, lineId, quantity, targetName, targetId, key, seenLine(session, line)));
      setItemOpenMove(tableId, line.id, null);
      if (!done) {
        toast(tr("Article introuvable dans les commandes de la table."), "error");
        return false;
      }
      const { orderId, itemId, sourceCancelled } = done.answer;
      moveItemToTable(tableId, line.id, quantity, targetId, { orderId, backendLineId: itemId, emptiedOrderId: sourceCancelled ? done.at.orderId : null });
    } catch (error) {
      if (goOnFromColleague(tableId, line, error)) return false;
      reportError("tableItemActions:transfer", error);
      const isOpen = mayHaveBeenDone(error);
      setItemOpenMove(tableId, line.id, isOpen ? { quantity, targetId, targetName, key } : null);
      toast(
        isOpen
          ? tr("Le serveur n’a pas répondu : le transfert de {{p0}} sera terminé avant l’encaissement.", { p0: line.name })
          : tr("Transfert refusé par le serveur : l’article reste sur cette table."),
        "error",
      );
      return false;
    }
  } else moveItemToTable(tableId, line.id, quantity, targetId);
  if (!isQuiet) toast(tr("{{p0}} × {{p1}} transféré sur {{p2}}", { p0: quantity, p1: line.name, p2: targetName }), "success");
  return true;
}

/** True when all of it moved. The first refusal ends it: what moved before stays moved. */
export async function transferTableLines(tableId: string, selection: ReadonlyArray<{ item: TableLine; quantity: number }>, targetId: string, targetName: string): Promise<boolean> {
  let moved = 0;
  for (const { item, quantity } of selection) {
    if (!(await transferTableLine(tableId, item, quantity, targetId, targetName, true))) break;
    moved += quantity;
  }
  if (moved > 0) toast(tr("{{p0}} article(s) transféré(s) sur {{p1}}", { p0: moved, p1: targetName }), "success");
  return moved === selection.reduce((sum, { quantity }) => sum + quantity, 0);
}
