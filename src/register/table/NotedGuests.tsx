import { tr } from "@/i18n";
import type { Reservation } from "@/tables/reservations/reservation";

/** What they said when they booked, for whoever is about to serve the table: an allergy among them. */
export const NotedGuests = ({ guests }: { guests: readonly Reservation[] }) =>
  guests.length > 0 && (
    <section className="w-full rounded-md bg-warning-solid/15 px-4 py-2 text-start text-sm">
      <h3 className="text-muted">{tr("Réservations attendues")}</h3>
      <ul>
        {guests.map(({ id, customerName, time, notes }) => (
          <li key={id} className="whitespace-pre-line break-words">
            {time} {customerName} : <strong className="text-warning">{notes}</strong>
          </li>
        ))}
      </ul>
    </section>
  );
