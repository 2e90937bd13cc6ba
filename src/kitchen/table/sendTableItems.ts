import { createStore } from "zustand/vanilla";
import { whileOpen } from "@/core/connection/openWork";
import { createTurns } from "@/core/lib/turns";
import { withoutOtherWindows, withWindowLock } from "@/core/lib/windowLock";
import type { Order } from "@/core/orders/order";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { askForTables, isHandledElsewhere } from "@/tables/otherTills/tellTables";
import { joinOrderNotes } from "@/tables/rules/lines";
import { finishOpenMoves } from "@/tables/server/moveLine";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { postTableSend, sayUnanswered, startInKitchen } from "./postTableSend";
import { planPress, stillWanted, wantedInstead } from "./pressedLines";
import { resumeTableChanges } from "./tableChanges";
import {
  guestsAt,
  isTableHeld,
  leftSendsOf,
  keyOf,
  linesOf,
  type OpenSend,
  openSends,
  openSendsOf,
  tableOf,
  tableSends,
  type TableSendRequest,
  tablesWithPressedChanges,
} from "./tableSends";
import "./toldSends";

/** What the table has not sent, and no other till for it. */
const unsentOf = (tableId: string): TableLine[] =>
  linesOf(tableId).filter((line) => !line.sent && !isHandledElsewhere(line));

/** One after the other for the same guests, in this window and in all others. */
const { inTurn, clear } = createTurns();
// What this page still waited for is on the list: the next one goes on with it.
globalThis.addEventListener?.("pagehide", clear);

const lockOf = (guests: string): string => `table_send_${guests}`;

/** As long as any call may take. */
const SLOW_SERVER_MS = 10_000;

/** Takes a send one step further, or to its end. */
async function goOnWith(send: OpenSend, isQuiet: boolean): Promise<Order | null> {
  if (send.step === "ordered") {
    await startInKitchen(send);
    return null;
  }

  let { kitchenNote } = send;

  if (send.step === "posted") {
    // A colleague may have gone on with the table and sent the same: without an answer to that it waits on.
    if (!(await askForTables(SLOW_SERVER_MS))) {
      if (!isQuiet) sayUnanswered(send);
      return null;
    }

    const session = tableStore.getState().sessions[tableOf(send)];
    // An allergy is often heard of after the first try.
    kitchenNote = joinOrderNotes([kitchenNote, session?.kitchenNote]);
    if (session && !send.items.some(isHandledElsewhere)) return postTableSend({ ...send, kitchenNote }, isQuiet);
    // A table that was closed in between orders nothing any more, and one that another till has taken only the rest.
  }

  tableSends.drop(keyOf(send));
  const items = stillWanted(unsentOf(tableOf(send)), send.items);
  return items.length > 0 ? postTableSend({ ...send, kitchenNote, items, pressed: items }, isQuiet) : null;
}

const isUnanswered = (guests: string) => openSendsOf(guests).some(({ step }) => step === "posted");

/** Ends what the server may have of these guests' sends. Gives the last order that came of it. */
async function endPosted(guests: string, isQuiet: boolean): Promise<Order | null> {
  let order: Order | null = null;
  for (const send of openSendsOf(guests)) if (send.step !== "waiting") order = (await goOnWith(send, isQuiet)) ?? order;
  return order;
}

/** Sends what was pressed for after that. While something has no answer, it waits. */
async function endWaiting(guests: string, isQuiet: boolean): Promise<Order | null> {
  let order: Order | null = null;
  for (const send of openSendsOf(guests)) if (!isUnanswered(guests)) order = (await goOnWith(send, isQuiet)) ?? order;
  return order;
}

/** Ends what is open of these guests, for whoever has their lock. */
async function endSends(guests: string, isQuiet: boolean): Promise<void> {
  await endPosted(guests, isQuiet);
  await endWaiting(guests, isQuiet);
}

/**
 * Whether nothing of this table is on its way to the kitchen or to another table any more. Before it is paid, moved,
 * merged or closed.
 */
export function settleTableSends(tableId: string): Promise<boolean> {
  const guests = guestsAt(tableId);

  return inTurn(guests, async () => {
    if (isTableHeld(guests)) await withoutOtherWindows(lockOf(guests), () => endSends(guests, false));
    return !isTableHeld(guests) && finishOpenMoves(tableId);
  });
}

/** Makes so many units of a line one of their own. */
function splitOff(tableId: string, { id, lineDiscount, quantity }: TableLine): TableLine[] {
  const before = new Set(linesOf(tableId).map((line) => line.id));
  // The same discount again: only the units are split off.
  tableStore.getState().setItemLineDiscount(tableId, id, lineDiscount ?? null, quantity);
  return linesOf(tableId).filter((line) => !before.has(line.id));
}

