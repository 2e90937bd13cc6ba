/*
 * Shows the stock count in one of two forms. An uncounted product gets a single button that turns
 * counting on. A counted one shows its number, which a tap swaps for a CountField, with the alert
 * threshold and the way back to unlimited below. Saving is left to the callbacks; the only state
 * here is whether the number is being edited.
 */
import { Infinity as InfinityIcon } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { CountField } from "./CountField";

interface StockCountProps {
  /**
   * Null means that nobody counts, while 0 is a real count of none left.
   */
  quantity: number | null;
  lowStockThreshold: number;
  /** What it means that nobody counts them. None where it is off sale all the same. */
  uncountedNote: string | false;
  onCount: (count: number) => Promise<unknown>;
  onThreshold: (count: number) => Promise<unknown>;
  onTrack: () => void;
  onUntrack: () => void;
  /** Beside the count. */
  children?: ReactNode;
}

const figure =
  "focus-halo flex h-12 min-w-20 items-center justify-center rounded-md border border-border bg-surface px-4 font-display text-2xl font-bold tabular-nums can-hover:bg-surface-2";

/** How many there are, to be read and to be put right. */
export function StockCount({
  quantity,
  lowStockThreshold,
  uncountedNote,
  onCount,
  onThreshold,
  onTrack,
  onUntrack,
  children,
}: StockCountProps) {
  // Set by a tap on the number and cleared by onEnd, which CountField calls after a commit as well
  // as after Escape. The number therefore comes back even when nothing was saved.
  const [isCounting, setCounting] = useState(false);
  const id = useId();

  // Compares with null and not for falsiness, so that a count of 0 keeps its field and buttons.
  // The hooks stand above this return because React needs them in the same order in each render.
  // The children are not rendered here.
  if (quantity === null) {
    return (
      <div className="flex flex-col items-start gap-3 pb-4">
        <button
          type="button"
          title={tr("Cliquer pour activer un stock limite")}
          onClick={onTrack}
          className={cn(figure, "gap-2 text-lg")}
        >
          <InfinityIcon aria-hidden size={20} />
          {tr("Illimite")}
        </button>
        {uncountedNote && <p className="text-sm text-muted">{uncountedNote}</p>}
      </div>
    );
  }

  // Neither CountField is optional, so an emptied one is refused before onCommit. The fallback to
  // 0 in the callbacks only satisfies the type and does not turn an empty field into zero.
  return (
    <div className="flex flex-col gap-3 pb-4">
      <div className="flex flex-wrap items-center gap-2">
        {isCounting ? (
          <CountField
            value={quantity}
            aria-label={tr("Quantite")}
            autoFocus
            onCommit={(count) => onCount(count ?? 0)}
            onEnd={() => setCounting(false)}
            className="h-12 w-24 text-center font-display text-2xl font-bold"
          />
        ) : (
          <button type="button" title={tr("Cliquer pour editer")} onClick={() => setCounting(true)} className={figure}>
            {quantity}
          </button>
        )}
        {children}
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <label htmlFor={id} className={ds.form.label}>
          {tr("Seuil alerte")}
        </label>
        <CountField
          id={id}
          value={lowStockThreshold}
          onCommit={(count) => onThreshold(count ?? 0)}
          className="w-20 text-center"
        />
        <button
          type="button"
          onClick={onUntrack}
          className="focus-halo ms-auto min-h-11 rounded-sm text-sm font-semibold text-action-text underline-offset-4 can-hover:underline"
        >
          {tr("Passer en illimite")}
        </button>
      </div>
    </div>
  );
}
