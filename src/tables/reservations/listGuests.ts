import { fromReservationTimestamp, type Reservation } from "./reservation";
import { listReservations } from "./reservationsClient";
import { STAY_MS } from "./tableReservations";

/**
 * The reservations of the day, and of the evening before as long as its guests may still be there: at midnight their
 * table is not free.
 */
export async function listGuests(at: Date): Promise<Reservation[]> {
  const moments = [new Date(at.getTime() - STAY_MS), at];
  const days = new Set(moments.map((moment) => fromReservationTimestamp(moment.toISOString()).date));
  const guests: Reservation[] = [];
  // One after the other: each answer is merged with what the till remembers.
  for (const date of days) guests.push(...(await listReservations({ date })).data);
  return guests;
}
