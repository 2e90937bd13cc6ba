import { Minus, Plus } from "lucide-react";
import { useState } from "react";
import { currentTime } from "@/core/time/clock";
import { coversWord } from "@/floor/planTexts";
import { tr } from "@/i18n";
import { UnpaidOrders } from "@/orders/detail/TableOrders";
import type { OwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { NotedGuests } from "@/register/table/NotedGuests";
import type { Reservation } from "@/tables/reservations/reservation";
import { isReservationDue } from "@/tables/reservations/tableReservations";
import type { TableReservation } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton, ToggleSwitch } from "@/ui/kit";

export interface OpenTableDialogProps {
  tableName: string;
  /** The one that the table is kept for. */
  reservation?: Reservation;
  /** All whose guests may be these, with what they said when they booked. */
  noted: readonly Reservation[];
  /** What was ordered there at another device. */
  owed: readonly OwedElsewhere[];
  onCancel: () => void;
  onOpen: (covers: number, reservation?: TableReservation) => void;
}

const step = cn(ds.button.base, ds.button.secondary, ds.focusRing, "size-16 shrink-0");

/**
 * Grows upwards: who opens tables all evening finds the buttons where they were, whatever is to be read, and when. An
 * allergy that has to be scrolled to is not read: a full evening's notes have room beside the covers, or on a phone
 * above them.
 */
const PLACE =
  "items-end pb-[max(calc(var(--covered-bottom)+16px),calc(50dvh-168px))] max-sm:pb-[calc(var(--covered-bottom)+16px)]";

/** How many sit down at a free table, and whether they are the guests it is kept for. */
export function OpenTableDialog({ tableName, reservation, noted, owed, onCancel, onOpen }: OpenTableDialogProps) {
  const [covers, setCovers] = useState(reservation?.partySize ?? 2);
  const [isSeated, setSeated] = useState(
    () =>
      reservation !== undefined && (reservation.status === "SEATED" || isReservationDue(reservation, currentTime())),
  );

  const others = noted.filter(({ id }) => id !== reservation?.id);

  return (
    <DialogFrame
      label={tr("Ouverture de table")}
      onDismiss={onCancel}
      maxWidth="max-w-sm"
      className="sm:max-w-2xl"
      layerClassName={PLACE}
    >
      <DialogHeader onClose={onCancel}>{tr("Ouverture de table")}</DialogHeader>
      <div className="flex min-h-0 flex-1 flex-col sm:flex-row">
        <DialogBody className="flex flex-col items-center gap-3 pb-0 text-center sm:pb-5">
          <p className="font-display text-3xl font-bold">{tableLabel(tableName)}</p>
          {owed.length > 0 && (
            <div className="w-full">
              <UnpaidOrders owed={owed} />
            </div>
          )}
          {reservation && (
            <div className="flex w-full items-center justify-between gap-3 rounded-md bg-action/10 px-4 py-3 text-start text-sm">
              <span className="min-w-0">
                <span className="block text-muted">{tr("Reservation")}</span>
                <strong className="break-words">
                  {reservation.customerName} — {reservation.time}
                </strong>
                {reservation.notes && (
                  <strong className="block whitespace-pre-line break-words text-warning">{reservation.notes}</strong>
                )}
                <span className="block text-muted">{tr("Ces clients sont arrivés")}</span>
              </span>
              <ToggleSwitch checked={isSeated} onChange={setSeated} label={tr("Ces clients sont arrivés")} />
            </div>
          )}
          <NotedGuests guests={others} />
        </DialogBody>
        <div className="shrink-0 p-5 text-center sm:self-end">
          <p className="mb-3 text-sm text-muted">{tr("Nombre de couverts")}</p>
          <div className="flex items-center justify-center gap-6">
            <button
              type="button"
              aria-label={tr("Un couvert de moins")}
              disabled={covers <= 1}
              onClick={() => setCovers(covers - 1)}
              className={step}
            >
              <Minus aria-hidden size={24} />
            </button>
            <p aria-live="polite" className="w-24">
              <span className="block font-display text-5xl font-bold tabular-nums">{covers}</span>
              <span className="text-sm text-muted">{coversWord(covers)}</span>
            </p>
            <button
              type="button"
              aria-label={tr("Un couvert de plus")}
              onClick={() => setCovers(covers + 1)}
              className={step}
            >
              <Plus aria-hidden size={24} />
            </button>
          </div>
        </div>
      </div>
      <footer className={cn(ds.dialogActions, "shrink-0 border-t border-border px-5 py-3")}>
        <POSButton variant="secondary" onClick={onCancel}>
          {tr("Annuler")}
        </POSButton>
        <POSButton
          variant="action"
          onClick={() => onOpen(covers, reservation && { id: reservation.id, isTheirs: isSeated })}
        >
          {tr("Ouvrir la table")}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
