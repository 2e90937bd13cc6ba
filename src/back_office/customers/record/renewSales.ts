import { type Customer, toCustomerRef } from "@/customers/records";
import { CartStore } from "@/register/cart/CartStore";
import { tableStore } from "@/tables/store/tableStore";

/**
 * The sale under way and the open tables have copies of their customer. A number that was corrected here is the one to
 * call, and the one that the points are asked for with. A number that the record does not have stays: the customer has
 * typed it on their screen. An order under edit keeps its customer as it was taken.
 */
export function renewSales(saved: Customer): void {
  const renewed = toCustomerRef(saved);
  const { customer, editedOrder, setCustomer } = CartStore.getState();
  if (customer?.id === saved.id && !editedOrder) setCustomer({ ...customer, ...renewed });

  const { sessions, setSessionCustomer } = tableStore.getState();
  for (const session of Object.values(sessions))
    if (session.customer?.id === saved.id) setSessionCustomer(session.tableId, { ...session.customer, ...renewed });
}
