import { createStore } from "zustand/vanilla";
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { isAnswerAwaited } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { createTurns } from "@/core/lib/turns";
import { withWindowLock } from "@/core/lib/windowLock";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { readActiveOrders, reapplyFormulas } from "@/core/orders/orderService";
import { authStore } from "@/core/session/authStore";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { formulasStore } from "@/pricing/formulasStore";
import { joinOrderNotes } from "@/tables/rules/lines";
import { askForTables, isHandledElsewhere } from "@/tables/otherTills/tellTables";
import { finishOpenMoves } from "@/tables/server/lineActions";
import { isHeldSince, isSameDish, restBehind, type SentQuantity } from "@/tables/rules/sentLines";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import {
  abandonedTableSends,
  endTableSend,
  guestsAt,
  isTableSendOpen,
  keyOf,
  linesOf,
  keepTableSend,
  leaveTableSend,
  openSends,
  openUnits,
  tableOf,
  type TableSendRequest,
  unansweredTableSends,
} from "./openTableSends";
import { tellRefusedSend } from "./refusedSends";
import { printTableKitchenTicket } from "./tableKitchenPrints";
import { countPendingModifications, resumeTableChanges, sendTableModifications } from "./tableChanges";
import { linesByNow, postTableOrder, sentQuantities, tableOrderInput } from "./tableOrder";
import { withoutOtherWindows } from "./withoutOtherWindows";

/** The guests may sit elsewhere since it was sent. */
const nameOf = (request: TableSendRequest): string => tableNameOf(tableOf(request)) ?? request.tableName;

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
  const isOnItsWay = ({ id }: TableLine) => openUnits(id) > 0 || sendsUnderWay.getState().lineIds.includes(id);
  const isWantedAnew = ({ ordered }: SentQuantity) =>
    lines.some((line) => !line.sent && !line.isHeld && line.menuItemId === ordered?.menuItemId && !isOnItsWay(line));

  return less.length > 0 && countPendingModifications(lines) === 0 && !sent.some(isChanged) && !less.some(isWantedAnew);
}

/** The deals of a table hold over everything that it ordered. */
async function reapplyTableFormulas(tableId: string, orderId: string): Promise<void> {
  if (formulasStore.getState().formulas.length === 0) return;
  const session = tableStore.getState().sessions[tableId];
  const orderIds = session?.backendOrderIds?.length ? session.backendOrderIds : [orderId];
  await reapplyFormulas(orderIds, Boolean(session?.discount)).catch((error: unknown) =>
    console.error("[tableKitchen] formulas", error),
  );
}

/**
 * What is done once the server has the order. The send stays in storage until then, because the page may be closed in
 * between.
 */
async function startInKitchen(request: TableSendRequest & { orderId: string }): Promise<void> {
  const { orderId } = request;
  const { addNotif } = notifStore.getState();
  keepTableSend(request);
  const deals = reapplyTableFormulas(tableOf(request), orderId);

  try {
    await updateKdsStatus(orderId, "PREPARING", "PENDING");
    addNotif(tr("{{p0}} : envoyé en cuisine", { p0: nameOf(request) }), "success", {
      link: `/tables/${tableOf(request)}`,
    });
  } catch (error) {
    reportError("tableKitchen:status", error);
    addNotif(tr("Commande creee mais pas encore affichee en cuisine : verifiez l'ecran cuisine"), "error");
  }

  void deals.then(() => endTableSend(request));
}

/** Nothing while the server does not say. */
const openOrderIds = () =>
  readActiveOrders().then(
    (orders) => new Set(orders.map(({ id }) => id)),
    () => undefined,
  );

/**
 * Sends these lines as one order, however often it is repeated. Null when it failed or got no answer. `isQuiet`: say
 * nothing, the waiter knows already.
 */
