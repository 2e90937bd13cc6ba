import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { reportError } from "@/core/errors/reportError";
import { isAnswerAwaited } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { readActiveOrders } from "@/core/orders/service/orderService";
import { readTableNote } from "@/core/orders/texts/tableNote";
import { withWhoMay } from "@/core/permissions/withWhoMay";
import { tr } from "@/i18n";
import { tellNotShown } from "@/kitchen/spoken/kitchenWord";
import { isChangePressed, joinOrderNotes } from "@/tables/rules/lines";
import { isHeldSince, isSameDish, type SentQuantity } from "@/tables/rules/sentLines";
import { renewTableDeals } from "@/tables/server/tableDeals";
import type { TableLine } from "@/tables/store/tableData";
import { sessionOf, tableStore } from "@/tables/store/tableStore";
import { tableLabel, tableNameOf } from "@/tables/tableName";
import { pricesOf, tellNewPrices } from "./newPrices";
import { countPendingModifications, sendTableModifications } from "./tableChanges";
import { printTableKitchenTicket } from "./tableKitchenPrints";
import { linesByNow, postTableOrder, sentQuantities, tableOrderInput } from "./tableOrder";
import { keyOf, linesOf, type OpenSend, openUnits, tableOf, tableSends } from "./tableSends";
import { tellRefusedChange } from "./toldSends";

/** The guests may sit elsewhere since it was sent. */
const nameOf = (send: OpenSend): string => tableNameOf(tableOf(send)) ?? send.tableName;

/**
 * Whether dishes were taken off the table, or put off, while they were on their way, and nothing else waits to be told.
 * The waiter saw them go, and would not come back to cancel them. What was changed instead is sent by whoever is still
 * at it; so is a dish that was offered, or taken again: told to leave the first one, the kitchen would make none.
 */
function isOnlyLess(lines: readonly TableLine[], sent: readonly SentQuantity[]): boolean {
  const now = new Map(lines.map((line) => [line.id, line]));

  const isChanged = ({ id, ordered }: SentQuantity) => {
    const line = now.get(id);
    return Boolean(line && ordered && !isSameDish(line, ordered));
  };

  const less = sent.filter(({ id, quantity, ordered }) => {
    const line = now.get(id);
    return !line || line.quantity < quantity || Boolean(ordered && isHeldSince(line, ordered));
  });

  // What was pressed for goes out by itself, after this.
  const isWantedAnew = ({ ordered }: SentQuantity) =>
    lines.some(
      (line) => !line.sent && !line.isHeld && line.menuItemId === ordered?.menuItemId && openUnits(line.id) === 0,
    );

  return less.length > 0 && countPendingModifications(lines) === 0 && !sent.some(isChanged) && !less.some(isWantedAnew);
}

/**
 * It went out by itself: whoever has changed a dish since is elsewhere, and the kitchen makes what was ordered first.
 */
function tellChanged(tableId: string, sent: readonly SentQuantity[]): void {
  for (const line of linesOf(tableId))
    if (line.pendingCancel && !isChangePressed(line) && sent.some(({ id }) => id === line.id))
      tellRefusedChange(tableId, line);
}

/** The server has the order: its kitchen begins, and the table gets its deals. The page may be closed before that. */
export async function startInKitchen(send: OpenSend & { step: "ordered" }): Promise<void> {
  const { addNotif } = notifStore.getState();
  const deals = renewTableDeals(sessionOf(tableOf(send)), [send.orderId]);

  try {
    await updateKdsStatus(send.orderId, "PREPARING", "PENDING");
    addNotif(tr("{{p0}} : envoyé en cuisine", { p0: tableLabel(nameOf(send)) }), "success", {
      link: `/tables/${tableOf(send)}`,
    });
  } catch (error) {
    reportError("tableKitchen:status", error);
    tellNotShown(send.orderId, tableLabel(nameOf(send)));
  }

  await deals;
  tableSends.drop(keyOf(send));
}

/** Nothing while the server does not say. */
const openOrderIds = () =>
  readActiveOrders().then(
    (orders) => new Set(orders.map(({ id }) => id)),
    () => undefined,
  );

/** No failure: told so, the waiter would ask the kitchen for what comes out there by itself later. */
export const sayUnanswered = (send: OpenSend): void =>
  toast(
    tr("{{p0}} : les articles partiront en cuisine dès que le serveur répondra. La table pourra payer ensuite.", {
      p0: tableLabel(nameOf(send)),
    }),
    "warning",
  );

/** Without an answer it stays posted: that keeps its table from being paid, and it goes out again by itself. */
function afterFailure(send: OpenSend, error: unknown, isQuiet: boolean): void {
  console.error("[tableKitchen] send error", error);

  if (isAnswerAwaited(error)) {
    if (!isQuiet) sayUnanswered(send);
    return;
  }

  const reason = withWhoMay(error, apiErrorMessage(error, ""));
  const failure = reason
    ? tr("Envoi en cuisine refusé : {{p0}}", { p0: reason })
    : tr("Erreur lors de l'envoi en cuisine");
  // Whoever has pressed turns to the next guests at once.
  const { tableId, restaurantId, items } = send;
  tableSends.put({ step: "refused", failure, tableId, restaurantId, items });
}

/**
 * Orders these lines, once, however often it is repeated, and prints their ticket. Null when it was refused or got no
 * answer. `isQuiet`: nobody has pressed just now.
 */
export async function postTableSend(asked: OpenSend, isQuiet: boolean): Promise<Order | null> {
  // By itself the till says nothing of a dish that may still be being typed.
  const pressed = isQuiet ? asked.pressed : linesByNow(asked);
  const send = { ...asked, step: "posted", tableName: nameOf(asked), pressed, awaitedAt: Date.now() } as const;
  tableSends.put(send);
  const input = tableOrderInput(send);
  const openBefore = send.isDoubted ? await openOrderIds() : undefined;
  let order: Order;

  try {
    order = await postTableOrder(input, isQuiet);
  } catch (error) {
    afterFailure(send, error, isQuiet);
    return null;
  }

  const tableId = tableOf(send);
  const sent = sentQuantities(pressed, order, send.items);
  const isLess = isOnlyLess(linesOf(tableId), sent);
  tableStore.getState().markSentToKitchen(tableId, order.id, sent);
  tellNewPrices(tableId, pricesOf(sent));
  const ordered = { ...send, step: "ordered", orderId: order.id } as const;
  tableSends.put(ordered);
  const covers = tableStore.getState().sessions[tableId]?.couverts;
  // The order of an earlier try does not have what was noted since: its ticket does.
  const kitchenNote = joinOrderNotes([order, input].map((noted) => readTableNote(noted.kitchenNote).rest));

  // The power went before the server had the order: no ticket of it is out.
  const isNew = openBefore && !openBefore.has(order.id) && (await openOrderIds())?.has(order.id);
  const orderedAs = new Map(sent.map(({ backendLineId, ordered }) => [backendLineId, ordered]));
  // No server says when a dish that waits is wanted.
  const items = order.items.map((item) => {
    const { wanted, wantedIn } = orderedAs.get(item.id) ?? {};
    return wantedIn ? { ...item, wanted, wantedIn } : item;
  });
  const ticket = printTableKitchenTicket(
    { ...order, items, covers, kitchenNote },
    nameOf(send),
    send.isDoubted && !isNew,
  );

  await startInKitchen(ordered);
  // The kitchen reads it after the dishes. Nobody waits for the printer.
  if (isLess) void ticket.then(() => sendTableModifications(tableOf(send)));
  else if (isQuiet) tellChanged(tableOf(send), sent);
  return order;
}
