import type { TableData, TableSession } from "./tableData";

/** How the actions of the table store reach its state. */
export interface StateAccess {
  /** The state with what other windows of the till have done since. Whoever changes something starts from it. */
  latest: () => TableData;
  /** Writes the state down and publishes it. */
  change: (changes: Partial<TableData>) => void;
  /** Changes one open table; without one, nothing is written. */
  changeSession: (tableId: string, update: (session: TableSession) => TableSession) => void;
}
