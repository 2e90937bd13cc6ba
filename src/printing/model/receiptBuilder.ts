import type { ReceiptTextSize } from "@/settings/receipts/layouts";

export interface ReceiptTableCell {
  text: string;
  align?: "LEFT" | "RIGHT" | "CENTER";
  /** Part of the line, between 0 and 1. */
  width?: number;
  /** Whole columns, once the row is laid out. */
  cols?: number;
  bold?: boolean;
}

/**
 * What every printed document is written to, line by line. Its writer does not know whether a printer,
 * a preview or a test reads it.
 */
export interface ReceiptBuilder {
  alignCenter: () => void;
  alignLeft: () => void;
  bold: (on: boolean) => void;
  /** Extra width and extra height of the characters: (0, 0) is normal, (1, 1) twice as wide and as high. */
  setTextSize: (width: number, height: number) => void;
  setTextNormal: () => void;
  println: (text: string) => void;
  newLine: () => void;
  drawLine: () => void;
  tableCustom: (cells: readonly ReceiptTableCell[]) => void;
  cut: () => void;
  /** Prints the image, or nothing. Nothing may be written before it has ended. */
  printLogo: (dataUrl: string) => Promise<void>;
  /** Only where there is a small font. */
  setSmallFont?: (on: boolean) => void;
}

/** Language, letters and size of one printed document. */
export interface ReceiptFormat {
  language: "fr" | "en";
  charset: "accents" | "ascii";
  /** Takes the place of every euro sign. */
  currencyLabel: string;
  textSize: ReceiptTextSize;
}
