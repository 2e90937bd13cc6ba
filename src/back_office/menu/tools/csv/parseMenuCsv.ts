import Papa from "papaparse";
import { parsePrice } from "@/back_office/shared/catalogue/prices";
import { foldText } from "@/core/lib/text";
import { tr } from "@/i18n";

export interface CsvMenuRow {
  category: string;
  name: string;
  description: string;
  price: number;
  /** None where the file names none: see `rowVatRates`. */
  vatRate?: number;
}

const NAMES = ["nom", "name", "produit", "article"];
/** What guests pay: before it, a sheet often has what the restaurant pays, or the price without VAT. */
const PRICES = [/^(price|tarif)$|^(?!.*(achat|revient|hors.tax|(^|[^a-z])h\.?t(?![a-z]))).*prix/, /prix/];

/** Where each column stands, whatever they are called and in whatever order they come. */
function columnsOf(header: readonly string[]) {
  const names = header.map((name) => foldText(name).trim());
  const find = (matches: (name: string) => boolean) => names.findIndex(matches);

  return {
    name: find((name) => NAMES.includes(name)),
    price: PRICES.map((price) => find((name) => price.test(name))).find((column) => column >= 0) ?? -1,
    category: find((name) => name.includes("categ")),
    description: find((name) => name.includes("desc")),
    vat: find((name) => name.includes("tva") || name.includes("vat")),
  };
}

function delimiterOf(text: string): string {
  const header = text.slice(0, text.indexOf("\n"));
  return [";", "\t"].find((delimiter) => header.includes(delimiter)) ?? ",";
}

/**
 * The cells of each line. One stray quotation mark would take all lines up to the next one for a single cell: then each
 * line is read by itself, and the marks of those that have too many or too few count for nothing.
 */
function readLines(text: string): string[][] {
  const delimiter = delimiterOf(text);
  const parse = (part: string) => Papa.parse<string[]>(part, { delimiter, skipEmptyLines: true });
  const whole = parse(text);
  if (whole.errors.length === 0) return whole.data;

  return text.split(/\r\n|\n|\r/).flatMap((line) => {
    const { data, errors } = parse(line);
    return errors.length === 0 ? data : [line.replaceAll('"', "").split(delimiter)];
  });
}

/**
 * The products of a spreadsheet saved as text. Lines with a price or a VAT rate that cannot be read are counted and
 * left out.
 */
export function parseMenuCsv(text: string): { rows: CsvMenuRow[]; skipped: number } {
  const [header = [], ...lines] = readLines(text.trim());
  const columns = columnsOf(header);
  const rows: CsvMenuRow[] = [];
  let skipped = 0;
  if (columns.name < 0 || columns.price < 0) return { rows, skipped };

  for (const line of lines) {
    const cell = (column: number) => line[column]?.trim() ?? "";
    const name = cell(columns.name);
    if (name === "") continue;

    const price = parsePrice(cell(columns.price));
    const vat = cell(columns.vat);
    const vatRate = vat === "" ? undefined : parsePrice(vat);
    if (price >= 0 && (vatRate === undefined || (vatRate >= 0 && vatRate <= 100)))
      rows.push({
        category: cell(columns.category) || tr("Sans categorie"),
        name,
        description: cell(columns.description),
        price,
        ...(vatRate === undefined ? {} : { vatRate }),
      });
    else skipped += 1;
  }

  return { rows, skipped };
}

/** Spreadsheets save their texts in one of two ways; only one of them can be told by what it is not. */
export function decodeText(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}
