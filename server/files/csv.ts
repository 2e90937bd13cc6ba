import { spreadsheetText } from "@/core/lib/spreadsheetText";

type Cell = string | number | null | undefined;

const csvCell = (value: Cell): string => {
  const text = typeof value === "number" ? String(value).replace(".", ",") : spreadsheetText(value ?? "");
  return /[";\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** Some ten milliseconds of work: whoever else asks something meanwhile waits for one part. */
const PART_LENGTH = 64 * 1024;

/** Semicolons, decimal commas and the mark that says UTF-8: what a French spreadsheet opens with a double click. */
export function* csv(rows: Iterable<readonly Cell[]>): Generator<string> {
  let part = "\uFEFF";
  let isFirst = true;

  for (const row of rows) {
    part += `${isFirst ? "" : "\r\n"}${row.map(csvCell).join(";")}`;
    isFirst = false;
    if (part.length < PART_LENGTH) continue;

    yield part;
    part = "";
  }

  yield part;
}

export const CSV_TYPE = "text/csv; charset=utf-8";
