import { Minus, Plus } from "lucide-react";
import { useState } from "react";
import { currentTime } from "@/core/time/clock";
import { coversWord } from "@/floor/planTexts";
import { tr } from "@/i18n";
import { UnpaidOrders } from "@/orders/detail/TableOrders";
import type { OwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import type { TableReservation } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton, ToggleSwitch } from "@/ui/kit";
import type { Reservation } from "../reservations/reservation";
import { isReservationDue } from "./tableReservations";

export interface OpenTableDialogProps {
  tableName: string;
  reservation?: Reservation;
  /** What was ordered there at another device. */
  owed: readonly OwedElsewhere[];
  onCancel: () => void;
  onOpen: (covers: number, reservation?: TableReservation) => void;
}

const step = cn(ds.button.base, ds.button.secondary, ds.focusRing, "size-16 shrink-0");

/** How many sit down at a free table, and whether they are the guests it is kept for. */
export function OpenTableDialog({ tableName, reservation, owed, onCancel, onOpen }: OpenTableDialogProps) {
  const [covers, setCovers] = useState(reservation?.partySize ?? 2);
  const [isSeated, setSeated] = useState(
    () =>
      reservation !== undefined && (reservation.status === "SEATED" || isReservationDue(reservation, currentTime())),
  );

  return (
    <ModalShell
      title={tr("Ouverture de table")}
      onClose={onCancel}
      maxWidth="max-w-sm"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={onCancel}>
            {tr("Annuler")}
          </POSButton>
          <POSButton
            variant="action"
            onClick={() => onOpen(covers, reservation && { id: reservation.id, isTheirs: isSeated })}
          >
            {tr("Ouvrir la table")}
          </POSButton>
        </div>
      }
    >
      <div className="flex flex-col items-center gap-5 text-center">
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
        <div>
          <p className="mb-3 text-sm text-muted">{tr("Nombre de couverts")}</p>
          <div className="flex items-center gap-6">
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
    </ModalShell>
  );
}
