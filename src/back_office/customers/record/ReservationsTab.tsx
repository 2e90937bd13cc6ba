import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { listCustomerReservations } from "@/customers/customerService";
import { customerPlural, customerTranslate } from "@/customers/i18n";
import { RESERVATION_STATUS_BADGES } from "@/dining/reservations/reservationTexts";
import type { ReservationStatus } from "@/tables/reservations/reservation";
import { cn, ds } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { customerTime, customerWeekday } from "../dates";

const badgeOf = (status: string) =>
  RESERVATION_STATUS_BADGES[status as ReservationStatus] ?? { tone: ds.badge.neutral, label: () => status };

export function ReservationsTab({ customerId }: { customerId: string }) {
  const client = useCustomerApiClient();
  const reservations = useLoaded(`reservations ${customerId}`, () => listCustomerReservations(client, customerId));
  if (reservations.isLoading && !reservations.value) return <PlaceholderRows count={3} />;

  return (
    <LoadedList
      of={reservations}
      empty={<p className="text-muted">{customerTranslate("Aucune reservation pour ce client.")}</p>}
    >
      {(entries) => (
        <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
          {entries.map(({ id, date, partySize, notes, status }) => (
            <li key={id} className="flex items-center gap-3 p-4">
              <div className="min-w-0 flex-1">
                <p className="font-semibold">
                  {customerTranslate("{{p0}} à {{p1}}", { p0: customerWeekday(date), p1: customerTime(date) })}
                </p>
                <p className="text-sm text-muted wrap-break-word">
                  {[customerPlural(partySize, "{{n}} couvert", "{{n}} couverts"), notes].filter(Boolean).join(" · ")}
                </p>
              </div>
              <span className={cn(ds.badge.base, badgeOf(status).tone)}>{badgeOf(status).label()}</span>
            </li>
          ))}
        </ul>
      )}
    </LoadedList>
  );
}
