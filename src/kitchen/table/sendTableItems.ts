import { createStore } from "zustand/vanilla";
import { whileOpen } from "@/core/connection/openWork";
import { createTurns } from "@/core/lib/turns";
import { withoutOtherWindows, withWindowLock } from "@/core/lib/windowLock";
import type { Order } from "@/core/orders/order";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { askForTables, isHandledElsewhere } from "@/tables/otherTills/tellTables";
import { joinOrderNotes } from "@/tables/rules/lines";
import { restBehind } from "@/tables/rules/sentLines";
import { finishOpenMoves } from "@/tables/server/moveLine";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { postTableSend, sayUnanswered, startInKitchen } from "./postTableSend";
import { resumeTableChanges } from "./tableChanges";
import {
  guestsAt,
  isTableHeld,
  keyOf,
  linesOf,
  type OpenSend,
  openSends,
  openSendsOf,
  openUnits,
  tableOf,
  tableSends,
  type TableSendRequest,
  tablesWithPressedChanges,
} from "./tableSends";
import "./toldSends";

/** Of the lines that were to be sent, what the table still wants now. */
const stillWanted = (tableId: string, wanted: readonly TableLine[]): TableLine[] =>
  linesOf(tableId).flatMap((line) => {
    const asked = wanted.find(({ id }) => id === line.id);
    if (!asked || line.sent || (line.isHeld && !asked.isHeld) || isHandledElsewhere(line)) return [];
    return [{ ...line, quantity: Math.min(line.quantity, asked.quantity) }];
  });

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
  const items = stillWanted(tableOf(send), send.items);
  return items.length > 0 ? postTableSend({ ...send, kitchenNote, items, pressed: items }, isQuiet) : null;
}

/**
 * Ends what is open of these guests, for whoever has their lock. While something has no answer, what was pressed for
 * after it waits. Gives the last order that came of it.
 */
async function endSends(guests: string, isQuiet = false, onAnswered?: () => void): Promise<Order | null> {
  const isUnanswered = () => openSendsOf(guests).some(({ step }) => step === "posted");
  let order: Order | null = null;

  for (const send of openSendsOf(guests)) if (send.step !== "waiting") order = (await goOnWith(send, isQuiet)) ?? order;

  if (!isUnanswered()) onAnswered?.();

  for (const send of openSendsOf(guests)) {
    if (isUnanswered()) break;
    order = (await goOnWith(send, isQuiet)) ?? order;
  }

  return order;
}

/**
 * Whether nothing of this table is on its way to the kitchen or to another table any more. Before it is paid, moved,
 * merged or closed.
 */
export function settleTableSends(tableId: string): Promise<boolean> {
  const guests = guestsAt(tableId);

  return inTurn(guests, async () => {
    if (isTableHeld(guests)) await withoutOtherWindows(lockOf(guests), () => endSends(guests));
    return !isTableHeld(guests) && finishOpenMoves(tableId);
  });
}

/** Whoever sends these dishes after all ends that send first: with others in one order they would be ordered twice. */
function takeUpLeftSends(guests: string, asked: readonly TableLine[]): void {
  for (const send of tableSends.read()) {
    if (send.step !== "left" || guestsAt(tableOf(send)) !== guests) continue;
    const wanted = stillWanted(tableOf(send), asked);
    const isWhole = send.items.every((line) =>
      wanted.some(({ id, quantity }) => id === line.id && quantity >= line.quantity),
    );
    const { failure: _failure, ...taken } = send;

    if (isWhole) tableSends.put({ ...taken, step: "posted" });
    else tableSends.drop(keyOf(send));
  }
}

/** Of these lines, what no send has yet. One more of a dish that is on its way becomes a line of its own. */
const notOnTheirWay = (tableId: string, asked: readonly TableLine[]): TableLine[] =>
  stillWanted(tableId, asked).flatMap((line) => {
    const open = openUnits(line.id);
    if (open === 0) return [line];
    if (line.quantity <= open) return [];
    const before = new Set(linesOf(tableId).map(({ id }) => id));
    // The same discount again: only the units that were added are split off.
    tableStore.getState().setItemLineDiscount(tableId, line.id, line.lineDiscount ?? null, line.quantity - open);
    return linesOf(tableId).filter(({ id }) => !before.has(id));
  });

/** What became of lines that were on their way: of a dish that was changed meanwhile, the table now wants another. */
const wantedAnew = (tableId: string, asked: readonly TableLine[], before: ReadonlySet<string>): TableLine[] =>
  asked.flatMap(({ id, quantity }) => {
    const lines = linesOf(tableId);
    const line = lines.find((known) => known.id === id);
    const rest = line?.sent ? restBehind(lines, id, before) : undefined;
    const missing = line ? quantity - line.quantity + (line.pendingCancel?.quantity ?? 0) : 0;
    return rest && !rest.sent && missing > 0 ? [{ ...rest, quantity: Math.min(rest.quantity, missing) }] : [];
  });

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

  const keep = (items: readonly TableLine[]) => {
    if (items.length > 0)
      tableSends.put({ ...request, step: "waiting", visitId: guests, items, pressed: items, awaitedAt: Date.now() });
  };

  takeUpLeftSends(guests, request.items);
  const added = notOnTheirWay(tableId, request.items);
  // Before anything else: the page may be closed while this waits for its turn.
  keep(added);
  const onTheirWay = stillWanted(tableId, request.items).filter(({ id }) => !added.some((line) => line.id === id));
  const before = new Set(linesOf(tableId).map(({ id }) => id));

  /** What is changed of a dish after this press may still be being typed: only an earlier send is looked at. */
  const addChanged = () => {
    const changed = wantedAnew(tableOf(request), onTheirWay, before);
    const own = openSendsOf(guests).find(({ items }) => items.some(({ id }) => added.some((line) => line.id === id)));
    if (own && changed.length > 0) tableSends.drop(keyOf(own));
    if (changed.length > 0) keep([...(own?.items ?? []), ...changed]);
  };

  const lineIds = request.items.map(({ id }) => id);
  sendsUnderWay.setState((state) => ({ lineIds: [...state.lineIds, ...lineIds] }));

  return inTurn(guests, () => withoutOtherWindows(lockOf(guests), () => endSends(guests, false, addChanged))).finally(
    () => sendsUnderWay.setState((state) => ({ lineIds: state.lineIds.filter((id) => !lineIds.includes(id)) })),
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
