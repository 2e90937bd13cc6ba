/**
 * What a table sends to the kitchen, from the press until the kitchen has begun: one list on the device, so that the
 * next page, or another window, goes on with it. `docs/kitchen.md` shows the whole way.
 */
import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { signedInRestaurant } from "@/core/session/authStore";
import { floorPlan } from "@/tables/floor/floorPlan";
import { keepTableWhile } from "@/tables/otherTills/tellTables";
import { isChangePressed } from "@/tables/rules/lines";
import { visitOf } from "@/tables/rules/sessions";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { buildKitchenIdempotencyKey } from "./kitchenSendKey";

/** The lines of a table that go to the kitchen together. */
export interface TableSendRequest {
  tableId: string;
  tableName: string;
  restaurantId: string;
  items: readonly TableLine[];
  customer?: TableSession["customer"];
  kitchenNote?: string | null;
}

/** What the till may do with a send at each step. */
const SEND_STEPS = {
  /** Somebody has pressed. It goes out as the table is by then. */
  waiting: { goesOn: true, holdsTable: true },
  /** The server may have it: it goes out again as it was, under the same key. */
  posted: { goesOn: true, holdsTable: true },
  /** The server has the order. The kitchen is still to begin. */
  ordered: { goesOn: true, holdsTable: false },
  /** The till was off: a waiter says whether it still goes out. The server may have it all the same. */
  left: { goesOn: false, holdsTable: false },
  /** The server said no: its dishes stay on the table, and nobody cooks them. */
  refused: { goesOn: false, holdsTable: false },
} satisfies Record<
  string,
  {
    /** The till ends it by itself, and no other one takes the table meanwhile. */
    goesOn: boolean;
    /** The table may have ordered more than it shows: nobody pays or moves it. */
    holdsTable: boolean;
  }
>;

interface SentLines {
  tableId: string;
  restaurantId: string;
  items: readonly TableLine[];
}

/** Told until somebody has read it. `isChange`: not the dish was refused, but what was changed of it. */
export interface RefusedSend extends SentLines {
  step: "refused";
  failure: string;
  isChange?: true;
}

interface Sent extends TableSendRequest {
  /** The visit of its guests, who may sit elsewhere by the time of the answer. */
  visitId: string;
  /** The same lines as they were when somebody last pressed for them: more may have been said of a dish. */
  pressed: readonly TableLine[];
  /** When a page of this till last waited for its answer. */
  awaitedAt: number;
  /** The device had lost it, and its copy may be a moment old: its ticket may be out. */
  isDoubted?: boolean;
}

export type OpenSend = Sent & ({ step: "waiting" | "posted" } | { step: "ordered"; orderId: string });
/** `failure`: until the waiter has read it. */
export type LeftSend = Sent & { step: "left"; failure?: string };
export type TableSend = OpenSend | LeftSend | RefusedSend;

const isTableSend = (value: unknown): value is TableSend =>
  isRecord(value) && typeof value.step === "string" && value.step in SEND_STEPS && Array.isArray(value.items);

export const keyOf = ({ tableId, items }: Pick<SentLines, "tableId" | "items">): string =>
  buildKitchenIdempotencyKey(tableId, items);

export const tableSends = storedRecords("caisse_table_sends", isTableSend, keyOf, {
  doubted: (send) => (send.step === "refused" ? send : { ...send, isDoubted: true }),
});

/** The table where these lines, or the guests who ordered them, are now: it may have moved since they were sent. */
export function tableOf({ tableId, items, ...sent }: Pick<SentLines, "tableId" | "items"> | Sent): string {
  const ids = new Set(items.map(({ id }) => id));
  const sessions = Object.values(tableStore.getState().sessions);
  const session =
    sessions.find((open) => open.items.some(({ id }) => ids.has(id))) ??
    sessions.find((open) => "visitId" in sent && visitOf(open) === sent.visitId);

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

const isOpen = (send: TableSend): send is OpenSend => SEND_STEPS[send.step].goesOn;

/** What the till still does by itself for this restaurant's tables. */
export const openSends = (): OpenSend[] =>
  tableSends
    .read()
    .filter(isOpen)
    .filter(({ restaurantId }) => restaurantId === signedInRestaurant());

export const openSendsOf = (guests: string): OpenSend[] =>
  openSends().filter((send) => guestsAt(tableOf(send)) === guests);

/** What they have from before the till was off. */
export const leftSendsOf = (guests: string): LeftSend[] =>
  tableSends.read().filter((send) => send.step === "left" && guestsAt(tableOf(send)) === guests) as LeftSend[];

/** Whether the server may have, or get, an order of these guests that their table does not show yet. */
export const isTableHeld = (guests: string): boolean =>
  openSendsOf(guests).some(({ step }) => SEND_STEPS[step].holdsTable);

/** How many units of each line are on their way. */
function countOpenUnits(): Readonly<Record<string, number>> {
  const units: Record<string, number> = {};
  for (const { step, items } of tableSends.read())
    if (SEND_STEPS[step].holdsTable) for (const { id, quantity } of items) units[id] = (units[id] ?? 0) + quantity;
  return units;
}

export const openUnits = (lineId: string): number => countOpenUnits()[lineId] ?? 0;

/** The same for what is on the screen. */
export const openUnitsStore = createStore(countOpenUnits);
tableSends.watch(() => openUnitsStore.setState(countOpenUnits(), true));

/** The tables with changes of sent dishes that somebody has pressed for, and that got no answer. */
export const tablesWithPressedChanges = (): string[] =>
  Object.values(tableStore.getState().sessions)
    .filter(({ items }) => items.some(isChangePressed))
    .map(({ tableId }) => tableId);

/** Whether something of the tables is still to be done in the kitchen, or to be told to a waiter. */
export const hasOpenTableSends = (): boolean => tableSends.read().length > 0 || tablesWithPressedChanges().length > 0;

// Whether the kitchen has these dishes is known once the send has ended: another till would order them anew. Of changes
// that still go out from here, it may know nothing.
keepTableWhile(
  (tableId) =>
    tableSends.read().some((send) => isOpen(send) && floorPlan.currentFloorId(tableOf(send)) === tableId) ||
    tablesWithPressedChanges().includes(tableId),
);
