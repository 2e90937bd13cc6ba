import type {
  NewReservation,
  Reservation,
  ReservationChanges,
  ReservationSource,
} from "@/tables/reservations/reservation";
import { todayKey } from "@/ui/date";

/** What the form's fields hold. */
export interface ReservationForm {
  customerName: string;
  phone: string;
  email: string;
  date: string;
  time: string;
  partySize: string;
  source: ReservationSource;
  /** Empty for none. */
  tableId: string;
  notes: string;
}

export const MAX_PARTY = 50;

/** The first day that can be chosen. One that was kept for a day of before stays there until it is moved. */
export const firstDay = (edited?: Reservation): string =>
  edited && edited.date < todayKey() ? edited.date : todayKey();

/** `day`: the one that is shown. Whoever looks at a former one takes a reservation for today. */
export const reservationFormDefaults = (day: string, edited?: Reservation): ReservationForm => ({
  customerName: edited?.customerName ?? "",
  phone: edited?.phone ?? "",
  email: edited?.email ?? "",
  date: edited?.date ?? (day < todayKey() ? todayKey() : day),
  time: edited?.time ?? "19:00",
  partySize: String(edited?.partySize ?? 2),
  source: edited?.source ?? "PHONE",
  tableId: edited?.tableId ?? "",
  notes: edited?.notes ?? "",
});

/** What the form asks for, or null while it lacks something. */
export function reservationInput(form: ReservationForm): Required<NewReservation> | null {
  const partySize = Number(form.partySize);
  const customerName = form.customerName.trim();
  if (
    !customerName ||
    !form.date ||
    !form.time ||
    !Number.isInteger(partySize) ||
    partySize < 1 ||
    partySize > MAX_PARTY
  )
    return null;

  return {
    customerName,
    phone: form.phone.trim(),
    email: form.email.trim(),
    date: form.date,
    time: form.time,
    partySize,
    source: form.source,
    tableId: form.tableId || null,
    notes: form.notes.trim(),
  };
}

/** The fields that were edited. The day and the time are one moment and go together. */
export function editedFields(before: Reservation, input: Required<NewReservation>): ReservationChanges {
  const was = { ...before, phone: before.phone ?? "", email: before.email ?? "", notes: before.notes ?? "" };
  const keys = (Object.keys(input) as Array<keyof NewReservation>).filter((key) => input[key] !== was[key]);
  const changed = new Set<string>(keys.flatMap((key) => (key === "date" || key === "time" ? ["date", "time"] : [key])));
  return Object.fromEntries(Object.entries(input).filter(([key]) => changed.has(key))) as ReservationChanges;
}
