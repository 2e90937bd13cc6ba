import type Database from "libsql";

/** A row as the data file gives it: whoever reads a column says what it is. */
export type Row = Record<string, unknown>;

/**
 * Many short rows, each a list of its columns. They come as one text: handed over row by row, fifty thousand take twice
 * as long as their reading. `rest` is what follows the columns.
 */
export const manyRows = <T extends readonly unknown[]>(
  db: Database.Database,
  columns: string,
  rest: string,
  ...values: readonly unknown[]
): T[] =>
  JSON.parse(
    String((db.prepare(`SELECT json_group_array(json_array(${columns})) AS rows ${rest}`).get(...values) as Row).rows),
  ) as T[];
