import { type Reservation, toReservationTimestamp } from "./reservation";

const MINUTE_MS = 60_000;
/** Guests come up to an hour early, and are waited for as long. */
const EARLY_MS = 60 * MINUTE_MS;
const LATE_MS = 60 * MINUTE_MS;
/** Those who were seated have left by then, should nobody have said so: a dinner may well take more than two hours. */
export const STAY_MS = 180 * MINUTE_MS;

/** How long until the reservation; negative once its time has passed. */
const waitMs = ({ date, time }: Reservation, now: Date) =>
  new Date(toReservationTimestamp(date, time)).getTime() - now.getTime();

/** Whether somebody sits there on this reservation, or is still expected. */
function isKept(reservation: Reservation, now: Date): boolean {
  const { status } = reservation;
  if (status !== "CONFIRMED" && status !== "SEATED") return false;
  return waitMs(reservation, now) >= -(status === "SEATED" ? STAY_MS : LATE_MS);
}

/**
 * Of each table the reservation that it is taken or kept for: the latest whose guests sit there or are due, else the
 * next.
 */
export function reservationsByTable(reservations: readonly Reservation[], now: Date): Map<string, Reservation> {
  const byTable = new Map<string, Reservation>();
  const kept = reservations
    .filter((reservation) => isKept(reservation, now))
    .sort((a, b) => waitMs(a, now) - waitMs(b, now));
  const hasBegun = (reservation: Reservation) => reservation.status === "SEATED" || waitMs(reservation, now) <= 0;
  const begun = kept.filter(hasBegun).reverse();

  for (const reservation of [...begun, ...kept]) {
    if (reservation.tableId && !byTable.has(reservation.tableId)) byTable.set(reservation.tableId, reservation);
  }

  return byTable;
}

/** Whether guests who sit down now are likely those of the reservation, and not others who leave before it. */
export function isReservationDue(reservation: Reservation, now: Date): boolean {
  const wait = waitMs(reservation, now);
  return wait <= EARLY_MS && wait >= -LATE_MS;
}

/**
 * The reservations with a note whose guests may be those who sit down there now: who is due at this table, or at none
 * of this plan. That may be one of another device's own plan. Those of this table stand first, then whose time is
 * nearest.
 */
export function notedGuests(
  reservations: readonly Reservation[],
  tableId: string,
  tables: ReadonlyArray<{ id: string }>,
  now: Date,
): Reservation[] {
  const isHere = (reservation: Reservation) => reservation.tableId === tableId;
  const isAtOther = (reservation: Reservation) =>
    !isHere(reservation) && tables.some(({ id }) => id === reservation.tableId);

  return reservations
    .filter(
      (reservation) =>
        reservation.notes && !isAtOther(reservation) && isKept(reservation, now) && isReservationDue(reservation, now),
    )
    .sort((a, b) => Number(isHere(b)) - Number(isHere(a)) || Math.abs(waitMs(a, now)) - Math.abs(waitMs(b, now)));
}