async function sendLines(asked: TableSendRequest, isQuiet = false): Promise<Order | null> {
  const { items } = asked;
  // By itself the till says nothing of a dish that may still be being typed.
  const pressed = isQuiet ? (asked.pressed ?? items) : linesByNow(asked);
  const request = { ...asked, tableName: nameOf(asked), pressed };
  const { addNotif } = notifStore.getState();
  let order: Order;
  keepTableSend(request);
  const input = tableOrderInput({ ...request, items: pressed });
  const openBefore = request.isDoubted ? await openOrderIds() : undefined;

  try {
    order = await postTableOrder(input);
  } catch (error) {
    // An open send keeps its table from being paid.
    const isOpen = isAnswerAwaited(error);
    if (isOpen) leaveTableSend(request);
    else endTableSend(request);
    console.error("[tableKitchen] send error", error);
    if (isOpen && isQuiet) return null;
    const reason = apiErrorMessage(error, "");
    const failure = reason
      ? tr("Envoi en cuisine refusé : {{p0}}", { p0: reason })
      : tr("Erreur lors de l'envoi en cuisine");

    if (isQuiet) tellRefusedSend(items, failure);
    else addNotif(failure, "error");
    if (isOpen)
      addNotif(
        tr("{{p0}} : les articles partiront en cuisine dès que le serveur répondra", { p0: nameOf(request) }),
        "info",
      );
    return null;
  }

  const tableId = tableOf(request);
  const sent = sentQuantities(pressed, order, items);
  const isLess = isOnlyLess(linesOf(tableId), sent);
  tableStore.getState().markSentToKitchen(tableId, order.id, sent);
  const covers = tableStore.getState().sessions[tableId]?.couverts;
  // The order of an earlier try does not have what was noted since: its ticket does.
  const kitchenNote = order.kitchenNote?.includes(input.kitchenNote ?? "")
    ? order.kitchenNote
    : joinOrderNotes([order.kitchenNote, input.kitchenNote]);

  // The power went before the server had the order: no ticket of it is out.
  const isNew = openBefore && !openBefore.has(order.id) && (await openOrderIds())?.has(order.id);
  const isDoubted = request.isDoubted && !isNew;
  const ticket = printTableKitchenTicket({ ...order, covers, kitchenNote }, nameOf(request), isDoubted);
  await startInKitchen({ ...request, orderId: order.id });
  // The kitchen reads it after the dishes. Nobody waits for the printer.
  if (isLess) void ticket.then(() => sendTableModifications(tableOf(request)));
  return order;
}

/** Of the lines that were to be sent, what the table still wants now. */
const stillWanted = (tableId: string, wanted: readonly TableLine[]): TableLine[] =>
  linesOf(tableId).flatMap((line) => {
    const asked = wanted.find(({ id }) => id === line.id);
    if (!asked || line.sent || (line.isHeld && !asked.isHeld) || isHandledElsewhere(line)) return [];
    return [{ ...line, quantity: Math.min(line.quantity, asked.quantity) }];
  });

/**
 * Ends a send that no page waits for any more. It goes out whole, under its old key, when the server may have it; else
 * as the table is now.
 */
async function finishSend(request: TableSendRequest, isQuiet = false): Promise<Order | null> {
  if (!isTableSendOpen(request)) return null;
  const { orderId, items, isUntried, ...rest } = request;

  if (isUntried) {
    const tableId = tableOf(request);
    if (opensOf(guestsAt(tableId)).some((send) => !send.isUntried && !send.orderId)) return null;
    endTableSend(request);
    const wanted = stillWanted(tableId, items);
    return wanted.length > 0 ? sendLines({ ...rest, items: wanted }, isQuiet) : null;
  }

  if (orderId) {
    await startInKitchen({ ...request, orderId });
    return null;
  }

  await askForTables();
  const session = tableStore.getState().sessions[tableOf(request)];
  // An allergy is often heard of after the first try.
  const kitchenNote = joinOrderNotes([request.kitchenNote, session?.kitchenNote]);
  if (session && !items.some(isHandledElsewhere)) return sendLines({ ...request, kitchenNote }, isQuiet);
  // A table that was closed in between orders nothing any more, and one that another till has taken only the rest.
  endTableSend(request);
  const left = stillWanted(tableOf(request), items);
  return left.length > 0 ? sendLines({ ...rest, pressed: left, kitchenNote, items: left }, isQuiet) : null;
}

