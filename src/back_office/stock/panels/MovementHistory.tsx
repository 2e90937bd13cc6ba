/*
 * Lists the movements of a product that the caller has loaded, and offers more while the total is
 * higher than the number of rows shown. It holds no state: onMore asks the caller for a longer
 * list, which comes back through history.
 */
import { LoaderCircle } from "lucide-react";
import type { MovementPage } from "@/back_office/shared/stock/movementPages";
import { formatMovementDelta } from "@/back_office/shared/stock/movementText";
import type { StockMovement } from "@/back_office/shared/stock/records";
import type { MovementType } from "@/core/menu/stockRules";
import { formatDayAndTime, tr } from "@/i18n";
import { cn, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import type { Loaded } from "@/ui/page/useLoaded";

/**
 * The Record type demands an entry for each movement type, so a new one does not compile without a
 * tone. ADJUSTMENT has its own because it sets a count and is no plain gain or loss.
 */
const TONES: Readonly<Record<MovementType, string>> = {
  IN: "text-success",
  OUT: "text-error",
  WASTE: "text-error",
  ADJUSTMENT: "text-varno-blue-700",
};

interface MovementHistoryProps {
  /**
   * The value is a whole page with data and total. LoadedList gets only the rows, while the total
   * decides on the button.
   */
  history: Loaded<MovementPage<StockMovement> & { isLastSeen: boolean }>;
  onMore: () => void;
}

/** What happened to one product, newest first. */
export function MovementHistory({ history, onMore }: MovementHistoryProps) {
  // With a total of 23 and steps of 10, the button stays at 10 and 20 rows and goes at 23. While
  // no page is there, the total counts as 0. During loading the button is disabled, so one press
  // adds one step.
  const { value, isLoading } = history;

  return (
    <LoadedList
      of={{ ...history, value: value?.data, isLastSeen: value?.isLastSeen }}
      loading={<p className="text-sm text-muted">{tr("Chargement...")}</p>}
      empty={<p className="text-sm text-muted">{tr("Aucun mouvement enregistre")}</p>}
    >
      {(movements) => (
        <>
          <ul className="divide-y divide-border">
            {movements.map(({ id, type, quantity, reason, createdBy, createdAt }) => (
              <li key={id} className="flex items-baseline gap-3 py-2 text-sm">
                <span className={cn("w-24 shrink-0 font-semibold tabular-nums", TONES[type])}>
                  {formatMovementDelta(type, quantity)}
                </span>
                <span title={reason} className="min-w-0 flex-1 truncate">
                  {reason}
                </span>
                {createdBy && <span className="max-w-24 truncate text-xs text-muted max-md:hidden">{createdBy}</span>}
                <span className="shrink-0 text-xs text-muted tabular-nums">{formatDayAndTime(createdAt)}</span>
              </li>
            ))}
          </ul>
          {movements.length < (value?.total ?? 0) && (
            <POSButton variant="secondary" disabled={isLoading} onClick={onMore}>
              {isLoading && <LoaderCircle aria-hidden size={16} className="animate-spin" />}
              {tr("Charger plus")}
            </POSButton>
          )}
        </>
      )}
    </LoadedList>
  );
}
