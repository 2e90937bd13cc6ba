import { useEffect, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import type { PrintPayload } from "@/printing/model/printPayload";
import { type PrintedLine, readEscPos } from "@/printing/render/readable";
import { receiptBytes } from "@/printing/render/receiptBytes";

/**
 * What a printer puts on paper for the payload, read from the very bytes that it would get. Undefined until they are
 * there; an answer for an older payload is dropped.
 */
export function usePrintedLines(payload: PrintPayload, paperWidth: string): PrintedLine[] | undefined {
  const [lines, setLines] = useState<PrintedLine[]>();
  useEffect(() => {
    let isCurrent = true;
    receiptBytes(payload, paperWidth).then(
      (bytes) => isCurrent && setLines(readEscPos(bytes)),
      (error: unknown) => reportError("ReceiptPreview:render", error),
    );

    return () => {
      isCurrent = false;
    };
  }, [payload, paperWidth]);
  return lines;
}
