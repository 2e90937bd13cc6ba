import { businessStore } from "@/core/business/businessStore";
import { asRecord, asText, toNumber } from "@/core/lib/json";
import { instantOf, minutesToTime, timeToMinutes, wallClockOf } from "@/core/time";

export const RESERVATION_STATUSES = ["CONFIRMED", "SEATED", "CANCELLED", "COMPLETED", "NO_SHOW"] as const;
export type ReservationStatus = (typeof RESERVATION_STATUSES)[number];
export type ReservationSource = "PHONE" | "MANUAL" | "ONLINE";

/** A reservation as people speak of it: on a day of the calendar, at a time of the clock. */
export interface Reservation {
  id: string;
  customerName: string;
  phone?: string;
  email?: string;
  /** "YYYY-MM-DD" */
  date: string;
  /** "HH:MM" */
  time: string;
  partySize: number;
  status: ReservationStatus;
  source: ReservationSource;
  notes?: string;
  tableId: string | null;
  createdAt: string;
}

export interface NewReservation {
  customerName: string;
  phone?: string;
  email?: string;
  date: string;
  time: string;
  partySize: number;
  notes?: string;
  source: ReservationSource;
  tableId?: string | null;
}

export type ReservationChanges = Partial<NewReservation & { status: ReservationStatus }>;

const restaurantZone = () => businessStore.getState().timeZone;

/** The moment at which the restaurant's clock shows this day and time, wherever the device believes to be. */
export const toReservationTimestamp = (date: string, time: string): string =>
  instantOf(date, timeToMinutes(time), restaurantZone()).toISOString();

export function fromReservationTimestamp(timestamp: string): { date: string; time: string } {
  const { date, minutes } = wallClockOf(new Date(timestamp), restaurantZone());
  return { date, time: minutesToTime(minutes) };
}

export function reservationFromWire(value: unknown): Reservation {
  const wire = asRecord(value);
  const phone = asText(wire.customerPhone);
  const email = asText(wire.customerEmail);
  const notes = asText(wire.notes);

  return {
    id: String(wire.id),
    customerName: asText(wire.customerName) ?? "",
    ...(phone ? { phone } : {}),
    ...(email ? { email } : {}),
    ...fromReservationTimestamp(String(wire.date)),
    partySize: toNumber(wire.partySize, 1),
    status: RESERVATION_STATUSES.find((status) => status === wire.status) ?? "CONFIRMED",
    source: wire.source === "MANUAL" || wire.source === "ONLINE" ? wire.source : "PHONE",
    ...(notes ? { notes } : {}),
    tableId: asText(wire.tableId) ?? null,
    createdAt: asText(wire.createdAt) ?? "",
  };
}

/** Only what the changes name; an emptied text clears the field. */
export function reservationToWire({
  phone,
  email,
  notes,
  date,
  time,
  ...same
}: ReservationChanges): Record<string, unknown> {
  return {
    ...same,
    ...(phone === undefined ? {} : { customerPhone: phone || null }),
    ...(email === undefined ? {} : { customerEmail: email || null }),
    ...(notes === undefined ? {} : { notes: notes || null }),
    ...(date && time ? { date: toReservationTimestamp(date, time) } : {}),
  };
}
