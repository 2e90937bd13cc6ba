/*
 * Serves the fiscal records of a restaurant: grand total, journal check, day, month and year
 * closings, sales export and FEC. Periods and closing bodies are validated first, so a bad one
 * ends in a 400 before a closing or an export starts. Closings act through a Desk because they are
 * somebody's deed, while the reads go to the store with the restaurant's id. The last route reads
 * no records at all: it turns sheets sent by the till into an xlsx file.
 */
import { z } from "zod";
import { csv, CSV_TYPE } from "../../files/csv";
import { type Cell, type Sheet, spreadsheet, XLSX_TYPE } from "../../files/spreadsheet";
import { closeMonth, closeYear, listFiscalClosings } from "../../fiscal/closings";
import { fecFile } from "../../fiscal/fec";
import { grandTotal } from "../../fiscal/grandTotal";
import { verifyJournal } from "../../fiscal/journal";
import { salesRows } from "../../fiscal/salesExport";
import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { Download } from "../../kernel/reader";
import { kinds as sharedKinds } from "../../model";
import { Desk } from "../../orders/rights/desk";

const day = z.iso.date().optional();
/**
 * Either end may be missing, which leaves the period open on that side.
 */
const days = z.object({ from: day, to: day });

function daysOf({ query }: Pick<Call, "query">) {
  // An empty parameter, as a cleared date field sends it, is treated as absent; passed on as it
  // is, it would fail the date check.
  const asked = days.safeParse({ from: query.from || undefined, to: query.to || undefined });
  if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
  return asked.data;
}

/**
 * Not coerced: the year must arrive as a JSON number, and the string "2024" is refused.
 */
const year = z.int().min(2000).max(9999);
const SEES = { permission: ["view_reports", "fiscal_exports"] } as const;
const CLOSES = { permission: "close_cash_session" } as const;

/**
 * Sets the headers only, so the handler still returns the content itself. The name is put between
 * quotes as it is: callers must pass one without quotes or line breaks.
 */
const asFile = ({ reply }: Call, name: string, type: string) =>
  void reply.headers({ "content-type": type, "content-disposition": `attachment; filename="${name}"` });

const MAX_SHEETS_BYTES = 10 * 1024 * 1024;
/** A year of a busy restaurant, told order by order. */
const MAX_CELLS = 1_000_000;
/**
 * Booleans, undefined and nested objects are refused, since a cell holds text, a number or
 * nothing.
 */
const isCell = (value: unknown): value is Cell =>
  value === null || typeof value === "string" || typeof value === "number";
// Checked cell by cell by hand: a schema takes seconds for a million of them, in which no till is answered.
const sheet = z.object({
  name: z.string().max(200),
  rows: z.custom<Cell[][]>(
    (rows) => Array.isArray(rows) && rows.every((row) => Array.isArray(row) && row.length <= 200 && row.every(isCell)),
  ),
});
/**
 * Each row counts one more than its cells, so that empty rows weigh something too: 3 rows of 4
 * cells count 15, and 3 empty rows count 3.
 */
const sizeOf = (rows: readonly Cell[][]) => rows.reduce((cells, row) => cells + row.length + 1, 0);
/**
 * The limit holds for all sheets together, not for each. One sheet of 10,000 rows with 99 cells
 * counts exactly 1,000,000 and still passes; one more row is too many.
 */
const sheets = z
  .array(sheet)
  .min(1)
  .max(20)
  .refine(
    (all) => all.reduce((cells, { rows }) => cells + sizeOf(rows), 0) <= MAX_CELLS,
    "Ce tableau est trop grand : choisissez une période plus courte.",
  );

/** What the tax office and the accountant ask for. */
export const fiscalRoutes: RouteFamily = (api, context) => {
  const kinds = sharedKinds(context.store);

  api.get("/api/admin/fiscal/grand-total", { permission: ["view_reports", "close_cash_session"] }, (call) => ({
    grandTotal: grandTotal(context.store, call.restaurantId),
  }));

  api.waiting("GET", "/api/admin/fiscal/chain-status", SEES, (call) => verifyJournal(context.store, call.restaurantId));
  api.get("/api/admin/fiscal/z-closings", SEES, (call) => ({
    data: listFiscalClosings(context.store, call.restaurantId, "DAY"),
  }));
  api.get("/api/admin/fiscal/monthly-closings", SEES, (call) => ({
    data: listFiscalClosings(context.store, call.restaurantId, "MONTH"),
  }));

  api.post("/api/admin/fiscal/monthly-closing", CLOSES, (call) => {
    // Checked by hand instead of through the route's body option, so that the till gets a sentence
    // it can show. January is 1, and both fields are required.
    const asked = z.object({ year, month: z.int().min(1).max(12) }).safeParse(call.body);
    if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Choisissez le mois à clôturer.");
    return { closing: closeMonth(Desk.of(call, context, kinds), asked.data.year, asked.data.month) };
  });

  api.post("/api/admin/fiscal/annual-closing", CLOSES, (call) => {
    const asked = z.object({ year }).safeParse(call.body);
    if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Choisissez l'année à clôturer.");
    return { closing: closeYear(Desk.of(call, context, kinds), asked.data.year) };
  });

  api.longGet("/api/admin/fiscal/export", { permission: "fiscal_exports" }, (call) => {
    const rows = salesRows(context.store, call.restaurantId, daysOf(call));

    // Both formats are made from the same rows. Any format other than xlsx, including none, gives
    // the CSV.
    return call.query.format === "xlsx"
      ? new Download("ventes.xlsx", XLSX_TYPE, spreadsheet([{ name: "Ventes", rows }]))
      : new Download("ventes.csv", CSV_TYPE, csv(rows));
  });

  api.longGet("/api/admin/fiscal/fec", { permission: "fiscal_exports" }, (call) =>
    fecFile(context.store, call.restaurantId, daysOf(call), call.now),
  );

  // The till lays out its own sheets; only the file format is made here.
  const makeFile = api.question("spreadsheet", (asked: Sheet[]) =>
    Buffer.concat([...spreadsheet(asked)]).toString("base64"),
  );

  // Open to anybody because the content comes from the caller and nothing is read from the store.
  // The size limit covers the raw body, before the cells are counted.
  api.waiting(
    "POST",
    "/api/admin/exports/xlsx",
    { permission: "anybody", maxBytes: MAX_SHEETS_BYTES, body: z.object({ fileName: z.string().max(200), sheets }) },
    async (call) => {
      // The answer to the question is base64 text, so it is decoded here to send real bytes.
      const file = Buffer.from(await makeFile(call.body.sheets), "base64");
      // What is not an ASCII letter, a digit, an underscore, a dot or a hyphen becomes an
      // underscore: "Z été 12" gives Z__t__12.xlsx. This keeps the name valid inside the quoted
      // header. It runs after the file is made, so a failure there leaves the reply's headers
      // untouched.
      asFile(call, `${call.body.fileName.replace(/[^\w.-]/g, "_")}.xlsx`, XLSX_TYPE);
      return file;
    },
  );
};
