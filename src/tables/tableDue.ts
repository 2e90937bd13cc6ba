import { computeSessionTotals } from "./rules/totals";
import type { TableSession } from "./store/tableData";

let dueAt = (session: TableSession): number => (session.booking ? 0 : computeSessionTotals(session).remainingToPay);

/** The deals that a table makes are worked out further up. */
export const tellDueAs = (due: typeof dueAt): void => void (dueAt = due);

/** What is left to pay at a table, for whoever stands below its settlement. */
export const tableDue = (session: TableSession): number => dueAt(session);
