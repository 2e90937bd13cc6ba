import { COMPTOIR } from "../../server/demo/signIn";
import type { Kinds, OrderLine, OrderRecord } from "../../server/model";

const portionsOf = ({ productId, comboMenuId, quantity, selectedOptions = [] }: OrderLine): Array<[string, number]> => {
  const chosen = selectedOptions.flatMap((entry) =>
    "stepId" in entry
      ? [entry.productId, ...entry.options.map((option) => option.productId)]
      : entry.removed
        ? []
        : [entry.productId],
  );

  return [...(comboMenuId ? [] : [productId]), ...chosen].flatMap((id) => (id ? [[id, quantity]] : []));
};

/** What left the cellar is what was ordered and not given back, to the portion. */
export function stockProblems(shared: Kinds, orders: readonly OrderRecord[]): string[] {
  const served = new Map<string, number>();

  for (const order of orders) {
    const { id: orderId, items, status, autoClosedAt, refundedItemIds } = order;
    // Whoever complains the day after has eaten it. Nothing else of what is paid back had been handed over.
    const late = shared.payments
      .list(COMPTOIR.id, { state: orderId })
      .filter(({ kind, at }) => kind === "REFUND" && autoClosedAt !== undefined && at > autoClosedAt);

    if (status === "CANCELLED" && late.length === 0) continue;

    const eaten = new Set(late.flatMap(({ itemIds }) => itemIds ?? items.map(({ id }) => id)));
    const kept = items.filter(({ id }) => eaten.has(id) || !refundedItemIds?.includes(id));
    for (const [id, quantity] of kept.flatMap(portionsOf)) served.set(id, (served.get(id) ?? 0) + quantity);
  }

  const movements = shared.stockMovements.list(COMPTOIR.id);
  const problems: string[] = [];

  for (const { id, name, stock } of shared.products.list(COMPTOIR.id)) {
    if (typeof stock?.quantity !== "number") continue;
    const gone = movements
      .filter(({ productId, orderId }) => productId === id && orderId)
      .reduce((sum, { type, quantity }) => sum + (type === "IN" ? -quantity : quantity), 0);

    if (gone !== (served.get(id) ?? 0))
      problems.push(`${gone} ${name} left the stock, ${served.get(id) ?? 0} were served`);
  }

  const isOffline = orders.some(({ offlineBy }) => offlineBy !== undefined);
  for (const { name, stock } of shared.products.list(COMPTOIR.id))
    if ((stock?.quantity ?? 0) < 0 && !isOffline) problems.push(`${stock?.quantity} ${name} are left`);
  return problems;
}