const opensOf = (guests: string): TableSendRequest[] =>
  unansweredTableSends(authStore.getState().user?.restaurantId).filter(
    (request) => guestsAt(tableOf(request)) === guests,
  );

/** The sends of a table's guests, and what is done about the open ones. */
const { inTurn, clear } = createTurns();
// What this page still waited for is in storage: the next page that looks for open sends finishes it.
globalThis.addEventListener?.("pagehide", clear);

/**
 * Ends the open sends of these guests, while no other window sends for them. The orders that came of it, or null while
 * some of them still wait.
 */
async function finishSendsOf(guests: string): Promise<Order[] | null> {
  if (opensOf(guests).length === 0) return [];
  const orders: Order[] = [];
  const run = await withWindowLock("table_sends", async () => {
    for (const request of opensOf(guests)) {
      const order = await finishSend(request);
      if (order) orders.push(order);
    }
  });

  return run.done && opensOf(guests).every(({ orderId }) => orderId) ? orders : null;
}

/**
 * Whether nothing of this table is on its way to the kitchen or to another table any more. Before it is paid, moved,
 * merged or closed.
 */
export function settleTableSends(tableId: string): Promise<boolean> {
  const guests = guestsAt(tableId);
  const finish = async () => (await finishSendsOf(guests)) !== null;

  return inTurn(
    guests,
    async () =>
      (opensOf(guests).length === 0 || (await withoutOtherWindows(`table_send_${guests}`, finish))) &&
      (await finishOpenMoves(tableId)),
  );
}

/** What was added while an earlier send waits goes out after it: the waiter has pressed, and is elsewhere by then. */
function sendAfterwards(request: TableSendRequest): void {
  const tableId = tableOf(request);

  const items = stillWanted(tableId, request.items).flatMap((line) => {
    const open = openUnits(line.id);
    if (open === 0) return [line];
    if (line.quantity <= open) return [];
    const before = new Set(linesOf(tableId).map(({ id }) => id));
    // The same discount again: only the units that were added become a line of their own.
    tableStore.getState().setItemLineDiscount(tableId, line.id, line.lineDiscount ?? null, line.quantity - open);
    return linesOf(tableId).filter(({ id }) => !before.has(id));
  });

  if (items.length === 0) return;
  leaveTableSend({ ...request, items, isUntried: true });
}

const isSend = (value: unknown): value is TableSendRequest => isRecord(value) && Array.isArray(value.items);
/** What was left to the waiter after the till was off. The server may have it all the same, and knows it by its key. */
const leftSends = storedRecords("caisse_left_table_sends", isSend, keyOf, { most: 20 });

/** Whoever sends these dishes after all ends that send first: with others in one order they would be ordered twice. */
function takeUpLeftSends(guests: string, asked: readonly TableLine[]): void {
  for (const send of leftSends.read()) {
    if (guestsAt(tableOf(send)) !== guests) continue;
    const wanted = stillWanted(tableOf(send), asked);
    if (send.items.every((line) => wanted.some(({ id, quantity }) => id === line.id && quantity >= line.quantity)))
      leaveTableSend(send);
    leftSends.drop(keyOf(send));
  }
}

/** What somebody has pressed for, until its end is known. */
const presses = new Set<TableSendRequest>();
/** The lines of those presses. */
export const sendsUnderWay = createStore<{ lineIds: readonly string[] }>()(() => ({ lineIds: [] }));
const showPresses = () =>
  sendsUnderWay.setState({ lineIds: [...presses].flatMap(({ items }) => items.map(({ id }) => id)) });

// It may still have waited for its turn, with a server that is slow to answer: that is when people load the page anew.
globalThis.addEventListener?.("pagehide", () => presses.forEach(sendAfterwards));

/**
 * Sends a table's lines to the kitchen as one order of the server. Never fails: the outcome is told on the screen,
 * and lines that were not sent stay to be sent again. A send of before that was never answered is ended first, or its
 * dishes would be ordered twice.
 */
