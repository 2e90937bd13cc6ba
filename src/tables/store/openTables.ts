import type { TableSession } from "./tableData";

/** The tables of this till at which something was ordered and is not settled. */
export const countOpenTables = ({ sessions }: { sessions: Readonly<Record<string, TableSession>> }): number =>
  Object.values(sessions).filter(({ items, orders }) => items.length + orders.length > 0).length;

export const hasOpenTables = (state: Parameters<typeof countOpenTables>[0]): boolean => countOpenTables(state) > 0;
