import { uuid } from "@/core/lib/ids";
import type { TableLine } from "./tableData";

/** Marks what went to the kitchen. Of a line sent in part, the rest becomes a line of its own, still to be sent. */
export function splitSentLines(lines: readonly TableLine[], sent: ReadonlyArray<{ id: string; quantity: number }>, orderId: string | null): TableLine[] {
  const quantities = new Map(sent.map(({ id, quantity }) => [id, quantity]));
  return lines.flatMap((line) => {
    const quantity = quantities.get(line.id);
    if (quantity === undefined) return [line];
    const sentLine: TableLine = { ...line, quantity: Math.min(quantity, line.quantity), sent: true, isHeld: false, ...(orderId ? { backendOrderId: orderId } : {}) };
    return quantity < line.quantity ? [sentLine, { ...line, id: uuid(), quantity: line.quantity - quantity, paidQuantity: 0 }] : [sentLine];
  });
}
