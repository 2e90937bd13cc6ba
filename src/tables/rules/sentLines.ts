import type { TableLine } from "@/tables/store/tableData";

/** So many units of a line that the kitchen got; with the server line that holds them, where it is known. */
export interface SentQuantity {
  id: string;
  quantity: number;
  backendLineId?: string;
}

/** Marks what went to the kitchen. Of a line sent in part, the rest becomes a line of its own, still to be sent. */
export function splitSentLines(lines: readonly TableLine[], sent: readonly SentQuantity[], newId: () => string, orderId?: string | null): TableLine[] {
  const quantities = new Map(sent.map((entry) => [entry.id, entry]));
  return lines.flatMap((line) => {
    const entry = quantities.get(line.id);
    if (!entry) return [line];
    const quantity = Math.min(entry.quantity, line.quantity);
    const sentLine: TableLine = {
      ...line,
      quantity,
      paidQuantity: Math.min(line.paidQuantity, quantity),
      sent: true,
      isHeld: false,
      ...(orderId ? { backendOrderId: orderId } : {}),
      ...(entry.backendLineId ? { backendLineId: entry.backendLineId } : {}),
    };
    if (quantity === line.quantity) return [sentLine];
    return [sentLine, { ...line, id: newId(), quantity: line.quantity - quantity, paidQuantity: line.paidQuantity - sentLine.paidQuantity }];
  });
}
