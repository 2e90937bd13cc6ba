/** So much can be said to the kitchen of a whole order. */
export const KITCHEN_NOTE_LENGTH = 200;

const TABLE_NOTE = /^Table ([^—\r\n]+)(?:—\s*)?/;

const FORMER_ORDERS = /\s*\(#([^()]+)\)\s*$/;

interface TableNote {
  tableName: string | undefined;
  /** The numbers of what the same guests had ordered before, here or at another table. */
  formerOrders: readonly string[];
  rest: string;
}

/**
 * "Table 12 — sans oignons": an order of a table begins its kitchen note with the table's name. "Table 12 (#4)": its
 * guests have order 4 too, which may name the table where they sat before.
 */
export function readTableNote(note: string | null | undefined): TableNote {
  const match = TABLE_NOTE.exec(note ?? "");
  const named = match?.[1] ?? "";

  return {
    tableName: named.replace(FORMER_ORDERS, "").trim() || undefined,
    formerOrders: FORMER_ORDERS.exec(named)?.[1]?.split(", #") ?? [],
    rest: (note ?? "").slice(match?.[0].length ?? 0).trim(),
  };
}

/** A plan may call its tables "Table 3" itself. */
const bareName = (tableName: string): string =>
  tableName
    .trim()
    .replace(/^table\s+/i, "")
    .replace(/\s*—\s*/g, " - ");

/** The same for a table on the plan and in a note. */
export const tableKey = (tableName: string): string => bareName(tableName).toLowerCase();

/**
 * What was said of a table's dishes, behind the table's name: every server keeps that text, and every till reads it
 * back.
 */
export function tableNote(tableName: string, said: string, formerOrders: readonly string[] = []): string {
  const former = formerOrders.length > 0 ? ` (#${formerOrders.join(", #")})` : "";
  return `Table ${bareName(tableName)}${former}${said && ` — ${said}`}`;
}

/** The same note for dishes that go to another table. */
export const noteForTable = (note: string | undefined, tableName: string): string =>
  tableNote(tableName, readTableNote(note).rest);
