import { restBehind } from "@/tables/rules/sentLines";
import type { TableLine } from "@/tables/store/tableData";
import type { LeftSend } from "./tableSends";

/** What goes to the kitchen when somebody sends lines of a table. Pure: `sendTableItems.ts` does it. */

/** Of the lines that were to be sent, what the table still wants. `unsent`: what it has by now. */
export const stillWanted = (unsent: readonly TableLine[], asked: readonly TableLine[]): TableLine[] =>
  unsent.flatMap((line) => {
    const wanted = asked.find(({ id }) => id === line.id);
    if (!wanted || (line.isHeld && !wanted.isHeld)) return [];
    return [{ ...line, quantity: Math.min(line.quantity, wanted.quantity) }];
  });

type WithItems = Pick<LeftSend, "items">;

export interface PressPlan<Left> {
  /** What no send has yet. `isSplit`: the other units of its line are on their way, so it becomes a line of its own. */
  added: Array<{ line: TableLine; isSplit: boolean }>;
  /** What earlier sends have. */
  onTheirWay: TableLine[];
  /** Left to the waiter, and sent again with all that it had: it goes out first, or its dishes are ordered twice. */
  takenUp: Left[];
  /** Left to the waiter, who wants something else by now. */
  dropped: Left[];
}

/** `wanted`: the lines of this press. `open` and `left`: the earlier sends of the same guests. */
export function planPress<Left extends WithItems>(
  wanted: readonly TableLine[],
  open: readonly WithItems[],
  left: readonly Left[],
): PressPlan<Left> {
  const isWanted = ({ items }: Left) =>
    items.every((line) => wanted.some(({ id, quantity }) => id === line.id && quantity >= line.quantity));
  const takenUp = left.filter(isWanted);
  const sent = [...open, ...takenUp].flatMap(({ items }) => items);
  const lines = wanted.map((line) => {
    const units = sent.reduce((sum, { id, quantity }) => (id === line.id ? sum + quantity : sum), 0);
    return { line, units: Math.min(units, line.quantity) };
  });

  return {
    added: lines
      .filter(({ line, units }) => units < line.quantity)
      .map(({ line, units }) => ({ line: { ...line, quantity: line.quantity - units }, isSplit: units > 0 })),
    onTheirWay: lines.filter(({ units }) => units > 0).map(({ line, units }) => ({ ...line, quantity: units })),
    takenUp,
    dropped: left.filter((send) => !takenUp.includes(send)),
  };
}

/** Of dishes that changed while they were on their way, what the table wants instead. `before`: its lines of then. */
export const wantedInstead = (
  lines: readonly TableLine[],
  onTheirWay: readonly TableLine[],
  before: ReadonlySet<string>,
): TableLine[] =>
  onTheirWay.flatMap(({ id, quantity }) => {
    const line = lines.find((known) => known.id === id);
    const rest = line?.sent ? restBehind(lines, id, before) : undefined;
    const missing = line ? quantity - line.quantity + (line.pendingCancel?.quantity ?? 0) : 0;
    return rest && !rest.sent && missing > 0 ? [{ ...rest, quantity: Math.min(rest.quantity, missing) }] : [];
  });
