import { getTaxIdLabel } from "@/core/business/taxContext";
import type { RestaurantInfo } from "@/core/session/user";
import { currencySymbol, tr } from "@/i18n";
import { RECEIPT_LAYOUT_DEFAULTS, type ReceiptCustomization } from "@/settings/receipts/layouts";
import { plainAmount } from "../templates/shared";

/* A plain browser reaches no receipt printer: it prints these pages through its own dialogue, on the paper's width. */

export type ReceiptLayout = Partial<ReceiptCustomization> | null | undefined;

export const receiptLayout = (layout: ReceiptLayout): ReceiptCustomization => ({
  ...RECEIPT_LAYOUT_DEFAULTS,
  ...layout,
});

const REFERENCES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

export const escapeHtml = (text: unknown): string =>
  String(text ?? "").replace(/[&<>"']/g, (character) => REFERENCES[character] ?? character);

export const htmlTextLines = (text: string | null | undefined): string =>
  (text ?? "")
    .split(/\r?\n/)
    .map((line) => escapeHtml(line.trim()))
    .filter(Boolean)
    .join("<br>");

export const htmlAmount = (amount: unknown): string => plainAmount(amount) + escapeHtml(currencySymbol());

export const SEPARATOR = '<div class="separator"></div>';

/** A centred line; `classes` gives its size and weight. An empty one is left out. */
export const htmlLine = (classes: string, html: string): string =>
  html ? `<div class="center ${classes}">${html}</div>` : "";

/** Both sides are HTML already. */
export const htmlRow = (label: string, value: string, classes = ""): string =>
  `<tr class="${classes}"><td>${label}</td><td class="amount">${value}</td></tr>`;

export const htmlTable = (...rows: string[]): string => (rows.some(Boolean) ? `<table>${rows.join("")}</table>` : "");

const PAPERS = {
  "58": { width: 58, margin: 3, logo: [42, 18] },
  "80": { width: 80, margin: 4, logo: [52, 24] },
} as const;

const paperOf = (layout: ReceiptLayout) => PAPERS[layout?.paperWidth === "58" ? "58" : "80"];

function styles(layout: ReceiptLayout): string {
  const { width, margin, logo } = paperOf(layout);

  return `
* { box-sizing: border-box; }
body { font-family: ui-monospace, "DejaVu Sans Mono", Menlo, Consolas, monospace; font-size: 12px; line-height: 1.28; max-width: ${width}mm; margin: 0 auto; padding: ${margin}mm; color: #000; background: #fff; }
table { width: 100%; border-collapse: collapse; }
td { padding: 2px 0; border-bottom: 1px solid #ddd; vertical-align: top; }
td:first-child { overflow-wrap: anywhere; }
.amount { text-align: right; font-weight: 700; white-space: nowrap; padding-left: 2mm; }
.center { text-align: center; overflow-wrap: anywhere; }
.separator { border-top: 1px dashed #aaa; margin: 6px 0; }
.logo { display: block; margin: 0 auto 4px; max-width: ${logo[0]}mm; max-height: ${logo[1]}mm; object-fit: contain; }
.item { break-inside: avoid; padding: 3px 0; }
.item-line { display: flex; gap: 2mm; }
.item-line > :first-child { flex: 1; min-width: 0; overflow-wrap: anywhere; }
.item-line > .amount { padding-left: 0; }
.details { font-size: 11px; color: #444; padding-left: 3mm; }
.group { font-size: 10px; text-transform: uppercase; color: #666; }
.kitchen { font-weight: 700; }
.kitchen .details { font-size: inherit; color: #000; }
.framed { border: 2px solid #000; padding: 3px; margin: 4px 0; }
.dashed { border: 1px dashed #000; padding: 3px; font-weight: 700; }
.bold { font-weight: 700; }
.heavy { font-weight: 900; }
.muted { color: #444; }
.light { color: #666; }
.gap { margin-top: 4px; }
${[9, 10, 11, 12, 14, 15, 16, 18, 20, 22].map((size) => `.s${size} { font-size: ${size}px; }`).join("\n")}
tr.total td { font-size: 16px; font-weight: 700; border-bottom: 0; }
tr.total .amount { font-size: 18px; }
tr.strong td { font-weight: 700; }
@page { margin: 0; }
@media print { body { width: ${width}mm; padding: ${Math.max(2, margin - 1)}mm; } }`;
}

export const receiptHtmlDocument = (body: string, layout?: ReceiptLayout): string =>
  `<!doctype html><html lang="fr"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Ticket</title><style>${styles(layout)}</style></head><body data-paper="${paperOf(layout).width}">${body}</body></html>`;

const MM_PER_PIXEL = 25.4 / 96;

/**
 * Makes the printed page as long as the receipt. To be called once the document is laid out, before it is printed:
 * browsers know no page of a fixed width and a free height, and would take a sheet of office paper.
 */
export function fitPageToContent(page: Document): void {
  const { body } = page;
  const width = `${body.dataset.paper ?? "80"}mm`;
  // A hidden frame has no width of its own: the text would be measured one word a line.
  body.style.width = width;
  const height = Math.ceil(body.scrollHeight * MM_PER_PIXEL) + 2;
  body.style.width = "";
  const rule = page.createElement("style");
  rule.textContent = `@page { size: ${width} ${height}mm; }`;
  page.head.append(rule);
}

/** The address of the image goes into the page as it is, so it must be nothing else. */
const LOGO_ADDRESS = /^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/;

export function receiptHtmlHeader(restaurant: RestaurantInfo | null | undefined, customization: ReceiptLayout): string {
  const layout = receiptLayout(customization);
  const title = layout.headerTitle || restaurant?.name || "";
  const logo =
    layout.showLogo && layout.logoDataUrl && LOGO_ADDRESS.test(layout.logoDataUrl)
      ? `<img class="logo" src="${layout.logoDataUrl}" alt="">`
      : "";
  const lines = [
    layout.headerSubtitle,
    layout.showAddress && restaurant?.address,
    layout.showPhone && restaurant?.phone && `Tel: ${restaurant.phone}`,
    layout.showSiret && restaurant?.siret && `SIRET: ${restaurant.siret}`,
    layout.showTvaNumber && restaurant?.tvaNumber && `${tr(getTaxIdLabel())}: ${restaurant.tvaNumber}`,
  ].flatMap((line) => (line ? [escapeHtml(line)] : []));

  if (!logo && !title && lines.length === 0) return "";

  const heading = title ? [`<span class="bold s16">${escapeHtml(title)}</span>`] : [];
  return `<div class="center">${logo}${[...heading, ...lines].join("<br>")}</div>${SEPARATOR}`;
}

export function receiptHtmlFooter(customization: ReceiptLayout): string {
  const { legalNote, footerMessage, showPoweredBy } = receiptLayout(customization);

  return [
    SEPARATOR,
    // Where the owner has written nothing else, they are the till's own words.
    htmlLine("s10 muted", htmlTextLines(tr(legalNote))),
    htmlLine("s11 muted gap", htmlTextLines(tr(footerMessage))),
    showPoweredBy ? htmlLine("s9 light", "Powered by VARNO") : "",
  ].join("");
}
