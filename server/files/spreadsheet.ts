import { zip } from "./zip";

export type Cell = string | number | null;
export interface Sheet {
  name: string;
  rows: Iterable<readonly Cell[]>;
}

export const XLSX_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const MAIN = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";
const RELATIONS = "http://schemas.openxmlformats.org/package/2006/relationships";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const CONTENT = "application/vnd.openxmlformats-officedocument.spreadsheetml";

const ENTITIES: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
// A control character makes the whole file unreadable.
// oxlint-disable-next-line no-control-regex -- it is what has to be found
const UNFIT = /[&<>"\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;
const escapeXml = (text: string): string => text.replace(UNFIT, (letter) => ENTITIES[letter] ?? "");

/** 0 is A, 26 is AA. */
function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter;
}

/**
 * Without a mark, spreadsheet programs take away such spaces. On each of a million cells it would be a fifth of the
 * file.
 */
const SPACED = /^\s|\s\s|[\t\r\n]|\s$/;

/** Texts stand in the cell as texts: one that starts with "=" is never run as a formula. */
function cellXml(value: Cell, reference: string, isHeader: boolean): string {
  const style = isHeader ? ' s="1"' : "";
  if (value === null) return "";
  if (typeof value === "number") return `<c r="${reference}"${style}><v>${Number.isFinite(value) ? value : 0}</v></c>`;
  return `<c r="${reference}"${style} t="inlineStr"><is><t${SPACED.test(value) ? ' xml:space="preserve"' : ""}>${escapeXml(value)}</t></is></c>`;
}

const MAX_WIDTH = 60;
/** A tenth of a second of work, after which others are answered. */
const PART_LENGTH = 128 * 1024;

/** The columns are as wide as these rows need: nobody waits for the last of a hundred thousand. */
const LOOKED_AT = 500;

function* sheetXml({ rows }: Sheet): Generator<string> {
  const rest = rows[Symbol.iterator]();
  const first: Array<readonly Cell[]> = [];

  for (let row = rest.next(); !row.done; row = rest.next()) {
    first.push(row.value);
    if (first.length === LOOKED_AT) break;
  }

  const columns = first.reduce((most, row) => Math.max(most, row.length), 0);
  const widths = Array.from({ length: columns }, (_, column) =>
    Math.min(MAX_WIDTH, 2 + first.reduce((widest, row) => Math.max(widest, String(row[column] ?? "").length), 8)),
  );
  const cols = widths
    .map((width, column) => `<col min="${column + 1}" max="${column + 1}" width="${width}" customWidth="1"/>`)
    .join("");
  const names = widths.map((_, column) => columnName(column));
  const rowXml = (row: readonly Cell[], y: number) =>
    `<row r="${y + 1}">${row.map((value, x) => cellXml(value, `${names[x] ?? columnName(x)}${y + 1}`, y === 0)).join("")}</row>`;

  let part = `${HEAD}<worksheet xmlns="${MAIN}">${cols && `<cols>${cols}</cols>`}<sheetData>${first.map(rowXml).join("")}`;
  let y = first.length;

  for (let row = rest.next(); !row.done; row = rest.next()) {
    part += rowXml(row.value, y);
    y += 1;
    if (part.length < PART_LENGTH) continue;

    yield part;
    part = "";
  }

  yield `${part}</sheetData></worksheet>`;
}

/** Sheet names: 31 letters, without the signs that spreadsheets use in formulas, none twice. */
function sheetNames(sheets: readonly Sheet[]): string[] {
  const used = new Set<string>();

  return sheets.map(({ name }, index) => {
    const clean = name
      .replace(/[[\]:*?/\\]/g, " ")
      .replace(/^'+|'+$/g, "")
      .slice(0, 31)
      .trim();
    const free = clean === "" || used.has(clean.toLowerCase()) ? `${clean.slice(0, 26)} ${index + 1}`.trim() : clean;
    used.add(free.toLowerCase());
    return free;
  });
}

/** A spreadsheet file, piece by piece; the first row of each sheet is its heading. */
export function spreadsheet(sheets: readonly Sheet[]): Generator<Uint8Array> {
  const numbers = sheets.map((_, index) => index + 1);
  const names = sheetNames(sheets);

  return zip([
    {
      name: "[Content_Types].xml",
      content: `${HEAD}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="${CONTENT}.sheet.main+xml"/><Override PartName="/xl/styles.xml" ContentType="${CONTENT}.styles+xml"/>${numbers.map((n) => `<Override PartName="/xl/worksheets/sheet${n}.xml" ContentType="${CONTENT}.worksheet+xml"/>`).join("")}</Types>`,
    },
    {
      name: "_rels/.rels",
      content: `${HEAD}<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${OFFICE}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    },
    {
      name: "xl/workbook.xml",
      content: `${HEAD}<workbook xmlns="${MAIN}" xmlns:r="${OFFICE}"><sheets>${names.map((name, index) => `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`).join("")}</sheets></workbook>`,
    },
    {
      name: "xl/_rels/workbook.xml.rels",
      content: `${HEAD}<Relationships xmlns="${RELATIONS}">${numbers.map((n) => `<Relationship Id="rId${n}" Type="${OFFICE}/worksheet" Target="worksheets/sheet${n}.xml"/>`).join("")}<Relationship Id="rId${numbers.length + 1}" Type="${OFFICE}/styles" Target="styles.xml"/></Relationships>`,
    },
    {
      name: "xl/styles.xml",
      content: `${HEAD}<styleSheet xmlns="${MAIN}"><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="2"><xf xfId="0"/><xf xfId="0" fontId="1" applyFont="1"/></cellXfs></styleSheet>`,
    },
    ...sheets.map((sheet, index) => ({
      name: `xl/worksheets/sheet${index + 1}.xml`,
      content: Array.isArray(sheet.rows) ? [...sheetXml(sheet)].join("") : sheetXml(sheet),
    })),
  ]);
}
