/** So much can be said to the kitchen of a whole order. */
export const KITCHEN_NOTE_LENGTH = 200;

const TABLE_NOTE = /^Table ([^—\r\n]+)(?:—\s*)?(?:\(#([^()]+)\)\s*)?/;

interface TableNote {
  tableName: string | undefined;
  /** The numbers of what the same guests had ordered before, here or at another table. */
  formerOrders: readonly string[];
  rest: string;
}

/**
 * "Table 12 — sans oignons": an order of a table begins its kitchen note with the table's name, which others read up to
 * the dash too. "Table 12 — (#4) sans oignons": its guests have order 4 too, which may name the table where they sat
 * before.
 */
export function readTableNote(note: string | null | undefined): TableNote {
  const match = TABLE_NOTE.exec(note ?? "");
  const [, named = "", numbers] = match ?? [];

  return {
    tableName: named.trim() || undefined,
    formerOrders: numbers?.split(", #") ?? [],
    rest: (note ?? "").slice(match?.[0].length ?? 0).trim(),
  };
}

/** For whatever says "table" itself: "3" and "Table 3" are both names that people give. */
export const bareTableName = (tableName: string): string => tableName.trim().replace(/^table\s+/i, "");

const nameInNote = (tableName: string): string => bareTableName(tableName).replace(/\s*—\s*/g, " - ");

/** The same for a table on the plan and in a note. */
export const tableKey = (tableName: string): string => nameInNote(tableName).toLowerCase();

/**
 * What was said of a table's dishes, behind the table's name: every server keeps that text, and every till reads it
 * back. The dash stands there without a remark too: a till whose plan has no such table knows by it that it is one, and
 * no word of a cashier ("Table pressée").
 */
export function tableNote(tableName: string, said: string, formerOrders: readonly string[] = []): string {
  const numbers = formerOrders.length > 0 ? `(#${formerOrders.join(", #")})` : "";
  const rest = [numbers, said].filter(Boolean).join(" ");
  return `Table ${nameInNote(tableName)} — ${rest}`.trim();
}

/** The same note for dishes that go to another table. */
export const noteForTable = (note: string | undefined, tableName: string): string =>
  tableNote(tableName, readTableNote(note).rest);
