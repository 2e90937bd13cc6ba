import { isPaid } from "@/core/orders/orderActs";
import { definedOnly } from "../kernel/definedOnly";
import type { OrderRecord } from "../model";
import { changeOrder } from "./change";
import { countForCustomer, keptFor, legsOf } from "./money/legs";
import { earnLoyalty, takeBackEarned } from "./money/loyalty";
import type { Desk } from "./rights/desk";

/** Says whose order it is. What a paid order counts and earns goes from the former customer to this one. */
export function nameCustomer(desk: Desk, orderId: string | undefined, customerId: string): OrderRecord {
  const customer = desk.kinds.customers.get(desk.restaurantId, customerId);
  const contact = definedOnly({
    customerPhone: customer.phone ?? undefined,
    customerEmail: customer.email ?? undefined,
  });
  const former = desk.order(orderId);
  const isOther = former.customerId !== customer.id;
  // What the guests of a shared table earned stays theirs.
  if (isOther && isPaid(former) && !former.hasLoyaltyShares) takeBackEarned(desk, former, 1);
  const trace = () => ({ action: "CUSTOMER_CHANGED", detail: { customerId: customer.id } });
  const changed = changeOrder(
    desk,
    orderId,
    { act: "nameCustomer", ...(isOther ? { trace } : {}) },
    ({ customerPhone: _phone, customerEmail: _email, ...rest }) => ({
      ...rest,
      customerId: customer.id,
      customerName: customer.name,
      ...contact,
    }),
  );

  if (isOther && isPaid(changed)) {
    // What a change of it still costs counts once it is paid.
    const spent = keptFor(legsOf(desk, changed));
    countForCustomer(desk, former.customerId, -1, -spent);
    countForCustomer(desk, customer.id, 1, spent);
    earnLoyalty(desk, { ...changed, total: spent });
  }

  return changed;
}