/** The lines that somebody here has just pressed for, until the end of that is known. */
export const sendsUnderWay = createStore<{ lineIds: readonly string[] }>()(() => ({ lineIds: [] }));

/**
 * Sends a table's lines to the kitchen as one order of the server. Never fails: the outcome is told on the screen, and
 * lines that were not sent stay to be sent again. A send of before that was never answered is ended first, or its
 * dishes would be ordered twice.
 */
export async function sendTableItemsToKitchen(request: TableSendRequest): Promise<Order | null> {
  const { kitchenNote } = request;
  // What was sent just before, and had to be answered first, took its time.
  const tableId = tableOf(request);
  const guests = guestsAt(tableId);
  // It ends when the waiter leaves the table, and an allergy is for the dishes that come later too.
  if (kitchenNote?.trim()) tableStore.getState().noteHeldItems(tableId, kitchenNote);
  if (request.items.length === 0 || trainingGuard()) return null;

  const keep = (items: readonly TableLine[]) =>
    void tableSends.put({ ...request, step: "waiting", visitId: guests, items, pressed: items, awaitedAt: Date.now() });

  const wanted = stillWanted(unsentOf(tableId), request.items);
  const { added, onTheirWay, takenUp, dropped } = planPress(wanted, openSendsOf(guests), leftSendsOf(guests));
  for (const send of dropped) tableSends.drop(keyOf(send));
  for (const { failure: _failure, ...send } of takenUp) tableSends.put({ ...send, step: "posted" });
  const own = added.flatMap(({ line, isSplit }) => (isSplit ? splitOff(tableId, line) : [line]));
  // Before anything else: the page may be closed while this waits for its turn.
  if (own.length > 0) keep(own);
  const before = new Set(linesOf(tableId).map(({ id }) => id));

  const send = async () => {
    const earlier = await endPosted(guests, false);
    // What is changed of a dish after this press may still be being typed: only an earlier send is looked at.
    const instead = isUnanswered(guests) ? [] : wantedInstead(linesOf(tableOf(request)), onTheirWay, before);

    if (instead.length > 0) {
      const waiting = openSendsOf(guests).find(({ items }) =>
        items.some(({ id }) => own.some((line) => line.id === id)),
      );

      if (waiting) tableSends.drop(keyOf(waiting));
      keep([...(waiting?.items ?? []), ...instead]);
    }

    return (await endWaiting(guests, false)) ?? earlier;
  };

  const lineIds = request.items.map(({ id }) => id);
  sendsUnderWay.setState((state) => ({ lineIds: [...state.lineIds, ...lineIds] }));

  return inTurn(guests, () => withoutOtherWindows(lockOf(guests), send)).finally(() =>
    sendsUnderWay.setState((state) => ({ lineIds: state.lineIds.filter((id) => !lineIds.includes(id)) })),
  );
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
const isFromBeforeOff = ({ awaitedAt }: OpenSend): boolean =>
  Math.min(firstStart, startOfPage()) - awaitedAt > SWITCHED_OFF_MS;

/** However long the server is away: a till that is on has not forgotten what it promised. */
export function awaitTableSends(): void {
  const awaitedAt = Date.now();
  for (const send of openSends()) if (!isFromBeforeOff(send)) tableSends.put({ ...send, awaitedAt });
}

setInterval(awaitTableSends, 60_000);

/**
 * While the till was off, a colleague may have ordered the same dishes at another one, or the guests have left: so they
 * stay on the table, and the waiter is told. The kitchen's start is no new dish.
 */
function leaveToWaiter(send: OpenSend): void {
  if (send.step === "ordered" || !isFromBeforeOff(send)) return;
  tableSends.put({
    ...send,
    step: "left",
    failure: tr(
      "la caisse s'est éteinte pendant un envoi en cuisine. Demande à la cuisine, puis renvoie ce qui manque",
    ),
  });
}

/** Sends what no answer came for, or what a page left behind. Whoever has the lock of its guests is at it already. */
export async function resumeTableSends(): Promise<void> {
  await resumeTableChanges();
  const isTyping = Math.abs(Date.now() - typedAt) < TYPING_MS;
  if (isTyping || trainingModeStore.getState().isTraining) return;

  for (const guests of new Set(openSends().map((send) => guestsAt(tableOf(send)))))
    await inTurn(guests, () =>
      withWindowLock(lockOf(guests), async () => {
        openSendsOf(guests).forEach(leaveToWaiter);
        await endSends(guests, true);
      }),
    );
}

whileOpen(() => openSends().length > 0 || tablesWithPressedChanges().length > 0, resumeTableSends);
