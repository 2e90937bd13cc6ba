import { twoDigits } from "@/core/lib/text";
import { keepLeftOut, leftOutName } from "@/core/orders/texts/leftOutName";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { serviceModeBadge } from "../../model/orderBadges";
import type { PrintItem, PrintOption, PrintPayload } from "../../model/printPayload";
import { formatReceiptTime } from "../receiptTimes";
import { kitchenChangeTitles, kitchenPaperTitles } from "../templates/kitchenTicket";

/** A line of a product label, as the label printer lays it out. */
export interface LabelLine {
  text: string;
  large: boolean;
  /** A further piece of a text that was too long for one line. */
  continuesPrevious?: true;
}

export type LabelPayload = Pick<
  PrintPayload,
  | "orderNumber"
  | "tableName"
  | "date"
  | "serviceLabel"
  | "items"
  | "kitchenNote"
  | "labelPerItem"
  | "isDuplicate"
  | "mayBeDuplicate"
  | "standsInFor"
  | "isKitchenCancellation"
  | "isKitchenModification"
  | "kitchenChangeKinds"
>;

const DOTS_PER_MM = 8;
export const LABEL_MM = { width: 54, height: 42 };
const SIDE_MARGIN_MM = 3;
const CHARACTER_DOTS = 16;
/** Left blank, at the head and the foot together. */
const BLANK_DOTS = 36;
const LABEL_LINE_DOTS = 28;
const LABEL_LARGE_LINE_DOTS = 64;

/** Characters per line, at normal size (1) or twice as wide (2). */
export const labelCharsPerLine = (scale: 1 | 2): number =>
  Math.max(1, Math.floor(((LABEL_MM.width - 2 * SIDE_MARGIN_MM) * DOTS_PER_MM) / (CHARACTER_DOTS * scale)));

const labelPrintableHeightDots = LABEL_MM.height * DOTS_PER_MM - BLANK_DOTS;
const heightOf = ({ large }: LabelLine) => (large ? LABEL_LARGE_LINE_DOTS : LABEL_LINE_DOTS);
const RULE = "-".repeat(labelCharsPerLine(1));

export function wrapLabelText(text: string, width: number): string[] {
  if (text.length <= width) return [text];

  const pieces: string[] = [];
  let piece = "";

  for (const word of text.split(" ")) {
    const longer = piece ? `${piece} ${word}` : word;
    if (longer.length > width && piece) {
      pieces.push(piece);
      piece = word;
    } else piece = longer;
    for (; piece.length > width; piece = piece.slice(width)) pieces.push(piece.slice(0, width));
  }

  return piece ? [...pieces, piece] : pieces;
}

const labelLine = (text: string, large = false): LabelLine[] =>
  wrapLabelText(keepLeftOut(text), labelCharsPerLine(large ? 2 : 1)).map((piece, index) => ({
    text: piece.replaceAll("\u00a0", " "),
    large,
    ...(index > 0 ? { continuesPrevious: true } : {}),
  }));

