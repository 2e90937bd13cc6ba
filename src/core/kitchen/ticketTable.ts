import type { OrderItemOption } from "@/core/orders/order";

const TICKET = "Bon: TABLE ";

/**
 * The guests have changed tables since, or the dish has: the cooks look for it among the tickets of the table that
 * ordered it.
 */
export const onTicketOf = <Line extends { options?: OrderItemOption[] | null }>(
  table: string | undefined,
  lines: readonly Line[],
): Line[] =>
  lines.map((line) =>
    table ? { ...line, options: [...(line.options ?? []), { name: TICKET + table, price: 0, isForAll: true }] } : line,
  );

/** Something that happened to a table of the waiters' app. */
interface BillEvent {
  type: string;
  fromName: string | null;
  at: string;
}

/** The table that its guests have left since this moment, if they did: what they had ordered stands on its tickets. */
export const tableLeftSince = (at: string, events: readonly BillEvent[] = []): string | undefined =>
  events.find((event) => event.type === "TABLE_MOVED" && event.at > at)?.fromName ?? undefined;
