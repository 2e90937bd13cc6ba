const TABLE_NOTE = /^Table ([^—\r\n]+)(?:—\s*)?/;

/** "Table 12 — sans oignons": an order of a table begins its kitchen note with the table's name. */
export function readTableNote(note: string | null | undefined): { tableName: string | undefined; rest: string } {
  const match = TABLE_NOTE.exec(note ?? "");
  return { tableName: match?.[1]?.trim() || undefined, rest: (note ?? "").slice(match?.[0].length ?? 0).trim() };
}

/** The same note for dishes that go to another table. */
export function noteForTable(note: string | undefined, tableName: string): string {
  const { rest } = readTableNote(note);
  return `Table ${tableName}${rest && ` — ${rest}`}`;
}
