import { isWorthRepeating } from "@/core/http/failures";
import { retry } from "@/core/lib/retry";
import { setOrderCustomer } from "@/core/orders/service/orderService";

const ATTEMPTS = 5;
const PAUSE_MS = 1000;

/** Who each order is to be of: a late attempt must not undo a newer choice. */
const wanted = new Map<string, string>();

async function attach(orderId: string, customerId: string): Promise<void> {
  wanted.set(orderId, customerId);
  const isWanted = () => wanted.get(orderId) === customerId;

  try {
    await retry(async () => void (isWanted() && (await setOrderCustomer(orderId, customerId))), {
      attempts: ATTEMPTS,
      delayMs: (attempt) => attempt * PAUSE_MS,
      isWorthIt: isWorthRepeating,
    });
  } finally {
    if (isWanted()) wanted.delete(orderId);
  }
}

/**
 * Names the customer on orders that the kitchen has already, and tries again when the connection was lost for a moment.
 * Gives how many orders did not take it.
 */
export async function attachCustomerToOrders(
  orderIds: readonly string[],
  customerId: string | undefined,
): Promise<number> {
  if (!customerId) return 0;
  const outcomes = await Promise.allSettled(orderIds.map((id) => attach(id, customerId)));
  return outcomes.filter(({ status }) => status === "rejected").length;
}
