import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";
import { lacksDue, withDeposit } from "@/core/orders/owedFor";
import type { CheckoutMethod } from "@/core/payments/paymentDetails";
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

/** Only our back end takes a deposit off a payment that names its sums. */
export const paysRestOfDeposit = (method: CheckoutMethod): boolean =>
  method === "CASH" || method === "COUNTER" || knowsAdditions();
