import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import { createTurns } from "@/core/lib/turns";
import { withoutOtherWindows } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import { sameOptions } from "@/core/orders/optionKey";
import type { SelectedOption } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { type KitchenChange, withKitchenPaper } from "@/kitchen/changes/kitchenChanges";
import { noteNewLine } from "@/kitchen/tickets/cooksOfOrder";
import { isChangePressed, unpaidQuantity } from "@/tables/rules/lines";
import { visitOf } from "@/tables/rules/sessions";
import { cancelTableLine, isCancellationKnown } from "@/tables/server/cancelLine";
import { goOnFromColleague, showColleagues } from "@/tables/server/colleagueChange";
import { isLineChangeUnsure, whileChanging } from "@/tables/server/lineChange";
import { finishOpenMoves } from "@/tables/server/moveLine";
import { replaceTableLine } from "@/tables/server/replaceLine";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { labelOfTable, tableNameOf } from "@/tables/tableName";
import { tellNewPrices } from "./newPrices";
import { guestsAt, linesOf, tableOf, tablesWithPressedChanges } from "./tableSends";
import { endRefusedChange, tellRefusedChange } from "./toldSends";

/**
 * Dishes that the kitchen knows are changed in two steps: what is wanted is noted on the line, and all of a table's
 * notes go out together, to the server and on one ticket.
 */

/** What the kitchen has not got yet changes at once. Choosing again what it has takes the note back. */
export function stageLineOptions(tableId: string, line: TableLine, options: SelectedOption[], unitPrice: number): void {
  const { setItemOptions, setItemPendingOptions } = tableStore.getState();
  if (!line.sent) return setItemOptions(tableId, line.id, options, unitPrice);

  const isAsSent = sameOptions(line.selectedOptions, options);
  setItemPendingOptions(tableId, line.id, isAsSent ? null : { selectedOptions: options, basePrice: unitPrice });
  if (isAsSent) endRefusedChange(line.id);
}

export function stageLineCancel(tableId: string, line: TableLine, quantity: number, reason: string): void {
  if (isCancellationKnown(tableId, line.id))
    tableStore.getState().setItemPendingCancel(tableId, line.id, { quantity, reason });
}

/** The line stays as the kitchen has it. */
export function discardLineChanges(tableId: string, lineId: string): void {
  const { setItemPendingOptions, setItemPendingCancel } = tableStore.getState();
  setItemPendingOptions(tableId, lineId, null);
  if (!isCancellationKnown(tableId, lineId)) return;

  setItemPendingCancel(tableId, lineId, null);
  endRefusedChange(lineId);
}

const isStaged = ({ sent, pendingOptions, pendingCancel }: TableLine) =>
  sent && Boolean(pendingOptions || pendingCancel);

export const countPendingModifications = (lines: readonly TableLine[]): number => lines.filter(isStaged).length;

/** One sending of a table's changes. */
interface Sending {
  /** Where the guests sit by now: they may change tables between two answers. */
  place: () => string;
  /** Nobody has just pressed. Whoever did knows that it goes out by itself, and is elsewhere. */
  isQuiet: boolean;
  /** The table as it was when this began. */
  begun: readonly TableLine[];
  /** What the server has said no to, or has otherwise by now. */
  refused: TableLine[];
  /** Some of it got no answer. */
  isUnanswered?: boolean;
}

const lineNow = ({ place }: Sending, lineId: string) => linesOf(place()).find(({ id }) => id === lineId);

/**
 * One after the other, each as it is by then: meanwhile somebody may have taken a change back. What was pressed for
 * since is not on this ticket, and goes out with the next.
 */
function* pressedLines(sending: Sending, change: "pendingCancel" | "pendingOptions") {
  for (const { id, [change]: begun } of sending.begun) {
    const line = lineNow(sending, id);
    if (begun?.isPressed && line && isChangePressed(line)) yield line;
  }
}

