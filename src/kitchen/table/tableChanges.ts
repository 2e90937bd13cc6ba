import { reportError } from "@/core/errors/reportError";
import { askAdditions } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import type { Order, OrderItem, SelectedOption } from "@/core/orders/order";
import { fetchOrder, updateOrderItems } from "@/core/orders/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { unpaidQuantity } from "@/tables/rules/lines";
import { sameOptionSet } from "@/tables/rules/sentLines";
import { visitOf } from "@/tables/rules/sessions";
import { type BackendLine, resolveBackendLine } from "@/tables/server/backendLine";
import { goOnFromColleague, showColleagues } from "@/tables/server/colleagueChange";
import { cancelTableLine, finishOpenMoves, isCancellationKnown } from "@/tables/server/lineActions";
import { changeFoundLine, itemNow, itemsAdded, type LineBefore } from "@/tables/server/lineChange";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { type KitchenChange, withKitchenPaper } from "@/kitchen/changes/kitchenChanges";
import { guestsAt, linesOf, tableOf } from "./openTableSends";

/**
 * Dishes that the kitchen knows are changed in two steps: what is wanted is noted on the line, and all of a table's
 * notes go out together, to the server and on one ticket.
 */

/** What the kitchen has not got yet changes at once. Choosing again what it has takes the note back. */
export function stageLineOptions(tableId: string, line: TableLine, options: SelectedOption[], unitPrice: number): void {
  const { setItemOptions, setItemPendingOptions } = tableStore.getState();
  if (!line.sent) setItemOptions(tableId, line.id, options, unitPrice);
  else
    setItemPendingOptions(
      tableId,
      line.id,
      sameOptionSet(line.selectedOptions, options) ? null : { selectedOptions: options, basePrice: unitPrice },
    );
}

export function stageLineCancel(tableId: string, line: TableLine, quantity: number, reason: string): void {
  if (isCancellationKnown(tableId, line.id))
    tableStore.getState().setItemPendingCancel(tableId, line.id, { quantity, reason });
}

/** The line stays as the kitchen has it. */
export function discardLineChanges(tableId: string, lineId: string): void {
  const { setItemPendingOptions, setItemPendingCancel } = tableStore.getState();
  setItemPendingOptions(tableId, lineId, null);
  if (isCancellationKnown(tableId, lineId)) setItemPendingCancel(tableId, lineId, null);
}

const isStaged = ({ sent, pendingOptions, pendingCancel }: TableLine) =>
  sent && Boolean(pendingOptions || pendingCancel);

export const countPendingModifications = (lines: readonly TableLine[]): number => lines.filter(isStaged).length;

/**
 * Has the server replace its line by one with other options, and gives where that stands now. Null when it is not
 * found, or holds other units too.
 */
export async function replaceBackendLine(
  tableId: string,
  line: TableLine,
  selectedOptions: SelectedOption[],
): Promise<{ orderId: string; lineId?: string } | null> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return null;
  const { quantity, lineDiscount } = line;
  const productId = line.productId ?? line.menuItemId;
  const note = line.note?.trim();
  const added = {
    productId,
    quantity,
    selectedOptions,
    ...(lineDiscount ? { lineDiscount } : {}),
    ...(note ? { note } : {}),
  };
  const table = {
    name: tableNameOf(tableId),
    ...(line.backendLineId ? { seen: { quantity, lineDiscount: lineDiscount ?? null } } : {}),
  };

  const placeIn = (orderId: string, items: readonly OrderItem[]) => {
    const replaced = items.findLast((item) => item.menuItemId === productId && item.quantity === quantity);
    return { orderId, ...(replaced ? { lineId: replaced.id } : {}) };
  };

  // The server's line has another id once this is done: until then it is the same change, however late it is made
  // again.
  const replace = async ({ orderId, lineId }: BackendLine) =>
    placeIn(
      orderId,
      (
        await updateOrderItems(
          orderId,
          { remove: [lineId], add: [added] },
          `table-options-${lineId}-${optionKey(selectedOptions)}`,
          table,
        )
      ).items,
    );

  const find = async () => {
    const found = await resolveBackendLine(session, line, quantity);
    return found?.item.quantity === quantity ? found : null;
  };

  if (!(await askAdditions())) {
    const read = (before: LineBefore, order: Order) => {
      const place = placeIn(order.id, itemsAdded(before, order));
      return place.lineId && !itemNow(before, order) ? place : undefined;
    };

    return (
      (
        await changeFoundLine(find, {
          key: `table-options-${line.id}-${optionKey(selectedOptions)}`,
          write: replace,
          read,
        })
      )?.answer ?? null
    );
  }

  const { backendOrderId: orderId, backendLineId: lineId } = line;

  if (orderId && lineId) {
    // Where it is gone it may have been replaced already, and the answer lost: only the same request again tells.
    try {
      return await replace({ orderId, lineId });
    } catch (error) {
      const { kind, code } = readFailure(error);
      if (kind !== "refused" || code === "ORDER_CHANGED") throw error;
    }
  }

  const found = await find();
  return found && replace(found);
}

