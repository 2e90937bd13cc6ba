import { readFailure } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";
import { lacksDue, withDeposit, withPayPlace } from "@/core/orders/owedFor";
import { partlyPaidTableOf } from "@/tables/sync/partlyPaidTable";
import { depositsStore, getDeposits } from "./deposits";

/** The order with what is owed for it, as far as this till knows. One that still `lacksDue` has no sum to be shown. */
export function asKnown(order: Order): Order {
  const deposit = depositsStore.getState()[order.id];
  return deposit === undefined ? order : withDeposit(order, deposit);
}

/** Asks what is owed for them, where their server does not say it with the order. Fails when no answer comes. */
export async function askDues(orders: readonly Order[]): Promise<void> {
  const asked = orders.filter(lacksDue).map(({ id }) => id);

  await getDeposits(asked).catch((error: unknown) => {
    // A member who may not see deposits still collects orders. What a colleague was told here before stays true.
    if (readFailure(error).kind !== "refused") throw error;
    depositsStore.setState((known) => Object.fromEntries(asked.map((id) => [id, known[id] ?? 0])));
  });
}

/** The order with what is owed for it at this moment. */
export async function withDue(order: Order): Promise<Order> {
  await askDues([order]);
  return asKnown(order);
}

/** The same, with the place where it is paid: for lists, in which the orders of tables stand beside the others. */
export async function withDueAndPlace(order: Order): Promise<Order> {
  if (!lacksDue(order)) return order;
  const [due, place] = await Promise.all([withDue(order), partlyPaidTableOf(order.id)]);
  return withPayPlace(due, place);
}
