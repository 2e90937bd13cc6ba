import type { ReceiptBuilder, ReceiptFormat } from "../model/receiptBuilder";
import { localizeReceiptText } from "./receiptTexts";
import { widenAmountColumn } from "./tableRows";

const MAX_SIZE = 7;

/**
 * Stands between a template and a printer: puts each text into the document's language, letters and currency.
 * Large print is taller, not wider: the lines keep their columns, and so the tables theirs.
 */
export function createReceiptBuilder(target: ReceiptBuilder, format: ReceiptFormat): ReceiptBuilder {
  const large = format.textSize === "large";
  const localize = (text: string) => localizeReceiptText(text, format);
  const setTextNormal = () => (large ? target.setTextSize(0, 1) : target.setTextNormal());

  const setFont = () => {
    if (format.textSize === "small") target.setSmallFont?.(true);
  };

  if (large) setTextNormal();

  return {
    alignCenter: () => target.alignCenter(),
    alignLeft: () => target.alignLeft(),
    bold: (on) => target.bold(on),
    setTextSize: (width, height) => target.setTextSize(width, large ? Math.min(MAX_SIZE, height + 1) : height),
    setTextNormal,
    println: (text) => {
      setFont();
      target.println(localize(text));
    },
    newLine: () => target.newLine(),
    drawLine: () => {
      setFont();
      target.drawLine();
    },
    tableCustom: (cells) => {
      setFont();
      target.tableCustom(
        widenAmountColumn(
          cells.map((cell) => ({ ...cell, text: localize(cell.text) })),
          format.currencyLabel,
        ),
      );
    },
    cut: () => target.cut(),
    printLogo: (dataUrl) => target.printLogo(dataUrl),
    ...(target.setSmallFont ? { setSmallFont: (on: boolean) => target.setSmallFont?.(on) } : {}),
  };
}
