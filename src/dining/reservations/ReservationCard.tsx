import { Clock, Phone, Users } from "lucide-react";
import { tr } from "@/i18n";
import type { Reservation, ReservationStatus } from "@/tables/reservations/reservation";
import { tableTitle } from "@/tables/tableName";
import { cn, ds, POSButton } from "@/ui/kit";
import type { Placed } from "@/ui/page/useGaps";
import { isClosedReservation, RESERVATION_STATUS_BADGES } from "./reservationTexts";

export interface ReservationCardProps {
  reservation: Placed<Reservation>;
  tableName?: string;
  isBusy: boolean;
  onEdit: () => void;
  onStatus: (status: ReservationStatus) => void;
}

export function ReservationCard({ reservation, tableName, isBusy, onEdit, onStatus }: ReservationCardProps) {
  const { customerName, time, partySize, phone, notes, status } = reservation;
  const badge = RESERVATION_STATUS_BADGES[status];
  const isClosed = isClosedReservation(reservation);
  const action = (next: ReservationStatus, label: string, variant: "action" | "secondary" = "secondary") => (
    <POSButton variant={variant} size="sm" disabled={isBusy} onClick={() => onStatus(next)} className="grow">
      {label}
    </POSButton>
  );

  return (
    <article
      className={cn(
        ds.card,
        "relative flex flex-col gap-2 p-3",
        isClosed && "dimmed",
        reservation.isGone && "invisible",
      )}
    >
      {/* The whole card opens it; the buttons stand above this one. */}
      <button
        type="button"
        onClick={onEdit}
        className="focus-halo flex flex-col gap-1 rounded-sm text-start after:absolute after:inset-0 after:rounded-lg"
      >
        <span className="flex w-full items-start justify-between gap-3">
          <span className="min-w-0 font-display text-lg leading-snug font-bold break-words text-main">
            {customerName}
          </span>
          <span className={cn(ds.badge.base, badge.tone, "shrink-0")}>{badge.label()}</span>
        </span>
        <span className="flex flex-wrap gap-x-4 gap-y-1 text-sm text-muted tabular-nums">
          <span className="inline-flex items-center gap-1.5 font-semibold text-main">
            <Clock aria-hidden size={16} />
            {time}
          </span>
          <span className="inline-flex items-center gap-1.5">
            <Users aria-hidden size={16} />
            {tr("{{n}} pers.", { n: partySize })}
          </span>
          {phone && (
            <span className="inline-flex items-center gap-1.5">
              <Phone aria-hidden size={16} />
              {phone}
            </span>
          )}
          {tableName && <span>{tableTitle(tableName)}</span>}
        </span>
        {notes && <span className="line-clamp-2 text-sm text-muted">{notes}</span>}
      </button>
      {!isClosed && (
        <div className="relative mt-auto flex flex-wrap gap-2">
          {status === "CONFIRMED" && action("SEATED", tr("Installer"), "action")}
          {action("COMPLETED", tr("Termine"))}
          {action("NO_SHOW", "No-show")}
          {action("CANCELLED", tr("Annuler"))}
        </div>
      )}
    </article>
  );
}
