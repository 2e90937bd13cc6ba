import { setOrderCustomer } from "@/core/orders/orderService";

/** Puts the customer on orders that the kitchen has already. The answer is how many of them did not take it. */
export async function attachCustomerToOrders(orderIds: readonly string[], customerId: string | undefined): Promise<number> {
  if (!customerId) return 0;
  const outcomes = await Promise.allSettled(orderIds.map((id) => setOrderCustomer(id, customerId)));
  return outcomes.filter(({ status }) => status === "rejected").length;
}
