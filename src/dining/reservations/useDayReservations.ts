import { useCallback, useEffect, useRef, useState } from "react";
import type { Reservation } from "./reservation";
import { listReservations } from "./reservationsClient";

/** The list stays open beside the phone, while colleagues take and seat reservations on other tills. */
const ASK_AGAIN_MS = 60_000;

/** How the latest load of a day ended. */
interface Outcome {
  day: string;
  /** Null when the list could not be had. */
  reservations: Reservation[] | null;
}

export interface DayReservations {
  /** Null until the day's list has come. */
  reservations: Reservation[] | null;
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
    const reservations = await listReservations({ date: day }).then(
      ({ data }) => data,
      () => null,
    );

    if (load !== latest.current) return;
    // What was read before is better than nothing.
    setOutcome((before) =>
      reservations === null && before?.day === day && before.reservations ? before : { day, reservations },
    );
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
          reservations:
            current.reservations?.map((reservation) => (reservation.id === changed.id ? changed : reservation)) ?? null,
        },
    );
  }, []);

  const current = outcome?.day === day ? outcome : null;

  return {
    reservations: current?.reservations ?? null,
    hasFailed: current !== null && current.reservations === null,
    reload,
    replace,
  };
}