const optionKey = (options: readonly SelectedOption[]) =>
  options
    .map(({ id, removed }) => (removed ? `-${id}` : id))
    .sort()
    .join(",")
    .slice(0, 120);

/** Where the guests sit by now: they may change tables between two answers. */
type Place = () => string;

/** Gives how many went through. */
async function sendCancellations(place: Place): Promise<number> {
  let count = 0;

  for (const line of linesOf(place())) {
    const tableId = place();
    const { pendingCancel } = line;
    // How many units are left of one that may have moved is not known.
    if (!line.sent || !pendingCancel || line.openMove) continue;
    if (!(await cancelTableLine(tableId, line, pendingCancel.quantity, pendingCancel.reason))) continue;
    count += 1;
    tableStore.getState().setItemPendingCancel(tableId, line.id, null);
  }

  return count;
}

async function sendOptionChanges(place: Place): Promise<number> {
  let count = 0;

  for (const line of linesOf(place())) {
    const tableId = place();
    const { pendingOptions } = line;
    if (!line.sent || !pendingOptions || unpaidQuantity(line) <= 0) continue;
    const { selectedOptions, basePrice } = pendingOptions;

    try {
      const at = await replaceBackendLine(tableId, line, selectedOptions);

      if (!at) {
        if (line.backendOrderId && line.backendLineId)
          showColleagues(tableId, line, await fetchOrder(line.backendOrderId));
        else
          toast(
            tr("{{p0}} introuvable dans les commandes de la table : annulez-le puis ajoutez-le de nouveau.", {
              p0: line.name,
            }),
            "error",
          );
        continue;
      }

      count += 1;
      tableStore.getState().setItemOptions(tableId, line.id, selectedOptions, basePrice, at.orderId, at.lineId);
    } catch (error) {
      if (goOnFromColleague(tableId, line, error)) continue;
      reportError("tableModifications:send", error);
      toast(tr("Modification de {{p0}} refusée par le serveur : elle reste en attente.", { p0: line.name }), "error");
    }
  }

  return count;
}

/** The guests whose changes are being sent: a second press must not send them again, though it is at another table. */
const sending = new Map<string, Promise<number>>();

const sendChanges = async (place: Place): Promise<number> =>
  (await sendCancellations(place)) + (await sendOptionChanges(place));

/** What stands on the ticket of a table's changes, and what the cooks find the changed dishes by. */
export function changedTable(tableId: string): NonNullable<KitchenChange<unknown>["table"]> {
  const name = tableNameOf(tableId) ?? "";
  const ticketTables = linesOf(tableId).flatMap(({ backendOrderId, ticketTableId }) => {
    const ticketTable = ticketTableId && tableNameOf(ticketTableId);
    return backendOrderId && ticketTable && ticketTable !== name ? [[backendOrderId, ticketTable] as const] : [];
  });

  return {
    name,
    covers: tableStore.getState().sessions[tableId]?.couverts,
    ticketTables: Object.fromEntries(ticketTables),
  };
}

function stagedChange(tableId: string): KitchenChange<number> {
  const session = tableStore.getState().sessions[tableId];
  const staged = linesOf(tableId).filter(isStaged);
  // A line is looked for in all of the table's orders when it is not where it was.
  const orderIds = staged.flatMap(({ backendOrderId }) => [
    ...(backendOrderId ? [backendOrderId] : []),
    ...(session?.backendOrderIds ?? []),
  ]);

  return {
    orderIds: [...new Set(orderIds)],
    table: changedTable(tableId),
    dishes: staged.map(({ productId, menuItemId, name, pendingCancel }) => ({
      productId: productId ?? menuItemId,
      name,
      reason: pendingCancel?.reason,
    })),
    isAnswered: () => countPendingModifications(linesOf(tableId)) === 0,
  };
}

async function sendNow(tableId: string): Promise<number> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return 0;
  const place = () => tableOf({ tableId, visitId: visitOf(session), items: session.items });
  await finishOpenMoves(tableId);
  const count = await withKitchenPaper(stagedChange(place()), () => sendChanges(place)).catch((error: unknown) => {
    reportError("tableModifications:send", error);
    toast(tr("Erreur lors de l'envoi en cuisine"), "error");
    return 0;
  });

  if (count === 0) return 0;
  toast(tr("{{p0}} modification(s) envoyée(s) en cuisine", { p0: count }), "success", { link: `/tables/${place()}` });
  return count;
}

/** Sends what is noted on the table's lines, and gives how many changes went through. What was refused stays noted. */
export function sendTableModifications(tableId: string): Promise<number> {
  if (trainingGuard()) return Promise.resolve(0);
  const guests = guestsAt(tableId);
  const running = sending.get(guests) ?? sendNow(tableId).finally(() => sending.delete(guests));
  sending.set(guests, running);
  return running;
}
