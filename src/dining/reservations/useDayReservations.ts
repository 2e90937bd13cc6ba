import { useCallback, useEffect, useRef, useState } from "react";
import type { Reservation } from "@/tables/reservations/reservation";
import { listReservations, type ReservationList } from "@/tables/reservations/reservationsClient";

/** The list stays open beside the phone, while colleagues take and seat reservations on other tills. */
const ASK_AGAIN_MS = 60_000;

/** How the latest load of a day ended. */
interface Outcome {
  day: string;
  /** Null when the list could not be had. */
  list: ReservationList | null;
}

export interface DayReservations {
  /** Null until the day's list has come. */
  reservations: Reservation[] | null;
  /** The server did not answer: it may have others. */
  isLastSeen: boolean;
  hasFailed: boolean;
  reload: () => Promise<void>;
  replace: (reservation: Reservation) => void;
}

/** The reservations of the chosen day. A list that comes late, for a day that was left, is dropped. */
export function useDayReservations(day: string): DayReservations {
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const latest = useRef(0);

  const reload = useCallback(async () => {
    const load = ++latest.current;
    const list = await listReservations({ date: day }).catch(() => null);

    if (load !== latest.current) return;
    // What was read before is better than nothing.
    setOutcome((before) => (list === null && before?.day === day && before.list ? before : { day, list }));
  }, [day]);

  useEffect(() => {
    void reload();
    const timer = setInterval(() => void reload(), ASK_AGAIN_MS);

    return () => {
      clearInterval(timer);
      latest.current += 1;
    };
  }, [reload]);

  const replace = useCallback((changed: Reservation) => {
    setOutcome(
      (current) =>
        current && {
          ...current,
          list: current.list && {
            ...current.list,
            data: current.list.data.map((reservation) => (reservation.id === changed.id ? changed : reservation)),
          },
        },
    );
  }, []);

  const current = outcome?.day === day ? outcome : null;

  return {
    reservations: current?.list?.data ?? null,
    isLastSeen: current?.list?.isLastSeen ?? false,
    hasFailed: current !== null && current.list === null,
    reload,
    replace,
  };
}
