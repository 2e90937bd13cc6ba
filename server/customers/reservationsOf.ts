import { type CustomerRecord, type Kinds, phoneDigits, type ReservationRecord } from "../model";

/** The reservations under a customer's number or address, newest first. */
export function reservationsOf({ reservations }: Kinds, restaurantId: string, { phone, email }: Pick<CustomerRecord, "phone" | "email">): ReservationRecord[] {
  const digits = phoneDigits(phone);
  return reservations
    .list(restaurantId, { order: "newest" })
    .filter(({ customerPhone, customerEmail }) => (digits !== null && phoneDigits(customerPhone) === digits) || (Boolean(email) && customerEmail?.toLowerCase() === email?.toLowerCase()));
}
