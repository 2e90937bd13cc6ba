import { sameOptions } from "@/core/orders/optionKey";
import type { TableLine } from "@/tables/store/tableData";

/** So many units of a line that the kitchen got. */
export interface SentQuantity {
  id: string;
  quantity: number;
  /** The server's line that holds them, where it is known. */
  backendLineId?: string;
  /** It waits there until it is called for. */
  isKeptBack?: boolean;
  /** The server's own id of a product that was created here while that was away. */
  menuItemId?: string;
  orderedAt?: string;
  /** What the server charges for one of them. A quantity has its own price, and the menu may have changed meanwhile. */
  charged?: { price: number; originalPrice: number };
  /** The line as it was when it was sent: somebody may have changed it since. */
  ordered?: TableLine;
}

/** Whether the kitchen makes the same of both. */
export const isSameDish = (line: TableLine, ordered: TableLine): boolean =>
  sameOptions(line.selectedOptions, ordered.selectedOptions) &&
  (line.note ?? "").trim() === (ordered.note ?? "").trim() &&
  line.lineDiscount?.type === ordered.lineDiscount?.type &&
  line.lineDiscount?.value === ordered.lineDiscount?.value;

/** Whether somebody has said "later" of a dish since it was sent. */
export const isHeldSince = (line: TableLine, ordered: TableLine): boolean => Boolean(line.isHeld && !ordered.isHeld);

/**
 * What was added to a line, or changed of it, after the press to send it: a line of its own by now, behind what the
 * kitchen got. `before`: the lines of that moment.
 */
export function restBehind(
  lines: readonly TableLine[],
  lineId: string,
  before: ReadonlySet<string>,
): TableLine | undefined {
  const at = lines.findIndex(({ id }) => id === lineId);
  const next = at < 0 ? undefined : lines[at + 1];
  return next && !before.has(next.id) && next.menuItemId === lines[at]?.menuItemId ? next : undefined;
}

export interface SplitSentOptions {
  newId: () => string;
  orderId?: string | null;
  /** The reason under which the kitchen is told to leave what the table has dropped since it was sent. */
  dropReason?: string;
}

/**
 * Marks what went to the kitchen. Of a line sent in part, the rest becomes a line of its own, still to be sent. What
 * was taken away or changed while the order was on its way stands on the table as ordered, its cancellation staged.
 */
export function splitSentLines(
  lines: readonly TableLine[],
  sent: readonly SentQuantity[],
  { newId, orderId, dropReason = "" }: SplitSentOptions,
): TableLine[] {
  const entries = new Map(sent.map((entry) => [entry.id, entry]));

  const chargedPrice = ({ lineDiscount }: TableLine, charged: SentQuantity["charged"]): Partial<TableLine> => {
    if (!charged) return {};
    return { price: charged.price, ...(lineDiscount ? { originalPrice: charged.originalPrice } : {}) };
  };

  const sentLine = (
    line: TableLine,
    { quantity, backendLineId, isKeptBack, menuItemId, charged, orderedAt }: SentQuantity,
    dropped = 0,
  ): TableLine => ({
    ...line,
    quantity,
    sent: true,
    isHeld: false,
    ...(orderedAt ? { orderedAt } : {}),
    ...chargedPrice(line, charged),
    ...(orderId ? { backendOrderId: orderId } : {}),
    ...(backendLineId ? { backendLineId } : {}),
    ...(isKeptBack ? { isKeptBack } : {}),
    ...(menuItemId ? { menuItemId } : {}),
    ...(dropped > 0 ? { pendingCancel: { quantity: dropped, reason: dropReason } } : {}),
  });

  // A dish that was called for no longer waits, nor does what the guest wants in its place.
  const stillToSend = (line: TableLine, { ordered }: SentQuantity): TableLine => ({
    ...line,
    id: newId(),
    ...(ordered?.isHeld ? { isHeld: false } : {}),
  });

  const marked = lines.flatMap((line) => {
    const entry = entries.get(line.id);
    if (!entry) return [line];

    const { ordered, quantity } = entry;
    // Another window took the same answer.
    if (ordered && line.sent) return [line];
    if (ordered && (!isSameDish(line, ordered) || isHeldSince(line, ordered)))
      return [sentLine(ordered, entry, quantity), stillToSend(line, entry)];
    if (line.quantity <= quantity)
      return [
        sentLine(line, ordered ? entry : { ...entry, quantity: line.quantity }, ordered ? quantity - line.quantity : 0),
      ];

    const part = sentLine(line, entry);

    return [part, { ...stillToSend(line, entry), quantity: line.quantity - quantity, paidQuantity: 0 }];
  });
  const known = new Set(lines.map(({ id }) => id));
  const removed = sent.flatMap((entry) =>
    entry.ordered && !known.has(entry.id) ? [sentLine(entry.ordered, entry, entry.quantity)] : [],
  );

  return [...marked, ...removed];
}
