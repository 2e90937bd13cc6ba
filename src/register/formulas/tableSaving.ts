import { businessStore } from "@/core/business/businessStore";
import { isSameAmount, round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { currentTime } from "@/core/time/clock";
import type { FormulaResult } from "@/pricing/formulaEngine";
import { computeOrderFormulas, type FormulaTableLine } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { fieldsOf } from "@/tables/rules/orderLines";
import type { TableSession } from "@/tables/store/tableData";
import { catalogIndexes } from "./catalogIndexes";

const dealsOn = (items: readonly FormulaTableLine[], isDiscounted: boolean): FormulaResult =>
  computeOrderFormulas(items, formulasStore.getState().formulas, catalogIndexes.getState().categoryIndex, {
    now: currentTime(),
    timeZone: businessStore.getState().timeZone,
    orderLevelDiscount: isDiscounted,
  });

/** What formula deals take off a table before the discount that it has. */
export const tableSaving = ({ items, discount }: Pick<TableSession, "items" | "discount">): number =>
  dealsOn(items, Boolean(discount)).total;

const sumOf = (savings: readonly number[]): number => round2(savings.reduce((sum, saving) => sum + saving, 0));

/** What deals take off each of these orders, as the server has them. */
const savingsNow = (orders: readonly Order[]): number[] =>
  orders.map(({ items }) => sumOf(items.map(({ formula }) => formula?.amount ?? 0)));

export const savingNow = (orders: readonly Order[]): number => sumOf(savingsNow(orders));

/** The same if their deals were worked out anew, over all of them. */
function savingsAnew(orders: readonly Order[], isDiscounted: boolean): number[] {
  const lines = orders.flatMap(({ items, pricedAt, createdAt }) =>
    items.map((item) => ({ ...item, ...fieldsOf(item), orderedAt: pricedAt ?? createdAt })),
  );
  const { lineDiscounts } = dealsOn(lines, isDiscounted);
  return orders.map(({ items }) => sumOf(items.map(({ id }) => lineDiscounts.get(id) ?? 0)));
}

/**
 * Whether some of these unpaid orders have the rest of a deal whose other dishes are paid: theirs alone do not explain
 * what they save.
 */
export function haveRestOfDeal(unpaid: readonly Order[], isDiscounted: boolean): boolean {
  const [now, anew] = [savingsNow(unpaid), savingsAnew(unpaid, isDiscounted)];
  return sumOf(anew) <= sumOf(now) && !anew.every((saving, index) => isSameAmount(saving, now[index] ?? 0));
}

/**
 * Which of a table's unpaid orders, the oldest first, get their deals anew, over all of them. The server looks at no
 * dish that is paid: an order would lose the rest of a deal with those. So the first ones keep what they have, as long
 * as the guests gain by it. What all save together is never more than the deals of the whole table.
 */
export function ordersToDeal(
  unpaid: readonly Order[],
  paid: readonly Order[],
  isDiscounted: boolean,
): readonly Order[] {
  if (paid.length === 0) return unpaid;

  const most = round2(sumOf(savingsAnew([...paid, ...unpaid], isDiscounted)) - savingNow(paid));
  const now = savingNow(unpaid);
  let best: { latest: readonly Order[]; saving: number } = { latest: [], saving: now <= most ? now : -1 };

  for (const from of [...unpaid.keys()].reverse()) {
    const latest = unpaid.slice(from);
    const saving = round2(savingNow(unpaid.slice(0, from)) + sumOf(savingsAnew(latest, isDiscounted)));
    if (saving > best.saving && saving <= most) best = { latest, saving };
  }

  return best.latest;
}
