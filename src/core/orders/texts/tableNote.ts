const TABLE_NOTE = /^Table ([^—\r\n]+)(?:—\s*)?/;

/** "Table 12 — sans oignons": an order of a table begins its kitchen note with the table's name. */
export function readTableNote(note: string | null | undefined): { tableName: string | undefined; rest: string } {
  const match = TABLE_NOTE.exec(note ?? "");
  return { tableName: match?.[1]?.trim() || undefined, rest: (note ?? "").slice(match?.[0].length ?? 0).trim() };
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
export const tableNote = (tableName: string, said: string): string =>
  `Table ${bareName(tableName)}${said && ` — ${said}`}`;

/** The same note for dishes that go to another table. */
export const noteForTable = (note: string | undefined, tableName: string): string =>
  tableNote(tableName, readTableNote(note).rest);