export async function sendTableItemsToKitchen(asked: TableSendRequest): Promise<Order | null> {
  const { kitchenNote } = asked;
  // What was sent just before, and had to be answered first, took its time.
  const tableId = tableOf(asked);
  const guests = guestsAt(tableId);
  const request = { ...asked, visitId: guests };
  // It ends when the waiter leaves the table, and an allergy is for the dishes that come later too.
  if (kitchenNote?.trim()) tableStore.getState().noteHeldItems(tableId, kitchenNote);
  if (request.items.length === 0 || trainingGuard()) return null;

  const before = new Set(linesOf(tableId).map(({ id }) => id));

  const sendNow = async () => {
    takeUpLeftSends(guests, request.items);
    const finished = await finishSendsOf(guests);

    if (!finished) {
      sendAfterwards(request);
      return null;
    }

    const lines = linesOf(tableOf(request));
    const items = request.items.flatMap(({ id, quantity }) => {
      const line = lines.find((known) => known.id === id);
      if (!line || isHandledElsewhere(line)) return [];
      if (!line.sent) return [{ ...line, quantity: Math.min(line.quantity, quantity) }];
      // An earlier send has taken a part of it.
      const rest = restBehind(lines, id, before);
      const left = quantity - line.quantity + (line.pendingCancel?.quantity ?? 0);
      return rest && !rest.sent && left > 0 ? [{ ...rest, quantity: Math.min(rest.quantity, left) }] : [];
    });

    return items.length > 0 ? sendLines({ ...request, items }) : (finished.at(-1) ?? null);
  };

  presses.add(request);
  showPresses();

  return inTurn(guests, () => withoutOtherWindows(`table_send_${guests}`, sendNow)).finally(() => {
    presses.delete(request);
    showPresses();
  });
}

const TYPING_MS = 5000;
let typedAt = -Infinity;

/** Half an allergy is worse than a late one: nothing goes out by itself while somebody types a note for the kitchen. */
export const keepSendsWhileTyping = (): void => {
  typedAt = Date.now();
};

/** A till that is started anew is back sooner. One with an empty battery is not. */
const SWITCHED_OFF_MS = 5 * 60_000;
const startOfPage = () => Date.now() - performance.now();
const firstStart = startOfPage();

/** Whether the till was switched off for a while since it last waited for this. The clock may be set back meanwhile. */
const isFromBeforeOff = ({ awaitedAt = firstStart }: TableSendRequest): boolean =>
  Math.min(firstStart, startOfPage()) - awaitedAt > SWITCHED_OFF_MS;

/** However long the server is away: a till that is on has not forgotten what it promised. */
export function awaitTableSends(): void {
  const open = openSends.read();
  const awaitedAt = Date.now();
  if (open.length > 0) openSends.write(open.map((send) => (isFromBeforeOff(send) ? send : { ...send, awaitedAt })));
}

setInterval(awaitTableSends, 60_000);

/**
 * Ends an open send by itself. While the till was off, a colleague may have ordered the same dishes at another one, or
 * the guests have left: so they stay on the table, and the waiter is told. The kitchen's start is no new dish.
 */
async function resumeSend(request: TableSendRequest): Promise<void> {
  if (request.orderId || !isFromBeforeOff(request)) return void (await finishSend(request, true));
  if (!isTableSendOpen(request)) return;
  if (!request.isUntried) leftSends.put(request);
  endTableSend(request);
  tellRefusedSend(
    request.items,
    tr("la caisse s'est éteinte pendant un envoi en cuisine. Demande à la cuisine, puis renvoie ce qui manque"),
  );
}

const leftSendsHere = () => abandonedTableSends(authStore.getState().user?.restaurantId);

/** Sends what no answer came for, or what a page left behind. */
export async function resumeTableSends(): Promise<void> {
  await resumeTableChanges();
  const isTyping = Math.abs(Date.now() - typedAt) < TYPING_MS;
  if (isTyping || trainingModeStore.getState().isTraining) return;

  // Two windows would each print the ticket.
  await withWindowLock("table_sends", async () => {
    for (const request of leftSendsHere()) await inTurn(guestsAt(tableOf(request)), () => resumeSend(request));
  });
}

whileOpen(() => leftSendsHere().length > 0, resumeTableSends);
