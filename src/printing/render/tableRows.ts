import type { ReceiptTableCell } from "../model/receiptBuilder";

const indentOf = (text: string): number => text.length - text.trimStart().length;

/** Whether further lines of the text are set off like the first. */
export const keepsIndent = (text: string, limit: number): boolean => indentOf(text) * 5 <= limit;

/**
 * Breaks a text at its spaces; a word longer than the line is cut. Further lines keep the indentation of the first,
 * as long as that leaves them most of the line.
 */
export function wrapWords(text: string, limit: number): string[] {
  if (text.length <= limit) return [text];

  const indent = keepsIndent(text, limit) ? " ".repeat(indentOf(text)) : "";
  const room = limit - indent.length;
  const lines: string[] = [];
  let line = "";

  const close = () => {
    if (line) lines.push(indent + line.trimEnd());
    line = "";
  };

  for (const word of text.trim().split(" ")) {
    if (line && line.length + 1 + word.length <= room) {
      line += ` ${word}`;
      continue;
    }

    close();
    let rest = word;
    for (; rest.length > room; rest = rest.slice(room)) lines.push(indent + rest.slice(0, room));
    line = rest;
  }

  close();
  return lines.length > 0 ? lines : [""];
}

type Row = readonly ReceiptTableCell[];

function toColumnWidths(cells: Row, width: number): Row {
  if (width <= 0 || cells.some((cell) => cell.width === undefined)) return cells;

  let left = width;
  const columns = cells.map((cell, index) => {
    const own = index === cells.length - 1 ? left : Math.floor((cell.width ?? 0) * width);
    left -= Math.max(1, own);
    return Math.max(1, own);
  });
  // An amount is never broken: it takes from its label what it lacks.
  const [label, amount] = cells;

  if (cells.length === 2 && label && amount?.align === "RIGHT") {
    const needed = Math.min(amount.text.length, width - 2);
    if (needed > (columns[1] ?? 0)) columns.splice(0, 2, width - needed, needed);
  }

  return cells.map(({ width: _fraction, ...cell }, index) => ({ ...cell, cols: columns[index] }));
}

/** One table row as printed rows: each cell has its whole columns and one line of its text. */
export function layoutTableRows(cells: Row, width: number): ReceiptTableCell[][] {
  const sized = toColumnWidths(cells, width);
  const last = sized.length - 1;
  const texts = sized.map((cell, index) => {
    const columns = cell.cols ?? Math.floor(width / sized.length);
    const gap = index !== last && cell.align !== "RIGHT" ? 1 : 0;
    return wrapWords(cell.text, Math.max(1, columns - gap));
  });
  const height = Math.max(0, ...texts.map((lines) => lines.length));

  return Array.from({ length: height }, (_, rank) =>
    sized.map((cell, index) => ({ ...cell, text: texts[index]?.[rank] ?? "" })),
  );
}

/** Amounts that end in "EUR" or "CHF" need more room than a sign does. */
export function widenAmountColumn(cells: Row, currencyLabel: string): Row {
  const [label, amount] = cells;
  if (currencyLabel.length < 2 || cells.length !== 2 || !label?.width || !amount?.width) return cells;
  if (amount.align !== "RIGHT" || amount.width >= 0.4 || !amount.text.includes(currencyLabel)) return cells;

  return [
    { ...label, width: Math.max(0.1, Math.round((label.width - (0.4 - amount.width)) * 100) / 100) },
    { ...amount, width: 0.4 },
  ];
}
