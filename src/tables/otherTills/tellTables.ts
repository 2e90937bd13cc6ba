/**
 * Which till has a table open, with our back end only. Each till tells the server its tables as they change, with all
 * that was ordered and paid there: another one can go on with them, also when this one breaks. What the former till
 * did afterwards comes after it (`tables/rules/takeOver.ts`), or waits on its floor plan for somebody to settle it. An
 * order is paid at the table that has it (`payPlace`). A table that both have opened says so on its screen
 * (`OtherTillBanner`).
 */
import { createStore } from "zustand/vanilla";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { askAdditions, getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { asList, asRecord, asText, asTexts, isRecord } from "@/core/lib/json";
import { shortHash } from "@/core/lib/shortHash";
import { keptKey, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { wait } from "@/core/lib/wait";
import { toast } from "@/core/notify/notifStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { onRestaurantReload } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { sumOfLegs } from "@/tables/rules/money";
import { visitOf, visitsOf } from "@/tables/rules/sessions";
import { isRestToSettle, restOf, type TableRest, tableSummary, together, uncountedCash } from "@/tables/rules/takeOver";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { takeOverActions } from "@/tables/store/takeOverActions";
import { tableDue } from "@/tables/tableDue";
import { labelOfTable, tableNameOf } from "@/tables/tableName";

export const OPEN_TABLES_PATH = "/api/admin/table-holds";
const NOTES_KEY = keptKey("caisse_table_holds");
const QUIET_MS = 800;
/** A guest with money in hand waits no longer than this for a server that is slow. */
const LONGEST_ASKED_MS = 2000;

/** What was done here at a table that another till had taken over. */
export interface KeptRest {
  id: string;
  visit: string;
  tableName: string;
  rest: TableRest | null;
  /** The table is over: the money and the dishes are for the staff to settle. */
  isOver: boolean;
}
const isKeptRest = (value: unknown): value is KeptRest =>
  isRecord(value) && typeof value.id === "string" && typeof value.visit === "string";

export const tableRests = storedRecords("caisse_table_rests", isKeptRest, ({ id }) => id);

export const tableRestsStore = createStore<{ rests: readonly KeptRest[] }>()(() => ({ rests: tableRests.read() }));
const readRests = () => tableRestsStore.setState({ rests: tableRests.read() });
tableRests.watch(readRests);

interface Notes {
  /** Only ever grows, also when the device's clock is set back: the server drops what is older than what it has. */
  revision: number;
  /** The visits that the server may hold for this till. */
  told: string[];
  /** The rests that are written down here, and may still wait for this till at the server. */
  received: string[];
}

function readNotes(): Notes {
  const { revision, told, received } = asRecord(storage.getJson(NOTES_KEY));
  return { revision: typeof revision === "number" ? revision : 0, told: asTexts(told), received: asTexts(received) };
}

const note = (changes: Partial<Notes>) => void storage.setJson(NOTES_KEY, { ...readNotes(), ...changes });

const store = () => tableStore.getState();
const openSessions = () => Object.values(store().sessions);

/**
 * Each visit as the server has it. Comparing the texts shows whether a table really changed: a table that another
 * window has read again is a new object with the same content.
 */
const told = new Map<string, { session: TableSession; text: string }>();
let isFirst = true;

onRestaurantReload(() => {
  told.clear();
  isFirst = true;
  readRests();
});

function changedTables(): Array<{ session: TableSession; text: string }> {
  return openSessions().flatMap((session) => {
    const before = told.get(visitOf(session));
    if (before?.session === session) return [];

    const text = JSON.stringify(session);
    if (before?.text !== text) return [{ session, text }];

    before.session = session;
    return [];
  });
}

/** The server has not heard of something, or it waits here for its table's work to end. */
let isLeftOpen = false;
whileOpen(
  () => isLeftOpen,
  () => tellTables({ isAsked: true }),
);

const reasonsToKeep: Array<(tableId: string) => boolean> = [];

/** For work that must end at its table before another till has it. */
export const keepTableWhile = (isBusy: (tableId: string) => boolean): void => void reasonsToKeep.push(isBusy);

/** The dishes that the next till of a table has seen to, in the quantities that it knew of. */
const handledElsewhere = new Map<string, number>();

/** Whether another till, which has taken the table over, has sent this dish meanwhile, or taken it off. */
export const isHandledElsewhere = ({ id, quantity }: Pick<TableLine, "id" | "quantity">): boolean =>
  (handledElsewhere.get(id) ?? 0) >= quantity;

/** A table that another till has taken, as it stood then. */
interface LostTable {
  visit: string;
  by: string;
  session: TableSession;
}

/** False when the device has no room to write it down. */
function giveUp(visit: string, tableName: string, rest: TableRest | null): boolean {
  // Two windows of this till may do this at the same moment: by its id it is still one thing.
  const id = rest ? `${visit}|${shortHash(JSON.stringify(rest))}` : visit;

  if (!tableRests.put({ id, visit, tableName, rest, isOver: false })) {
    tableRests.drop(id);
    return false;
  }

  // The next call tells the server that a told visit which is missing here was closed. This one goes on at another
  // till.
  note({ told: readNotes().told.filter((other) => other !== visit) });
  return true;
}

/** What only this till did at a table goes after it. False when the device has no room to write that down. */
function sendAfter(session: TableSession, [first, ...others]: [LostTable, ...LostTable[]], isWhole: boolean): boolean {
  const tableName = tableNameOf(session.tableId) ?? "";
  const before = together([first.session, ...others.map((table) => table.session)]);
  const cash = uncountedCash(before, session);
  const rest = isWhole ? restOf(before, session) : null;
  for (const { visit } of others) giveUp(visit, tableName, null);
  return giveUp(first.visit, tableName, rest && { ...rest, ...(cash === 0 ? {} : { cash }) });
}

function sayWhereItGoesOn({ tableId }: TableSession, by: string, given: number): void {
  const names = { p0: labelOfTable(tableId), p1: by || tr("l’autre caisse") };
  if (given > 0)
    toast(
      tr("{{p0}} : la table continue sur {{p1}}, avec les {{p2}} reçus ici", { ...names, p2: formatMoney(given) }),
      "error",
    );
  else toast(tr("{{p0}} : la table continue sur {{p1}}", names), "info");
}

/** Another till has these tables. Gives how many are gone from here. */
function leaveTables(lost: readonly LostTable[]): number {
  const { leaveSession, leaveJoined } = takeOverActions;
  const sessions = openSessions();
  let left = lost.length;

  for (const session of sessions) {
    const { tableId, guestPart } = session;
    const [first, ...others] = lost.filter(({ visit }) => visitsOf(session).includes(visit));
    if (!first) continue;

    if (reasonsToKeep.some((isBusy) => isBusy(tableId))) {
      isLeftOpen = true;
      left -= 1 + others.length;
      continue;
    }

    const isWhole = [first, ...others].some(({ visit }) => visit === visitOf(session));
    // Otherwise the table stays: what was paid here would be known to nobody.
    if (!sendAfter(session, [first, ...others], isWhole)) continue;

    if (isWhole) leaveSession(tableId);
    else for (const joined of [first, ...others]) leaveJoined(tableId, joined.session);
    // What a guest has given here of a part counts there too.
    const given = isWhole ? sumOfLegs(guestPart?.legs) : 0;
    if (given > 0) passedOn.add(tableId);
    sayWhereItGoesOn(session, first.by, given);
  }

  const known = sessions.flatMap(visitsOf);
  for (const { visit } of lost) if (!known.includes(visit)) giveUp(visit, "", null);
  return left;
}

/** True once it is written down here. */
function receive({ id, visit, tableName, rest }: Omit<KeptRest, "isOver">): boolean {
  if (!rest) return true;
  const outcome = takeOverActions.joinRest(visit, id, rest);
  if (outcome === "over" && isRestToSettle(rest)) return tableRests.put({ id, visit, tableName, rest, isOver: true });
  return outcome !== "later";
}

/** Takes in what the server answered. True when there is more to tell it now. */
function hear(answer: unknown): boolean {
  const { takenOver, yours, rests } = asRecord(asRecord(answer).data);
  handledElsewhere.clear();
  const lost = leaveTables(
    asList(takenOver)
      .map(asRecord)
      .map(({ sessionId, by, session, handled }) => {
        const known = session as TableSession;
        for (const lineId of asTexts(handled))
          handledElsewhere.set(lineId, known.items.find(({ id }) => id === lineId)?.quantity ?? 0);
        return { visit: String(sessionId), by: asText(by) ?? "", session: known };
      }),
  );
  const taken = asList(yours)
    .map(asRecord)
    .filter(
      ({ tableName, session }) => takeOverActions.takeSession(String(tableName), session as TableSession) !== null,
    );
  const received = asList(rests)
    .map(asRecord)
    .flatMap(({ id, sessionId, tableName, rest }) => {
      const kept = {
        id: String(id),
        visit: String(sessionId),
        tableName: String(tableName),
        rest: (rest ?? null) as TableRest | null,
      };

      return receive(kept) ? [kept.id] : [];
    });

  if (received.length > 0) note({ received: [...new Set([...readNotes().received, ...received])] });
  return lost + taken.length + received.length > 0;
}

async function tellOnce(isAsked: boolean): Promise<boolean> {
  const restaurantId = signedInRestaurant();
  // Nothing is told during training: the other tills would take the practice tables for real ones.
  if (!restaurantId || trainingModeStore.getState().isTraining || !(await askAdditions())) return false;

  const changed = changedTables();
  const known = openSessions().flatMap(visitsOf);
  const notes = readNotes();
  const closed = notes.told.filter((visit) => !known.includes(visit));
  const givenUp = tableRests.read().filter(({ isOver }) => !isOver);
  const isNews = changed.length + closed.length + givenUp.length + notes.received.length > 0;
  if (!isNews && !isAsked && !isFirst) return false;

  const revision = Math.max(Date.now(), notes.revision + 1);
  // Noted before the server is told: if a table is closed while the call is under way, the server must still be told to
  // forget it.
  note({ revision, ...(changed.length > 0 ? { told: [...new Set([...known, ...closed])] } : {}) });
  const { data } = await getClient().put<unknown>(OPEN_TABLES_PATH, {
    deviceId: getDeviceId(),
    revision,
    tables: changed.map(({ session }) => ({
      ...tableSummary(session),
      tableId: session.tableId,
      tableName: tableNameOf(session.tableId) ?? "",
      revision,
      left: tableDue(session),
      session,
    })),
    closed,
    known,
    givenUp: givenUp.map(({ id, visit, tableName, rest }) => ({ id, sessionId: visit, tableName, rest })),
    received: notes.received,
  });

  if (signedInRestaurant() !== restaurantId) return false;

  isFirst = false;
  for (const table of changed) told.set(visitOf(table.session), table);
  for (const visit of closed) told.delete(visit);
  for (const { id } of givenUp) tableRests.drop(id);
  const later = readNotes();

  if (closed.length + notes.received.length > 0) {
    note({
      told: later.told.filter((visit) => !closed.includes(visit)),
      received: later.received.filter((id) => !notes.received.includes(id)),
    });
  }

  return hear(data);
}

/** False: no answer came. */
async function tellAll(isAsked: boolean): Promise<boolean> {
  isLeftOpen = false;

  try {
    // The answer may change the tables here, and then the server is told again. The limit keeps two tills from
    // answering each other for ever.
    for (let round = 0, isMore = true; isMore && round < 5; round += 1) isMore = await tellOnce(isAsked && round === 0);
  } catch (error) {
    isLeftOpen = true;
    if (readFailure(error).kind === "unanswered") return false;
    reportError("tables:tellTables", error);
  }

  return true;
}

let latest: Promise<boolean> = Promise.resolve(true);

/**
 * Tells the server what has changed at the tables, one call after the other. `isAsked`: it may have something to say by
 * itself. Gives whether it has answered. Never fails.
 */
export function tellTables({ isAsked = false } = {}): Promise<boolean> {
  latest = latest.then(() => tellAll(isAsked));
  return latest;
}

/** Asks the server what has become of the tables here, and gives whether it has answered in this time. */
export const askForTables = (longestMs: number): Promise<boolean> =>
  Promise.race([tellTables({ isAsked: true }), wait(longestMs).then(() => false)]);

/** Tables that were lost together with money that a guest had just given here. */
const passedOn = new Set<string>();

/**
 * Before money is taken: whether this till still has the table, as far as the server can be asked. "passed on": it has
 * not, and what the guest has given counts at the other till.
 */
export async function isStillServedHere(tableId: string): Promise<boolean | "passed on"> {
  passedOn.delete(tableId);
  if (ConnectionStore.getState().isServerReachable) await askForTables(LONGEST_ASKED_MS);
  if (tableStore.getState().sessions[tableId]) return true;
  return isPassedOn(tableId) && "passed on";
}

/** Since the payment began that asked `isStillServedHere`. */
export const isPassedOn = (tableId: string): boolean => passedOn.has(tableId);

let isRunning = false;

/** Tells the tables now and whenever they have been left alone for a moment: a tap only starts that wait anew. */
export function startTellingTables(): () => void {
  if (isRunning) return () => undefined;

  isRunning = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = tableStore.subscribe((state, before) => {
    if (state.sessions === before.sessions) return;
    clearTimeout(timer);
    timer = setTimeout(() => void tellTables(), QUIET_MS);
  });

  void tellTables({ isAsked: true });

  return () => {
    unsubscribe();
    clearTimeout(timer);
    isRunning = false;
  };
}
