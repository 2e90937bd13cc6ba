import { type Reservation, toReservationTimestamp } from "../reservations/reservation";

const MINUTE_MS = 60_000;
/** Guests come up to an hour early, and are waited for during two. */
const EARLY_MS = 60 * MINUTE_MS;
const LATE_MS = 120 * MINUTE_MS;

/** How long until the reservation; negative once its time has passed. */
const waitMs = ({ date, time }: Reservation, now: Date) =>
  new Date(toReservationTimestamp(date, time)).getTime() - now.getTime();

/**
 * Of each table the reservation that it is kept for next; one of the day that nobody came for only when there is no
 * other.
 */
export function reservationsByTable(reservations: readonly Reservation[], now: Date): Map<string, Reservation> {
  const byTable = new Map<string, Reservation>();
  const isStillAwaited = (reservation: Reservation) => waitMs(reservation, now) >= -LATE_MS;

  for (const reservation of [...reservations.filter(isStillAwaited), ...reservations]) {
    if (reservation.tableId && !byTable.has(reservation.tableId)) byTable.set(reservation.tableId, reservation);
  }

  return byTable;
}

/** Whether guests who sit down now are likely those of the reservation, and not others who leave before it. */
export function isReservationDue(reservation: Reservation, now: Date): boolean {
  const wait = waitMs(reservation, now);
  return wait <= EARLY_MS && wait >= -LATE_MS;
}
