import { tr } from "@/i18n";
import { keyedText } from "@/i18n/keyed";
import type { Reservation, ReservationSource, ReservationStatus } from "@/tables/reservations/reservation";
import { ds } from "@/ui/kit";

export type ReservationFilterKey = "ALL" | ReservationStatus;

export const RESERVATION_FILTERS: ReadonlyArray<{ key: ReservationFilterKey; label: () => string }> = [
  { key: "ALL", label: () => tr("Tous") },
  { key: "CONFIRMED", label: () => tr("Confirme") },
  { key: "SEATED", label: () => tr("Installe") },
  { key: "CANCELLED", label: () => tr("Annule") },
];

export const RESERVATION_STATUS_BADGES: Readonly<Record<ReservationStatus, { label: () => string; tone: string }>> = {
  CONFIRMED: { label: () => tr("Confirme"), tone: ds.badge.success },
  SEATED: { label: () => tr("Installe"), tone: ds.badge.warning },
  CANCELLED: { label: () => tr("Annule"), tone: ds.badge.error },
  COMPLETED: { label: () => tr("Termine"), tone: ds.badge.neutral },
  NO_SHOW: { label: () => "No-show", tone: "bg-surface-2 text-error" },
};

export const RESERVATION_SOURCES: ReadonlyArray<{ key: ReservationSource; label: () => string }> = [
  { key: "PHONE", label: () => tr("Telephone") },
  { key: "MANUAL", label: () => keyedText("reservations.inPerson") },
  { key: "ONLINE", label: () => tr("En ligne") },
];

/** Nothing more can happen to it. */
export const isClosedReservation = ({ status }: Pick<Reservation, "status">): boolean =>
  status === "COMPLETED" || status === "CANCELLED" || status === "NO_SHOW";
