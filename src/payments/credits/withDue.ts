import { readFailure } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";
import { lacksDue, withDeposit, withPayPlace } from "@/core/orders/owedFor";
import { partlyPaidTableOf } from "@/tables/sync/partlyPaidTable";
import { type Deposits, getDeposits } from "./deposits";

/**
 * The order with what is owed for it. Where its server does not say, its deposit is asked for: this fails when no
 * answer comes.
 */
export async function withDue(order: Order): Promise<Order> {
  if (!lacksDue(order)) return order;
  const deposits = await getDeposits([order.id]).catch((error: unknown): Deposits => {
    // A member who may not see deposits still collects orders.
    if (readFailure(error).kind === "refused") return {};
    throw error;
  });

  return withDeposit(order, deposits[order.id] ?? 0);
}

/**
 * The same, with the place where it is paid: for lists, in which the orders of tables stand beside the others. The
 * deposit is asked for unless the screen has it.
 */
export async function withDueAndPlace(order: Order, deposit?: number): Promise<Order> {
  if (!lacksDue(order)) return order;
  const owed = deposit === undefined ? withDue(order) : withDeposit(order, deposit);
  const [due, place] = await Promise.all([owed, partlyPaidTableOf(order.id)]);
  return withPayPlace(due, place);
}