/** Gives how many went through. */
async function sendCancellations(sending: Sending): Promise<number> {
  let count = 0;

  for (const line of pressedLines(sending, "pendingCancel")) {
    const tableId = sending.place();
    const { pendingCancel } = line;
    if (!pendingCancel?.isPressed) continue;

    if (await cancelTableLine(tableId, line, pendingCancel.quantity, pendingCancel.reason, sending.isQuiet)) {
      count += 1;
      tableStore.getState().setItemPendingCancel(tableId, line.id, null);
      endRefusedChange(line.id);
    } else if (lineNow(sending, line.id)?.pendingCancel?.isPressed) sending.isUnanswered = true;
    else sending.refused.push(line);
  }

  return count;
}

/** Whether what is noted on a line goes out, or waits for a person. True when that is new for some of it. */
function setPressed(tableId: string, lineId: string, isPressed: boolean): boolean {
  const { setItemPendingCancel, setItemPendingOptions } = tableStore.getState();
  const { pendingCancel, pendingOptions } = linesOf(tableId).find(({ id }) => id === lineId) ?? {};
  const isNew = (change: { isPressed?: boolean }) => Boolean(change.isPressed) !== isPressed;
  const cancel = pendingCancel && isNew(pendingCancel) && { ...pendingCancel, isPressed };
  const options = pendingOptions && isNew(pendingOptions) && { ...pendingOptions, isPressed };
  if (cancel) setItemPendingCancel(tableId, lineId, cancel);
  if (options) setItemPendingOptions(tableId, lineId, options);
  return Boolean(cancel || options);
}

/** From now on a person decides. */
function leaveToPerson(sending: Sending, line: TableLine): void {
  setPressed(sending.place(), line.id, false);
  sending.refused.push(line);
}

async function sendOptionChanges(sending: Sending): Promise<number> {
  const { setItemOptions, setItemPendingOptions, endKeptBack } = tableStore.getState();
  let count = 0;

  for (const line of pressedLines(sending, "pendingOptions")) {
    const tableId = sending.place();
    const { pendingOptions } = line;
    if (!pendingOptions?.isPressed || unpaidQuantity(line) <= 0) continue;

    const { selectedOptions, basePrice } = pendingOptions;

    try {
      const at = await replaceTableLine(tableId, line, selectedOptions);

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
        leaveToPerson(sending, line);
        continue;
      }

      count += 1;
      const wanted = lineNow(sending, line.id)?.pendingOptions ?? {
        selectedOptions: line.selectedOptions ?? [],
        basePrice: line.originalPrice ?? line.price,
      };

      const { price = basePrice } = at;
      tellNewPrices(tableId, [{ name: line.name, told: basePrice, charged: price }]);
      setItemOptions(tableId, line.id, selectedOptions, price, at);
      if (at.lineId && line.backendLineId) noteNewLine(at.orderId, line.backendLineId, at.lineId);
      // Some servers take every dish that is added for one to be made now.
      if (at.lineId && !at.isHeld) endKeptBack(at.lineId);
      endRefusedChange(line.id);
      // The guest has changed their mind again before the answer came, or has taken it back.
      if (!sameOptions(wanted.selectedOptions, selectedOptions)) setItemPendingOptions(tableId, line.id, wanted);
    } catch (error) {
      if (isDoneLater(error)) {
        sending.isUnanswered = true;
        continue;
      }

      const isColleagues = goOnFromColleague(tableId, line, error);
      leaveToPerson(sending, line);
      if (isColleagues) continue;

      reportError("tableModifications:send", error);
      toast(tr("Modification de {{p0}} refusée par le serveur : elle reste en attente.", { p0: line.name }), "error");
    }
  }

  return count;
}

const sendChanges = async (sending: Sending): Promise<number> =>
  (await sendCancellations(sending)) + (await sendOptionChanges(sending));

/** What stands on the ticket of a table's changes, and what the cooks find the changed dishes by. */
export function changedTable(tableId: string): NonNullable<KitchenChange<unknown>["table"]> {
  const name = tableNameOf(tableId) ?? "";
  const ticketTables = linesOf(tableId).flatMap(({ backendOrderId, ticketTableId }) => {
    const ticketTable = ticketTableId && tableNameOf(ticketTableId);
    return backendOrderId && ticketTable ? [[backendOrderId, ticketTable] as const] : [];
  });

  return {
    name,
    covers: tableStore.getState().sessions[tableId]?.couverts,
    ticketTables: Object.fromEntries(ticketTables),
  };
}

