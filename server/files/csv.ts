import { spreadsheetText } from "@/core/lib/spreadsheetText";

type Cell = string | number | null | undefined;

const csvCell = (value: Cell): string => {
  const text = typeof value === "number" ? String(value).replace(".", ",") : spreadsheetText(value ?? "");
  return /[";\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** Semicolons, decimal commas and the mark that says UTF-8: what a French spreadsheet opens with a double click. */
export function csv(rows: Iterable<readonly Cell[]>): string {
  const lines: string[] = [];
  for (const row of rows) lines.push(row.map(csvCell).join(";"));
  return `\uFEFF${lines.join("\r\n")}`;
}
