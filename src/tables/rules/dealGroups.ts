import type { FormulaResult } from "@/pricing/formulaEngine";
import type { TableLine, TableSession } from "@/tables/store/tableData";

/**
 * The dishes of a table whose deals stand, those that make deals together in one list. A deal stands once one of its
 * orders is paid: the others keep their share, and make no new ones. `hasSaving`: a deal that takes nothing off the
 * order of its free dish was never given, for a dish of it came after the payment.
 */
export function dealGroups(
  { items, orders }: Pick<TableSession, "items" | "orders">,
  dealsOn: (lines: readonly TableLine[]) => FormulaResult,
  hasSaving: (orderId: string) => boolean,
): ReadonlyArray<readonly TableLine[]> {
  // In the order in which they were paid.
  const paidIds = new Set([
    ...orders.flatMap(({ paidBeside = [] }) => paidBeside),
    ...orders.flatMap(({ id, paid }) => (paid ? [id] : [])),
  ]);

  if (paidIds.size === 0) return [];

  const orderOf = new Map(items.map(({ id, backendOrderId = "" }) => [id, backendOrderId]));
  // As the server has them: of alike dishes, the first make a deal.
  const linesOf = (orderIds: ReadonlySet<string>) =>
    orders.flatMap(({ id }) => (orderIds.has(id) ? items.filter((line) => line.backendOrderId === id) : []));
  const settled = new Set<string>();
  const standing: TableLine[][] = [];

  for (const paidId of paidIds) {
    if (settled.has(paidId)) continue;

    const onBill = orders.filter(({ id, paidBeside }) => id === paidId || paidBeside?.includes(paidId));
    const before = new Set(onBill.map(({ id }) => id).filter((id) => !settled.has(id)));
    const deals = dealsOn(linesOf(before))
      .applications.filter(({ allocations }) =>
        allocations.some(({ key, discount }) => discount > 0 && hasSaving(orderOf.get(key) ?? "")),
      )
      .map(({ allocations }) => new Set(allocations.map(({ key }) => orderOf.get(key) ?? "")));
    const together = new Set([paidId]);
    // It grows meanwhile: a deal may tie one order to another, and that one to a third.
    for (const id of together) for (const deal of deals) if (deal.has(id)) deal.forEach((other) => together.add(other));
    for (const id of together) settled.add(id);
    standing.push(linesOf(together));
  }

  return standing;
}
