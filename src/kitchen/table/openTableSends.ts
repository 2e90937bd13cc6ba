import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { keepTableWhile } from "@/tables/otherTills/tellTables";
import { isChangePressed } from "@/tables/rules/lines";
import { visitOf } from "@/tables/rules/sessions";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { buildKitchenIdempotencyKey } from "./kitchenSendKey";

/** The lines of a table that go to the kitchen together. */
export interface TableSendRequest {
  tableId: string;
  /** The visit of its guests, who may sit elsewhere by the time of the answer. */
  visitId?: string;
  tableName: string;
  restaurantId: string;
  items: readonly TableLine[];
  /** The same lines as they were when somebody last pressed for them: more may have been said of a dish. */
  pressed?: readonly TableLine[];
  customer?: TableSession["customer"];
  kitchenNote?: string | null;
  /** The server's order, once there is one: what is left is to have the kitchen begin. */
  orderId?: string;
  /** The device had lost it, and its copy may be a moment old: its ticket may be out. */
  isDoubted?: boolean;
  /** It waits for an earlier one, and was never posted: the server cannot have it. */
  isUntried?: boolean;
  /** When a page of this till last waited for its answer. */
  awaitedAt?: number;
}

export type SentFrom = Pick<TableSendRequest, "tableId" | "visitId" | "items">;

/** The table where these lines, or the guests who ordered them, are now: it may have moved since they were sent. */
export function tableOf({ tableId, visitId, items }: SentFrom): string {
  const ids = new Set(items.map(({ id }) => id));
  const sessions = Object.values(tableStore.getState().sessions);
  const session =
    sessions.find((open) => open.items.some(({ id }) => ids.has(id))) ??
    sessions.find((open) => visitOf(open) === visitId);

  return session?.tableId ?? tableId;
}

/**
 * Whose sends wait for each other: those of the same guests. A table would not do, because they may change to another
 * one before the answer comes.
 */
export function guestsAt(tableId: string): string {
  const session = tableStore.getState().sessions[tableId];
  return session ? visitOf(session) : tableId;
}

/** What a table has by now. */
export const linesOf = (tableId: string): readonly TableLine[] => tableStore.getState().sessions[tableId]?.items ?? [];

interface OpenSend extends TableSendRequest {
  /** Zero once nobody waits for its answer any more. */
  startedAt: number;
}

/** Longer than all attempts of a send take: the page that made it has gone away. */
const LONGEST_SEND_MS = 60_000;

const isOpenSend = (value: unknown): value is OpenSend =>
  isRecord(value) &&
  typeof value.tableId === "string" &&
  typeof value.startedAt === "number" &&
  Array.isArray(value.items);

export const keyOf = ({ tableId, items }: TableSendRequest) => buildKitchenIdempotencyKey(tableId, items);
export const openSends = storedRecords("caisse_open_table_sends", isOpenSend, keyOf, {
  doubted: (send) => ({ ...send, isDoubted: true }),
});

export const REFUSED_SENDS_KEY = keptKey("caisse_refused_table_sends");

/** The tables with changes of sent dishes that somebody has pressed for, and that got no answer. */
export const tablesWithPressedChanges = (): string[] =>
  Object.values(tableStore.getState().sessions)
    .filter(({ items }) => items.some(isChangePressed))
    .map(({ tableId }) => tableId);

/** Whether something of them is still to be done, or to be told. */
export const hasOpenTableSends = (): boolean =>
  openSends.read().length > 0 || storage.get(REFUSED_SENDS_KEY) !== null || tablesWithPressedChanges().length > 0;

/** Whether this send still waits for its answer, or its kitchen to begin. */
export const isTableSendOpen = (request: TableSendRequest): boolean =>
  openSends.read().some((send) => keyOf(send) === keyOf(request));

/** How many units of a line are in sends that still wait for their answer. */
export const openUnits = (lineId: string): number =>
  openSends
    .read()
    .flatMap(({ items }) => items)
    .reduce((sum, { id, quantity }) => (id === lineId ? sum + quantity : sum), 0);

// Whether the kitchen has these dishes is known once the send has ended: another till would order them anew. Of changes
// that still go out from here, it may know nothing.
keepTableWhile(
  (tableId) =>
    openSends.read().some((send) => tableStore.getState().currentFloorId(tableOf(send)) === tableId) ||
    tablesWithPressedChanges().includes(tableId),
);

const own = new Map<string, TableSendRequest>();

/** Writes down what is about to be sent: the kitchen gets it although the answer is lost, or the page. */
export function keepTableSend(request: TableSendRequest): void {
  own.set(keyOf(request), request);
  const now = Date.now();
  openSends.put({ ...request, startedAt: now, awaitedAt: now });
}

/** The server has answered. */
export function endTableSend(request: TableSendRequest): void {
  own.delete(keyOf(request));
  openSends.drop(keyOf(request));
}

/** No answer came: it is sent again, with the same key, once the server is there. */
export function leaveTableSend(request: TableSendRequest): void {
  own.delete(keyOf(request));
  openSends.put({ ...request, startedAt: 0, awaitedAt: Date.now() });
}

globalThis.addEventListener?.("pagehide", () => [...own.values()].forEach(leaveTableSend));

/** One from later than now was written before the clock was set back. */
const isWithoutPage = ({ startedAt }: OpenSend, now: number) => Math.abs(now - startedAt) > LONGEST_SEND_MS;

const sendsOfOthers = (restaurantId: string | undefined) =>
  openSends.read().filter((send) => send.restaurantId === restaurantId && !own.has(keyOf(send)));

/** What waits for another one comes after it. */
const inOrder = (sends: readonly OpenSend[]): TableSendRequest[] =>
  [false, true].flatMap((waits) =>
    sends
      .filter(({ isUntried }) => Boolean(isUntried) === waits)
      .map(({ startedAt: _startedAt, ...request }) => request),
  );

/** What this restaurant's tables still have to get to the kitchen, and nobody sends at this moment. */
export const abandonedTableSends = (restaurantId: string | undefined, now = Date.now()): TableSendRequest[] =>
  inOrder(sendsOfOthers(restaurantId).filter((send) => isWithoutPage(send, now)));

/**
 * The same for whoever keeps the other windows from sending: what is open was left behind, however young it is, as by
 * a till that lost its power and is switched on again. Only the kitchen's start may still be under way elsewhere.
 */
export const unansweredTableSends = (restaurantId: string | undefined, now = Date.now()): TableSendRequest[] =>
  inOrder(sendsOfOthers(restaurantId).filter((send) => !send.orderId || isWithoutPage(send, now)));
