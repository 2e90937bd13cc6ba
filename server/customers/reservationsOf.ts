import { type CustomerRecord, type Kinds, phoneDigits, type ReservationRecord } from "../model";

/** The reservations under a customer's number or address, newest first. */
export function reservationsOf(
  { reservations }: Kinds,
  restaurantId: string,
  { phone, email }: Pick<CustomerRecord, "phone" | "email">,
): ReservationRecord[] {
  const digits = phoneDigits(phone);
  const address = email?.toLowerCase();
  const isTheirNumber = (number: string | null | undefined) => digits !== null && phoneDigits(number) === digits;
  const isTheirAddress = (other: string | null | undefined) => Boolean(address) && other?.toLowerCase() === address;

  return reservations
    .list(restaurantId, { order: "newest" })
    .filter(({ customerPhone, customerEmail }) => isTheirNumber(customerPhone) || isTheirAddress(customerEmail));
}
