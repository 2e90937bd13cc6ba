import { reportError } from "@/core/errors/reportError";
import { askAdditions } from "@/core/http/client";
import { doOnce } from "@/core/http/doOnce";
import { isDoneLater, mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { tellDishesMoved } from "@/core/orders/movedDishes";
import type { LineDiscount, Order, OrderItem } from "@/core/orders/order";
import {
  cancelOrderItem,
  fetchOrder,
  type SaidByTable,
  setOrderItemDiscount,
  type SplitOrderItem,
  splitOrderItem,
} from "@/core/orders/orderService";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { unpaidQuantity } from "@/tables/rules/lines";
import { visitOf } from "@/tables/rules/sessions";
import type { OpenMove, TableLine, TableSession } from "@/tables/store/tableData";
import { grantedNow } from "@/tables/store/staff";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { type BackendLine, isBackendLineGone, resolveBackendLine } from "./backendLine";
import { goOnFromColleague, seenLine, showColleagues } from "./colleagueChange";
import {
  type ChangedLine,
  changeFoundLine,
  findMovedOrder,
  hasLost,
  itemNow,
  itemsAdded,
  type LineBefore,
  type LineChange,
} from "./lineChange";

/**
 * What is changed on a dish that the server knows: there first, then on the table, and not at all when the server
 * refuses.
 */

/**
 * The same press on the same line, however late it is made again after a lost answer. Once it is done the line has
 * another quantity, or another id.
 */
const changeKey = (change: string, line: TableLine, quantity: number) =>
  `table-${change}-${line.id}-${line.quantity}-${quantity}`;

/**
 * Writes to the line where it was last known, and looks for it when the server refuses that. Null when it is nowhere.
 */
async function atBackendLine<T>(
  session: TableSession,
  line: TableLine,
  quantity: number,
  change: LineChange<T>,
  isLate = false,
): Promise<ChangedLine<T> | null> {
  const find = async () => {
    const found = await resolveBackendLine(session, line, quantity);
    const shown = isLate ? (seenLine(session, line)?.quantity ?? 0) : 0;
    return found && found.item.quantity < shown ? null : found;
  };

  if (!(await askAdditions())) return changeFoundLine(find, change);
  const write = (at: BackendLine) =>
    doOnce(() => change.write(at), { attempts: change.attempts ?? 1, delayMs: () => 300 });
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

function asShown(session: TableSession, line: TableLine): LineBefore | undefined {
  const { backendOrderId: orderId, backendLineId: lineId } = line;
  const seen = seenLine(session, line);
  return orderId && lineId && seen ? { orderId, lineId, quantity: seen.quantity } : undefined;
}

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
      write: (at) => cancelOnce(at, quantity, reason, key, table),
      read: (before, order) =>
        hasLost(before, order, quantity) ? { orderCancelled: order.status === "CANCELLED" } : undefined,
      shown: line.pendingCancel?.isOpen ? asShown(session, line) : undefined,
    };

    const done = await atBackendLine(session, line, quantity, change, isLate);

    if (done) {
      recordItemCancellation(tableId, line.id, quantity, reason, done.answer.orderCancelled ? done.at.orderId : null);
      toast(tr("{{p0}} × {{p1}} annulé", { p0: quantity, p1: line.name }), "success");
      return true;
    }

    keepStaged(false);

    if (!(await isBackendLineGone(session, line))) {
      // With another note, for instance, it is another line of the order.
      if (line.backendOrderId && line.backendLineId)
        showColleagues(tableId, line, await fetchOrder(line.backendOrderId));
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

const changing = new Map<string, number>();

/**
 * Whether a change of a dish is on its way to the server: until it has been answered, the table says less than the
 * order.
 */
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
export const discountTableLine = (
  tableId: string,
  line: TableLine,
  discount: LineDiscount | null,
  partQuantity?: number,
): Promise<boolean> => whileChanging(tableId, () => discountNow(tableId, line, discount, partQuantity));

/** The server knows an offered dish as one at 100 %. */
const isOffered = (discount: LineDiscount | null | undefined) =>
  discount?.type === "free" || (discount?.type === "percent" && discount.value >= 100);

const hasDiscount = ({ lineDiscount }: OrderItem, discount: LineDiscount | null): boolean =>
  isOffered(discount)
    ? isOffered(lineDiscount)
    : lineDiscount?.type === discount?.type && lineDiscount?.value === discount?.value;

/** The line of the order that has got the discount, if one has. */
function discountedLine(
  before: LineBefore,
  order: Order,
  discount: LineDiscount | null,
  quantity: number,
): string | undefined {
  const candidates =
    quantity < before.quantity
      ? itemsAdded(before, order).filter((item) => item.quantity === quantity)
      : [itemNow(before, order)];

  return candidates.find((item) => item && hasDiscount(item, discount))?.id;
}

async function discountNow(
  tableId: string,
  line: TableLine,
  chosen: LineDiscount | null,
  partQuantity?: number,
): Promise<boolean> {
  const discount = grantedNow(chosen);
  const { sessions, setItemLineDiscount } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;
  const part = partQuantity && partQuantity < unpaidQuantity(line) ? partQuantity : undefined;
  let partLineId: string | undefined;

  if (line.sent) {
    if (trainingGuard() || !isCancellationKnown(tableId, line.id)) return false;
    if (line.openMove && !(await finishOpenMoves(tableId))) return false;
    const known = seenLine(session, line);
    const seen = known && { ...known, lineDiscount: line.lineDiscount ?? null };
    const key = `${changeKey("discount", line, part ?? 0)}-${discount?.type ?? "none"}-${discount?.value ?? 0}`;
    // A whole line may take the same discount again later: only a part, which splits the line, has a lasting key at the
    // server.
    const press = part ? key : uuid();

    try {
      const done = await atBackendLine(session, line, line.quantity, {
        key,
        attempts: 2,
        write: ({ orderId, lineId }) =>
          setOrderItemDiscount(orderId, lineId, discount, press, { quantity: part, seen }),
        read: (before, order) => discountedLine(before, order, discount, part ?? before.quantity),
      });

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

/** The moves that this page is waiting for, by their keys: whoever asks for one again waits for it too. */
const moving = new Map<string, Promise<boolean>>();

/** The table of the guests whom these units are for. */
function targetNow({ targetId, targetVisit }: Pick<OpenMove, "targetId" | "targetVisit">): string {
  const guests =
    targetVisit &&
    Object.values(tableStore.getState().sessions).find(
      (session) => visitOf(session) === targetVisit || session.joinedVisits?.includes(targetVisit),
    );

  return guests ? guests.tableId : targetId;
}

/**
 * Ends the moves of dishes from or to a table that no answer came for: they are on one bill or the other. True when
 * none is left.
 */
export async function finishOpenMoves(tableId: string): Promise<boolean> {
  const movesNow = () =>
    Object.values(tableStore.getState().sessions).flatMap(({ tableId: sourceId, items }) =>
      items.flatMap((line) =>
        line.openMove && [sourceId, targetNow(line.openMove)].includes(tableId)
          ? [{ sourceId, line, ...line.openMove }]
          : [],
      ),
    );

  const tried = new Set<string>();
  // Of several dishes one moves after the other: the next one may have begun meanwhile, or have arrived.
  const nextMove = () => movesNow().find(({ line }) => !tried.has(line.id));

  for (let move = nextMove(); move; move = nextMove()) {
    tried.add(move.line.id);
    await transferTableLine(move.sourceId, move.line, move.quantity, move.targetId, move.targetName);
  }

  return movesNow().length === 0;
}

/** Moves so many units to another table. What the kitchen has already goes there without a new ticket. */
export const transferTableLine = (
  tableId: string,
  line: TableLine,
  quantity: number,
  targetId: string,
  targetName: string,
  isQuiet = false,
): Promise<boolean> =>
  whileChanging(tableId, () =>
    whileChanging(targetId, () => transferNow(tableId, line, { quantity, targetId, targetName, isQuiet })),
  );

/** Without an order when the units are gone and nobody can say where to. */
async function readMove(
  before: LineBefore,
  source: Order,
  line: TableLine,
  quantity: number,
): Promise<Partial<SplitOrderItem> | undefined> {
  if (!hasLost(before, source, quantity)) return undefined;
  const moved = await findMovedOrder(before, source, line, quantity);
  return { orderId: moved?.id, itemId: moved?.items[0]?.id, sourceCancelled: source.status === "CANCELLED" };
}

interface Transfer {
  quantity: number;
  targetId: string;
  targetName: string;
  isQuiet: boolean;
}

function tellTransferred({ name }: TableLine, { quantity, targetName, isQuiet }: Transfer): void {
  if (!isQuiet)
    toast(tr("{{p0}} × {{p1}} transféré sur {{p2}}", { p0: quantity, p1: name, p2: targetName }), "success");
}

async function transferNow(tableId: string, line: TableLine, transfer: Transfer): Promise<boolean> {
  const { sessions, moveItemToTable } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;
  if (line.sent) return transferSent(tableId, session, line, transfer);
  moveItemToTable(tableId, line.id, transfer.quantity, transfer.targetId);
  tellTransferred(line, transfer);
  return true;
}

/** Begins the move of a dish that the server knows, or ends the one that no answer came for. */
async function transferSent(
  tableId: string,
  session: TableSession,
  line: TableLine,
  transfer: Transfer,
): Promise<boolean> {
  if (trainingGuard() || !isCancellationKnown(tableId, line.id)) return false;
  const { quantity, targetId, targetName } = transfer;
  const open = session.items.find(({ id }) => id === line.id)?.openMove;

  if (open && (open.quantity !== quantity || open.targetId !== targetId)) {
    // Where these units are must be known before more of them go.
    if (await finishOpenMoves(tableId))
      toast(tr("Un premier transfert de {{p0}} vient d’être terminé : vérifie la table.", { p0: line.name }), "info");
    return false;
  }

  const target = tableStore.getState().sessions[targetId];
  const move: OpenMove = open ?? {
    quantity,
    targetId,
    targetName,
    ...(target ? { targetVisit: visitOf(target) } : {}),
    key: `${changeKey("move", line, quantity)}-${targetId}`,
  };
  const { key } = move;
  const running = moving.get(key) ?? finishMove(session, line, transfer, move).finally(() => moving.delete(key));

  moving.set(key, running);
  return running;
}

async function finishMove(
  session: TableSession,
  line: TableLine,
  transfer: Transfer,
  move: OpenMove,
): Promise<boolean> {
  const { tableId } = session;
  const { key, quantity, targetId, targetName } = move;
  const { setItemOpenMove } = tableStore.getState();
  const isRepeat = Boolean(session.items.find(({ id }) => id === line.id)?.openMove);
  // The page may be closed before the answer, and the news that the order has lost the dish may come first.
  setItemOpenMove(tableId, line.id, move);

  try {
    const done = await atBackendLine<Partial<SplitOrderItem>>(session, line, quantity, {
      key,
      write: async ({ orderId, lineId }) => {
        const moved = await splitOrderItem(orderId, lineId, quantity, key, {
          toTable: targetName,
          toTableId: targetId,
          seen: seenLine(session, line),
        });

        if (moved.itemId || !line.isKeptBack) return moved;
        // Some servers do not name the line, by which the dish is called for at its new table.
        const order = await fetchOrder(moved.orderId).catch(() => undefined);
        return { ...moved, ...(order?.items[0] ? { itemId: order.items[0].id } : {}) };
      },
      read: (before, source) => readMove(before, source, line, quantity),
      shown: isRepeat ? asShown(session, line) : undefined,
    });

    // Another window of this till has ended it meanwhile.
    if (!tableStore.getState().sessions[tableId]?.items.some(({ openMove }) => openMove?.key === key))
      return done !== null;
    const seatId = targetNow(move);
    const moved = { ...transfer, targetId: seatId, targetName: tableNameOf(seatId) ?? targetName };
    const isBrought = bringOver(tableId, line, moved, done);
    // Not before: another window may hear just now that the order is over, and would take the dish for cancelled.
    setItemOpenMove(tableId, line.id, null);
    return isBrought;
  } catch (error) {
    if (goOnFromColleague(tableId, line, error)) return false;
    reportError("tableItemActions:transfer", error);
    const isOpen = mayHaveBeenDone(error);
    setItemOpenMove(tableId, line.id, isOpen ? move : null);
    toast(
      isOpen
        ? tr("Le serveur n’a pas répondu : le transfert de {{p0}} sera terminé avant l’encaissement.", {
            p0: line.name,
          })
        : tr("Transfert refusé par le serveur : l’article reste sur cette table."),
      "error",
    );
    return false;
  }
}

/** Does on the two tables what the server has done with their orders. */
function bringOver(
  tableId: string,
  line: TableLine,
  transfer: Transfer,
  done: ChangedLine<Partial<SplitOrderItem>> | null,
): boolean {
  const { quantity, targetId, targetName } = transfer;
  const { moveItemToTable, recordItemCancellation } = tableStore.getState();

  if (!done) {
    toast(tr("Article introuvable dans les commandes de la table."), "error");
    return false;
  }

  const { orderId, itemId, sourceCancelled } = done.answer;
  const emptiedOrderId = sourceCancelled ? done.at.orderId : null;

  if (!orderId) {
    recordItemCancellation(tableId, line.id, quantity, tr("Transfert à vérifier"), emptiedOrderId);
    toast(
      tr(
        "{{p0}} a quitté cette table, mais n’a pas pu être ajouté à {{p1}} : cherche-le dans la liste des commandes pour l’encaisser.",
        { p0: line.name, p1: targetName },
      ),
      "error",
    );
    return false;
  }

  tellDishesMoved(done.at.orderId, orderId);
  moveItemToTable(tableId, line.id, quantity, targetId, { orderId, backendLineId: itemId, emptiedOrderId });
  tellTransferred(line, transfer);
  return true;
}

/** True when all of it moved. The first refusal ends it: what moved before stays moved. */
export async function transferTableLines(
  tableId: string,
  selection: ReadonlyArray<{ item: TableLine; quantity: number }>,
  targetId: string,
  targetName: string,
): Promise<boolean> {
  let moved = 0;

  for (const { item, quantity } of selection) {
    if (!(await transferTableLine(tableId, item, quantity, targetId, targetName, true))) break;
    moved += quantity;
  }

  if (moved > 0) toast(tr("{{p0}} article(s) transféré(s) sur {{p1}}", { p0: moved, p1: targetName }), "success");
  return moved === selection.reduce((sum, { quantity }) => sum + quantity, 0);
}