function pressedChange({ place, begun }: Sending): KitchenChange<number> {
  const tableId = place();
  const session = tableStore.getState().sessions[tableId];
  const pressed = begun.filter(isChangePressed);
  const isOfThese = ({ id }: TableLine) => pressed.some((line) => line.id === id);
  // A line is looked for in all of the table's orders when it is not where it was.
  const orderIds = pressed.flatMap(({ backendOrderId }) => [
    ...(backendOrderId ? [backendOrderId] : []),
    ...(session?.orders ?? []).map(({ id }) => id),
  ]);

  return {
    orderIds: [...new Set(orderIds)],
    table: changedTable(tableId),
    dishes: pressed.map(({ productId, menuItemId, name, pendingCancel }) => ({
      productId: productId ?? menuItemId,
      name,
      reason: pendingCancel?.reason,
    })),
    isAnswered: () => countPendingModifications(linesOf(place()).filter(isOfThese)) === 0,
  };
}

async function sendPressed(place: Sending["place"], isQuiet: boolean): Promise<number> {
  const sending: Sending = { place, isQuiet, begun: linesOf(place()), refused: [] };

  const count = await withKitchenPaper(pressedChange(sending), () =>
    whileChanging(place(), () => sendChanges(sending)),
  ).catch((error: unknown) => {
    reportError("tableModifications:send", error);
    sending.isUnanswered = isDoneLater(error);
    if (sending.isUnanswered) return 0;

    for (const line of sending.begun.filter(isChangePressed)) leaveToPerson(sending, line);
    toast(tr("Erreur lors de l'envoi en cuisine"), "error");
    return 0;
  });

  for (const line of sending.refused) tellRefusedChange(place(), line);

  if (sending.isUnanswered && !isQuiet) {
    toast(
      tr("{{p0}} : les modifications partiront en cuisine dès que le serveur répondra", {
        p0: labelOfTable(place()),
      }),
      "warning",
    );
  }

  if (count === 0) return 0;

  const done = tr("{{p0}} modification(s) envoyée(s) en cuisine", { p0: count });
  toast(isQuiet ? `${labelOfTable(place())} : ${done}` : done, "success", {
    link: `/tables/${place()}`,
  });
  return count;
}

const { inTurn, clear } = createTurns();
// What this page still waited for stands on the table: the next page goes on with it.
globalThis.addEventListener?.("pagehide", clear);

/** The changes of the same guests go one after the other, though they change tables meanwhile. */
function sendInTurn(tableId: string, isQuiet = false): Promise<number> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return Promise.resolve(0);

  const guests = visitOf(session);
  const place = () => tableOf({ tableId, visitId: guests, items: session.items });

  return inTurn(guests, async () => {
    if (!isQuiet) await finishOpenMoves(place());
    if (!linesOf(place()).some(isChangePressed)) return 0;
    return withoutOtherWindows(`table_changes_${guests}`, () => sendPressed(place, isQuiet));
  });
}

/** By the guests: a second press must not send the same again, though it is at another table. */
const presses = new Map<string, Promise<number>>();

/**
 * Sends what is noted on the table's lines, and gives how many changes went through. What was refused stays noted; what
 * got no answer goes out by itself later.
 */
export function sendTableModifications(tableId: string): Promise<number> {
  if (trainingGuard()) return Promise.resolve(0);

  const guests = guestsAt(tableId);
  const pressed = linesOf(tableId).map(({ id, sent }) => sent && setPressed(tableId, id, true));
  const running = pressed.includes(true) ? undefined : presses.get(guests);
  if (running) return running;

  const press = sendInTurn(tableId).finally(() => {
    if (presses.get(guests) === press) presses.delete(guests);
  });

  presses.set(guests, press);
  return press;
}

/** Sends the changes that somebody has pressed for, and that got no answer. */
export async function resumeTableChanges(): Promise<void> {
  const isReady = authStore.getState().user && !trainingModeStore.getState().isTraining && !isLineChangeUnsure();
  if (isReady) for (const tableId of tablesWithPressedChanges()) await sendInTurn(tableId, true);
}
