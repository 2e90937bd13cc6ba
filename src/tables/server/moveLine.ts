import { reportError } from "@/core/errors/reportError";
import { mayHaveBeenDone } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import { tellDishesMoved } from "@/core/orders/movedDishes";
import type { Order, OrderItem } from "@/core/orders/order";
import { isUnpaid } from "@/core/orders/orderActs";
import { fetchOrder, readActiveOrders, type SplitOrderItem, splitOrderItem } from "@/core/orders/service/orderService";
import { followDish } from "@/core/orders/service/saidDishes";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { isExternalLine } from "@/tables/rules/lines";
import { visitOf } from "@/tables/rules/sessions";
import type { OpenMove, TableLine, TableSession } from "@/tables/store/tableData";
import { sessionOfVisit, tableStore } from "@/tables/store/tableStore";
import { tableLabel, tableNameOf } from "@/tables/tableName";
import { isCancellationKnown } from "./cancelLine";
import { goOnFromColleague, seenLine } from "./colleagueChange";
import { atBackendLine, type ChangedLine, changeKey, hasLost, type LineBefore, whileChanging } from "./lineChange";

/** The moves that this page is waiting for, by their keys: whoever asks for one again waits for it too. */
const moving = new Map<string, Promise<boolean>>();

/** The table of the guests whom these units are for. */
function targetNow({ targetId, targetVisit }: Pick<OpenMove, "targetId" | "targetVisit">): string {
  return (targetVisit && sessionOfVisit(targetVisit)?.tableId) || targetId;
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

/** The server writes both orders of a move within this time. */
const SAME_MOMENT_MS = 2000;

/** The order that the server has made of units that left `source`. None when it cannot be told from another table's. */
async function findMovedOrder(
  before: LineBefore,
  source: Order,
  line: TableLine,
  quantity: number,
): Promise<Order | undefined> {
  // What the waiters' bill of the other table has brought there meanwhile may be this very order.
  const ordered = Object.values(tableStore.getState().sessions).flatMap(({ items }) =>
    items.flatMap((other) => (isExternalLine(other) ? [] : [other.backendOrderId])),
  );
  const isDish = (item: OrderItem) =>
    item.quantity === quantity && (item.menuItemId === (line.productId ?? line.menuItemId) || item.name === line.name);
  const isNew = ({ id, createdAt }: Order) =>
    id !== source.id && !ordered.includes(id) && createdAt >= before.updatedAt;
  const hasOnlyDish = ({ items }: Order) => items.length === 1 && items.every(isDish);
  const alike = (await readActiveOrders()).filter((order) => isNew(order) && isUnpaid(order) && hasOnlyDish(order));
  const fitting =
    alike.length > 1
      ? alike.filter(
          ({ createdAt }) => Math.abs(Date.parse(createdAt) - Date.parse(source.updatedAt)) <= SAME_MOMENT_MS,
        )
      : alike;

  return fitting.length === 1 ? fitting[0] : undefined;
}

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
    toast(
      tr("{{p0}} × {{p1}} transféré sur {{p2}}", { p0: quantity, p1: name, p2: tableLabel(targetName) }),
      "success",
    );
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
  // The page may be closed before the answer, and the news that the order has lost the dish may come first.
  setItemOpenMove(tableId, line.id, move);

  try {
    const done = await atBackendLine<Partial<SplitOrderItem>>(session, line, quantity, {
      key,
      takesAway: true,
      write: async ({ orderId, lineId }) => {
        const moved = await splitOrderItem(orderId, lineId, quantity, key, {
          toTable: targetName,
          toTableId: targetId,
          seen: seenLine(session, line),
        });

        if (moved.itemId) return moved;
        // Some servers do not name the line, by which the new table calls for the dish and follows its order.
        const order = await fetchOrder(moved.orderId).catch(() => undefined);
        return { ...moved, ...(order?.items[0] ? { itemId: order.items[0].id } : {}) };
      },
      read: (before, source) => readMove(before, source, line, quantity),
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
        { p0: line.name, p1: tableLabel(targetName) },
      ),
      "error",
    );
    return false;
  }

  tellDishesMoved(done.at.orderId, orderId);
  followDish(done.at.lineId, itemId);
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

  const moveAll = async () => {
    for (const { item, quantity } of selection) {
      if (!(await transferTableLine(tableId, item, quantity, targetId, targetName, true))) break;
      moved += quantity;
    }
  };

  await whileChanging(tableId, () => whileChanging(targetId, moveAll));

  if (moved > 0)
    toast(tr("{{p0}} article(s) transféré(s) sur {{p1}}", { p0: moved, p1: tableLabel(targetName) }), "success");
  return moved === selection.reduce((sum, { quantity }) => sum + quantity, 0);
}
