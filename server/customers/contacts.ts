import type { CustomerRecord } from "../model";
import { type OrderAnswer, withoutContact } from "../orders/wire";

type Answer = Partial<{
  order: OrderAnswer | null;
  orders: OrderAnswer[];
  customer: CustomerRecord;
  settled: Array<{ customerPhone: string | null }>;
}>;

const NO_CONTACT = {
  phone: null,
  email: null,
  addressLine1: null,
  addressLine2: null,
} satisfies Partial<CustomerRecord>;

/** An answer for who may not see customers: nothing in it reaches the person, whatever was asked or changed. */
export function withoutContacts(answer: unknown): unknown {
  if (typeof answer !== "object" || answer === null) return answer;
  const { order, orders, customer, settled } = answer as Answer;
  // A file or a stream is no record to copy.
  if (!order && !orders && !customer && !settled) return answer;

  return {
    ...answer,
    ...(order ? { order: withoutContact(order) } : {}),
    ...(Array.isArray(orders) ? { orders: orders.map(withoutContact) } : {}),
    ...(customer ? { customer: { ...customer, ...NO_CONTACT } } : {}),
    ...(Array.isArray(settled) ? { settled: settled.map((entry) => ({ ...entry, customerPhone: null })) } : {}),
  };
}
