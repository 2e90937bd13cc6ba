import { CalendarDays, LoaderCircle, Plus } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useStore } from "zustand";
import { businessToday } from "@/core/business/today";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { NewReservation, Reservation, ReservationStatus } from "@/tables/reservations/reservation";
import { createReservation, updateReservation } from "@/tables/reservations/reservationsClient";
import { tableStore } from "@/tables/store/tableStore";
import { DateField, todayKey } from "@/ui/date";
import { EmptyState, ErrorRetry, HeadButton, PageBody, PageHeader, SegmentButton, SegmentedControl } from "@/ui/kit";
import { LastSeenNotice } from "@/ui/page/LastSeenNotice";
import { type Placed, useGaps } from "@/ui/page/useGaps";
import { ReservationCard } from "./ReservationCard";
import { ReservationDialog } from "./ReservationDialog";
import { editedFields } from "./reservationForm";
import { RESERVATION_FILTERS, type ReservationFilterKey } from "./reservationTexts";
import { useDayReservations } from "./useDayReservations";

const sayNotSaved = (error: unknown) =>
  toast(apiErrorMessage(error, tr("La réservation n'a pas été enregistrée.")), "error");

interface CardsProps {
  reservations: readonly Reservation[];
  children: (reservation: Placed<Reservation>) => ReactNode;
}

/** Guests who are seated leave the list of those who are expected. Another day or filter has a `key` of its own. */
function Cards({ reservations, children }: CardsProps) {
  const list = useRef<HTMLDivElement>(null);
  const places = useGaps(reservations, list);

  return (
    <div ref={list} className="grid gap-3 lg:grid-cols-2 2xl:grid-cols-3">
      {places.map(children)}
    </div>
  );
}

/** Who comes on a day: taken, seated and followed from here. */
export function ReservationsPage() {
  const [day, setDay] = useState(todayKey);
  const today = businessToday();
  const [seenToday, setSeenToday] = useState(today);

  // A tablet at the entrance shows this page day and night: what was today or still to come is past in the morning.
  if (today !== seenToday) {
    setSeenToday(today);
    if (seenToday <= day && day < today) setDay(today);
  }

  const { reservations, isLastSeen, hasFailed, reload, replace } = useDayReservations(day);
  const [filter, setFilter] = useState<ReservationFilterKey>("ALL");
  const [dialog, setDialog] = useState<{ edited?: Reservation } | null>(null);
  const [busyIds, setBusyIds] = useState<readonly string[]>([]);
  const tables = useStore(tableStore, (state) => state.tables);

  const all = reservations ?? [];
  const passes = (key: ReservationFilterKey) => all.filter(({ status }) => key === "ALL" || status === key);
  const shown = passes(filter);

  const changeStatus = async (reservation: Reservation, status: ReservationStatus) => {
    setBusyIds((ids) => [...ids, reservation.id]);

    try {
      await updateReservation(reservation.id, { status });
      replace({ ...reservation, status });
      // A list that was asked for before this would show the former status again.
      void reload();
    } catch (error) {
      sayNotSaved(error);
    }

    setBusyIds((ids) => ids.filter((id) => id !== reservation.id));
  };

  const save = async (input: Required<NewReservation>) => {
    const edited = dialog?.edited;

    try {
      if (edited) await updateReservation(edited.id, editedFields(edited, input));
      else await createReservation(input);
    } catch (error) {
      sayNotSaved(error);
      throw error;
    }

    setDialog(null);
    // What was taken is there to be seen: the next caller may ask for the same evening.
    if (!edited && filter !== "CONFIRMED") setFilter("ALL");
    if (input.date === day) void reload();
    else setDay(input.date);
  };

  const cards = () => {
    if (hasFailed)
      return <ErrorRetry message={tr("Les réservations n'ont pas pu être chargées.")} onRetry={() => void reload()} />;
    if (!reservations)
      return (
        <LoaderCircle aria-label={tr("Chargement...")} size={32} className="mx-auto my-12 animate-spin text-muted" />
      );

    if (shown.length === 0) {
      const title = isLastSeen
        ? tr("Aucune parmi celles que cette caisse connaît")
        : tr("Aucune reservation pour cette date");

      return <EmptyState icon={<CalendarDays size={36} />} title={title} />;
    }

    return (
      <Cards key={`${day} ${filter}`} reservations={shown}>
        {(reservation) => (
          <ReservationCard
            key={reservation.id}
            reservation={reservation}
            tableName={tables.find(({ id }) => id === reservation.tableId)?.name}
            isBusy={busyIds.includes(reservation.id)}
            onEdit={() => setDialog({ edited: reservation })}
            onStatus={(status) => void changeStatus(reservation, status)}
          />
        )}
      </Cards>
    );
  };

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <PageHeader
        title={tr("Reservations")}
        className="gap-x-1 gap-y-1 border-b border-border bg-surface px-4 py-1 sm:gap-x-2 md:px-6"
        actions={
          <>
            <DateField
              label={tr("Date")}
              todayLabel={tr("Aujourd'hui")}
              value={day}
              onChange={(next) => next && setDay(next)}
            />
            <HeadButton icon={Plus} variant="action" onClick={() => setDialog({})}>
              {tr("Nouvelle reservation")}
            </HeadButton>
          </>
        }
      >
        <SegmentedControl className="max-w-full">
          {RESERVATION_FILTERS.map(({ key, label }) => {
            const count = passes(key).length;

            return (
              <SegmentButton
                key={key}
                active={key === filter}
                onClick={() => setFilter(key)}
                className="h-9 px-3 text-sm max-sm:gap-1.5 max-sm:px-2"
              >
                {label()}
                {count > 0 && (
                  <span className="rounded-sm bg-black/10 px-1.5 text-xs tabular-nums dark:bg-white/15">{count}</span>
                )}
              </SegmentButton>
            );
          })}
        </SegmentedControl>
      </PageHeader>
      <PageBody className="*:max-w-7xl">
        {isLastSeen && (
          <LastSeenNotice isLoading={false} onRetry={() => void reload()}>
            {tr("Le serveur ne répond pas : d'autres réservations ont pu être prises pour cette date.")}
          </LastSeenNotice>
        )}
        {cards()}
      </PageBody>
      {dialog && <ReservationDialog day={day} edited={dialog.edited} onClose={() => setDialog(null)} onSave={save} />}
    </div>
  );
}
