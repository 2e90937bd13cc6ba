import { isSameJson } from "@/core/lib/json";
import type { FloorDecor, FloorRoom, FloorTable, UnsentChanges } from "@/tables/store/floorData";
import type { TableData } from "@/tables/store/tableData";

/**
 * Changes of the shared plan that are on their way. An item carries the names of the fields that the server does not
 * know yet; whatever comes from there in the meantime leaves these fields alone. Pure.
 */

export type Floor = Pick<TableData, "rooms" | "tables" | "decor" | "currentRoomId">;

export interface FloorItems {
  rooms: FloorRoom;
  tables: FloorTable;
  decor: FloorDecor;
}
export type FloorKind = keyof FloorItems;
export type AnyItem = FloorRoom | FloorTable | FloorDecor;

/** Of each kind, what the server keeps and lets change. */
const SHARED_FIELDS: Readonly<Record<FloorKind, readonly string[]>> = {
  rooms: ["name", "order", "backgroundUrl", "canvasWidth", "zones"],
  tables: ["name", "seats", "x", "y", "width", "height", "rotation", "shape"],
  decor: ["x", "y", "width", "height", "rotation", "label", "points"],
};

/**
 * These two belong together: with x from one person and y from another, the table would stand where neither of them put
 * it.
 */
const PLACE = ["x", "y"];

type Fields = Readonly<Record<string, unknown>>;
const fieldsOf = (item: object): Fields => item as Fields;
const pick = (item: object, fields: readonly string[]): Fields =>
  Object.fromEntries(fields.map((field) => [field, fieldsOf(item)[field]]));

function withUnsent<T extends AnyItem>({ unsent: _before, ...item }: T, unsent: UnsentChanges): T {
  return (Object.keys(unsent).length > 0 ? { ...item, unsent } : item) as T;
}

export const unsentFields = (item: AnyItem): string[] => Object.keys(item.unsent ?? {});

/** The item changed, with a note of what the server must be told. */
export function edited<T extends AnyItem>(kind: FloorKind, item: T, changes: Partial<T>): T {
  const changed = SHARED_FIELDS[kind].filter(
    (field) => field in changes && !isSameJson(fieldsOf(changes)[field], fieldsOf(item)[field]),
  );
  const fields = PLACE.some((field) => changed.includes(field)) ? [...new Set([...changed, ...PLACE])] : changed;
  const unsent = Object.fromEntries(
    fields.map((field) => [field, item.unsent?.[field] ?? (kind === "tables" ? [fieldsOf(item)[field] ?? null] : [])]),
  );

  return withUnsent({ ...item, ...changes }, { ...item.unsent, ...unsent });
}

/** All that the server keeps of an item, to be told anew. */
export const allUnsent = <T extends AnyItem>(kind: FloorKind, item: T): T =>
  withUnsent(
    item,
    Object.fromEntries(
      SHARED_FIELDS[kind].filter((field) => fieldsOf(item)[field] !== undefined).map((field) => [field, []]),
    ),
  );

/** The item as the server has it, but for what was changed here since. */
export const fromServer = <T extends AnyItem>(item: T, server: Partial<T>): T => ({
  ...item,
  ...server,
  ...pick(item, unsentFields(item)),
});

/** The server's copy in place of the item, but for what was changed here since. */
export const keepingUnsent = <T extends AnyItem>(item: T | undefined, server: T): T =>
  item?.unsent ? withUnsent({ ...server, ...pick(item, unsentFields(item)) }, item.unsent) : server;

/** After the server took these values. What was changed again meanwhile is still to be sent. */
export function afterSent<T extends AnyItem>(kind: FloorKind, item: T, sent: Fields): T {
  const isAsSent = (field: string) => isSameJson(sent[field], fieldsOf(item)[field]);
  const left = Object.entries(item.unsent ?? {}).flatMap(([field, known]) => {
    if (!(field in sent)) return [[field, known] as const];
    const together = PLACE.includes(field) ? PLACE : [field];
    if (together.every(isAsSent)) return [];
    return [[field, kind === "tables" ? [sent[field] ?? null] : []] as const];
  });

  return withUnsent(item, Object.fromEntries(left));
}

/** After values were sent and nobody answered: the server may hold them. */
export function maybeSent(table: FloorTable, sent: Fields): FloorTable {
  const unsent = Object.entries(table.unsent ?? {}).map(
    ([field, known]) => [field, field in sent ? [...known, sent[field] ?? null] : known] as const,
  );

  return { ...withUnsent(table, Object.fromEntries(unsent)), pendingSync: true };
}

/** The table after somebody else changed it first. Their changes hold; ours of other fields go on. */
export function reconciled(table: FloorTable, server: FloorTable): { table: FloorTable; isGivenUp: boolean } {
  const isTheirs = ([field, known]: readonly [string, readonly unknown[]]) =>
    ![...known, fieldsOf(table)[field]].some((value) => isSameJson(value, fieldsOf(server)[field]));
  const entries = Object.entries(table.unsent ?? {});
  const theirs = entries.filter(isTheirs).map(([field]) => field);
  const givenUp = PLACE.some((field) => theirs.includes(field)) ? [...theirs, ...PLACE] : theirs;
  const left = entries
    .filter(([field]) => !givenUp.includes(field))
    .map(([field]) => [field, [fieldsOf(server)[field] ?? null]] as const);

  return { table: fromServer(withUnsent(table, Object.fromEntries(left)), server), isGivenUp: theirs.length > 0 };
}

/** Whether the news of a creation may be that of this item, made here and still without the server's id. */
export function createdAs(kind: FloorKind, item: AnyItem, news: Fields): boolean {
  const isOfKind = { tables: "seats" in item, decor: "type" in item, rooms: !("roomId" in item) }[kind];
  // It may have been moved or renamed since: the first value is the one that was sent.
  const asMade = (field: string) => item.unsent?.[field]?.[0] ?? fieldsOf(item)[field];
  const isAlike = (field: string, fallback: unknown) => isSameJson(news[field] ?? fallback, asMade(field));
  if (!isOfKind) return false;
  if (kind === "rooms") return isAlike("name", "") && isAlike("order", 0);

  return (
    isAlike("x", 0) &&
    isAlike("y", 0) &&
    (kind === "tables" ? isAlike("name", "") : (news.kind ?? "wall") === fieldsOf(item).type)
  );
}

const listOf = <K extends FloorKind>(floor: Floor, kind: K) => floor[kind] as unknown as ReadonlyArray<FloorItems[K]>;

export const itemOf = <K extends FloorKind>(floor: Floor, kind: K, id: string): FloorItems[K] | undefined =>
  listOf(floor, kind).find((item) => item.id === id);

/** The list of a kind with one item changed. */
export function withItem<K extends FloorKind>(
  floor: Floor,
  kind: K,
  id: string,
  update: (item: FloorItems[K]) => FloorItems[K],
): Partial<Floor> {
  return { [kind]: listOf(floor, kind).map((item) => (item.id === id ? update(item) : item)) };
}
