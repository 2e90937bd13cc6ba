/**
 * What stands before a printer's address: that it prints labels to stick on the products, and how wide its paper is. In
 * either order.
 */
interface PrinterAddress {
  address: string;
  isLabelPrinter: boolean;
  paperWidth?: "58" | "80";
}

const LABEL_MARK = "tspl:";

export function readPrinterAddress(path: string): PrinterAddress {
  const marks = /^(?:(?:tspl|58mm|80mm):)*/.exec(path)?.[0] ?? "";
  const width = /58|80/.exec(marks)?.[0];

  return {
    address: path.slice(marks.length),
    isLabelPrinter: marks.includes(LABEL_MARK),
    ...(width === "58" || width === "80" ? { paperWidth: width } : {}),
  };
}

/** The printer itself, whatever it prints. */
export const withoutLabelMark = (path: string): string => {
  const { address, isLabelPrinter, paperWidth } = readPrinterAddress(path);
  if (!isLabelPrinter) return path;
  return paperWidth ? `${paperWidth}mm:${address}` : address;
};

export const withLabelMark = (path: string): string => LABEL_MARK + withoutLabelMark(path);

/** With the width of the paper, unless the address says it or nobody asks. */
export function withPaperWidth(path: string, width: "58" | "80"): string {
  const { isLabelPrinter, paperWidth } = readPrinterAddress(path);
  const isSaid = width === "80" || isLabelPrinter || paperWidth;
  return isSaid || !path.trim() ? path : `${width}mm:${path}`;
}
