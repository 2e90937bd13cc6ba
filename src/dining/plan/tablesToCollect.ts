import { unpaidQuantity } from "@/tables/rules/lines";
import { computeSessionTotals } from "@/tables/rules/totals";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";

/** How many tables of this till have something left to pay. */
export const countTablesToCollect = (tables: readonly FloorTable[], sessions: Readonly<Record<string, TableSession>>): number =>
  tables.filter(({ id }) => {
    const session = sessions[id];
    return session !== undefined && (computeSessionTotals(session).remainingToPay > 0 || session.items.some((line) => unpaidQuantity(line) > 0));
  }).length;
