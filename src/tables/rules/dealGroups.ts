import type { FormulaResult } from "@/pricing/formulaEngine";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { isOrderPaid } from "./money";

/**
 * Which dishes of a table make deals together: first those that are open to new ones. A deal with paid dishes and
 * others stands, and the orders that were on the bill then keep what they have.
 */
export function dealGroups(
  { items, orders = [] }: Pick<TableSession, "items"> & Partial<Pick<TableSession, "orders">>,
  dealsOn: (lines: readonly TableLine[]) => FormulaResult,
): ReadonlyArray<readonly TableLine[]> {
  const paidWith = new Map(orders.map(({ id, paid, paidBeside }) => [id, paidBeside ?? (paid && id)]));
  const together = [...new Set(paidWith.values())].filter((paidId) => paidId !== undefined);
  if (together.length === 0) return [items];

  const standing = together.map((paidId) => {
    const then = items.filter(({ backendOrderId = "" }) => paidWith.get(backendOrderId) === paidId);
    const paid = then.filter(({ backendOrderId }) => isOrderPaid({ orders }, backendOrderId));
    const isPaid = (lineId: string) => paid.some(({ id }) => id === lineId);
    const isShared = dealsOn(then).applications.some(
      ({ allocations }) => new Set(allocations.map(({ key }) => isPaid(key))).size > 1,
    );

    return isShared ? then : paid;
  });

  const closed = new Set(standing.flat());
  return [items.filter((line) => !closed.has(line)), ...standing];
}
