import { round2 } from "@/core/lib/money";
import type { OrderDue } from "@/core/orders/orderActs";
import { isPaid } from "@/core/orders/orderActs";
import type { OrderRecord } from "../../model";
import type { Desk } from "../rights/desk";
import { openTableOf } from "../tables/openTables";
import { depositOf, keptFor, legsOf, partialOf } from "./legs";

/** What is owed for an order now: for a paid one, what a change of it left to collect. */
export function dueOf(desk: Pick<Desk, "store" | "kinds" | "restaurantId">, order: OrderRecord): OrderDue {
  const { total, tip } = order;
  const nothing = { total, tip, deposit: 0, takenAtTable: 0, left: 0, toReturn: 0 };
  if (order.status === "CANCELLED") return nothing;

  const legs = legsOf(desk, order);
  if (isPaid(order)) return { ...nothing, left: Math.max(0, balanceOf(order, keptFor(legs))) };

  const deposit = depositOf(legs);
  const open = round2(total + tip - deposit);
  const table = openTableOf(desk, order.id);

  return {
    total,
    tip,
    deposit,
    takenAtTable: table?.taken ?? partialOf(legs),
    left: Math.max(0, open),
    toReturn: Math.max(0, -open),
    ...(table ? { payAt: { tableId: table.tableId, tableName: table.tableName, deviceId: table.deviceId } } : {}),
  };
}

/**
 * What a paid order costs beyond what was kept for it; below zero when more was kept. Refunded lines are settled
 * already.
 */
export const balanceOf = (order: Pick<OrderRecord, "total" | "refundedAmount">, kept: number): number =>
  round2(order.total - (order.refundedAmount ?? 0) - kept);
