/** Stands in the error of a printer that may have got the ticket: it may lie there although nothing says so. */
export const PRINT_MAYBE_SENT = "PRINT_MAYBE_SENT";

const MARK = new RegExp(` ?\\(?${PRINT_MAYBE_SENT}\\)?`, "g");

/** What a person reads of a printer's error: without the mark that is there for the till. */
export const readablePrinterText = (text: string): string => text.replace(MARK, "").trim() || text;