function formatLabelDate(iso: string): string {
  const date = new Date(iso);
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)} ${formatReceiptTime(date)}`;
}

const numberOf = ({ orderNumber, items }: LabelPayload): string =>
  orderNumber || [...new Set(items.flatMap((item) => item.orderNumber ?? []))].join(", ");
const tableOf = ({ tableName }: LabelPayload) => (tableName?.trim() ? `TABLE ${bareTableName(tableName)}` : "");

/** Large on top: the number, or the table of what has none. */
const labelTitle = (payload: LabelPayload) =>
  numberOf(payload) ? `N° ${numberOf(payload)}` : tableOf(payload) || "N° ";

/** The table, when it is not on top, and how it is served. Who sits at a table eats there: no line is spent on that. */
function placeDetails(payload: LabelPayload): { table: string; service: string } {
  const service = payload.serviceLabel?.trim() ?? "";
  const table = numberOf(payload) ? tableOf(payload) : "";
  return { table, service: table && service === serviceModeBadge().label ? "" : service };
}

function labelHeaderLines(payload: LabelPayload): LabelLine[] {
  const { table, service } = placeDetails(payload);
  const details = [table, formatLabelDate(payload.date), service].filter(Boolean).join(" · ");
  // Else a cancelled dish would be made once more.
  const titles = [...kitchenPaperTitles(payload), ...kitchenChangeTitles(payload)].flatMap((title) =>
    labelLine(title, true),
  );

  return [
    ...titles,
    ...labelLine(labelTitle(payload), true),
    ...(details ? labelLine(details) : []),
    { text: RULE, large: false },
  ];
}

const nameOf = (option: PrintOption | string) => (typeof option === "string" ? option : (option.name ?? "")).trim();
const isRemoved = (option: PrintOption | string) => typeof option !== "string" && option.removed === true;
const groupOf = (option: PrintOption | string) => (typeof option === "string" ? "" : (option.groupName?.trim() ?? ""));

export function labelItemLines(
  { name, options = [], note, quantity: ordered }: PrintItem,
  quantity = ordered,
): LabelLine[] {
  const named = options.filter((option) => nameOf(option));
  const chosen = new Map<string, string[]>();
  for (const option of named)
    if (!isRemoved(option)) chosen.set(groupOf(option), [...(chosen.get(groupOf(option)) ?? []), nameOf(option)]);
  const removed = named.filter(isRemoved).map((option) => `SANS ${leftOutName(nameOf(option))}`.toUpperCase());

  return [
    ...labelLine(`${quantity}x ${name}`),
    ...[...chosen.values()].flatMap((names) => labelLine(`  > ${names.join(", ")}`)),
    ...removed.flatMap((text) => labelLine(`  ${text}`)),
    ...(note?.trim() ? labelLine(`  NOTE: ${note.trim()}`) : []),
  ];
}

/** On the second and later labels of an order or an item. */
const labelContinuationHeader = (payload: LabelPayload, itemName?: string): LabelLine[] => {
  const { table, service } = placeDetails(payload);
  const what = itemName ?? (table || service);
  return [...labelLine(`${labelTitle(payload)} (suite)`, true), ...(what ? labelLine(what) : [])];
};

const kitchenNoteLines = ({ kitchenNote }: LabelPayload): LabelLine[] =>
  kitchenNote?.trim() ? [{ text: RULE, large: false }, ...labelLine(`NOTE: ${kitchenNote.trim()}`)] : [];

/** Cuts the lines into labels. A wrapped text moves to the next label whole. */
export function paginateLabelLines(
  lines: readonly LabelLine[],
  continuationHeader: readonly LabelLine[],
): LabelLine[][] {
  const labels: LabelLine[][] = [];
  let label: LabelLine[] = [];
  const used = () => label.reduce((sum, line) => sum + heightOf(line), 0);

  for (const line of lines) {
    if (label.length > 0 && used() + heightOf(line) > labelPrintableHeightDots) {
      const moved: LabelLine[] = [];
      const takeBack = () => moved.unshift(...label.splice(-1));

      if (line.continuesPrevious) {
        while (label.length > continuationHeader.length && label.at(-1)?.continuesPrevious) takeBack();
        if (label.length > continuationHeader.length) takeBack();
      }

      if (label.length > 0) labels.push(label);
      label = [...continuationHeader, ...moved];
    }

    label.push(line);
  }

  return label.length > 0 ? [...labels, label] : labels;
}

const orderLabelPages = (payload: LabelPayload): LabelLine[][] =>
  paginateLabelLines(
    [
      ...labelHeaderLines(payload),
      ...payload.items.flatMap((item) => labelItemLines(item)),
      ...kitchenNoteLines(payload),
    ],
    labelContinuationHeader(payload),
  );

const perItemLabelPages = (order: LabelPayload): LabelLine[][] =>
  order.items.flatMap((item) => {
    const payload = { ...order, items: [item] };
    const isWhole = Number.isInteger(item.quantity) && item.quantity >= 1;
    const lines = [
      ...labelHeaderLines(payload),
      ...labelItemLines(item, isWhole ? 1 : item.quantity),
      ...kitchenNoteLines(payload),
    ];
    const labels = paginateLabelLines(lines, labelContinuationHeader(payload, item.name));
    return Array.from({ length: isWhole ? item.quantity : 1 }, () => labels).flat();
  });

/** The labels of an order, one after the other. */
export const buildLabelLines = (payload: LabelPayload): LabelLine[][] =>
  payload.labelPerItem && payload.items.length > 0 ? perItemLabelPages(payload) : orderLabelPages(payload);

/** Each line with its place on the label, in dots from its upper left corner. */
export function placeLabelLines(label: readonly LabelLine[]): Array<{ line: LabelLine; x: number; y: number }> {
  let y = BLANK_DOTS / 2;

  return label.map((line) => {
    const placed = { line, x: SIDE_MARGIN_MM * DOTS_PER_MM, y };
    y += heightOf(line);
    return placed;
  });
}
