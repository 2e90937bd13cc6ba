import { useCallback, useEffect, useRef, useState } from "react";
import type { Reservation } from "./reservation";
import { listReservations } from "./reservationsClient";

interface Loaded {
  day: string;
  reservations: Reservation[];
}

export interface DayReservations {
  /** Null until the day's list has come. */
  reservations: Reservation[] | null;
  isLoading: boolean;
  hasFailed: boolean;
  reload: () => Promise<void>;
  replace: (reservation: Reservation) => void;
}

/** The reservations of the chosen day. A list that comes late, for a day that was left, is dropped. */
export function useDayReservations(day: string): DayReservations {
  const [loaded, setLoaded] = useState<Loaded | null>(null);
  const [isLoading, setLoading] = useState(true);
  const [failedDay, setFailedDay] = useState<string | null>(null);
  const latest = useRef(0);

  const reload = useCallback(async () => {
    const load = ++latest.current;
    setLoading(true);
    setFailedDay(null);
    try {
      const { data } = await listReservations({ date: day });
      if (load === latest.current) setLoaded({ day, reservations: data });
    } catch {
      if (load === latest.current) setFailedDay(day);
    }
    if (load === latest.current) setLoading(false);
  }, [day]);

  useEffect(() => {
    void reload();
    return () => {
      latest.current += 1;
    };
  }, [reload]);

  const replace = useCallback((changed: Reservation) => {
    setLoaded((current) => current && { ...current, reservations: current.reservations.map((reservation) => (reservation.id === changed.id ? changed : reservation)) });
  }, []);

  return { reservations: loaded?.day === day ? loaded.reservations : null, isLoading, hasFailed: failedDay === day, reload, replace };
}
