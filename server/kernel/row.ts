/** A row as the data file gives it: whoever reads a column says what it is. */
export type Row = Record<string, unknown>;
