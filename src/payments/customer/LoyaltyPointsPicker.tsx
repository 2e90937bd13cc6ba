import { Minus, Plus } from "lucide-react";
import { useState } from "react";
import { formatMoney, tr } from "@/i18n";
import { clampPointsChoice, pointsToEuros } from "@/pricing/loyalty";
import { cn, ds, POSButton } from "@/ui/kit";

export interface LoyaltyPointsPickerProps {
  balance: number;
  usablePoints: number;
  eurosPer100: number;
  onUse: (points: number) => void;
  /** What the usable points are usable on. */
  scopeLabel?: string;
}

/** How many of a customer's points to spend, and what they take off. */
export function LoyaltyPointsPicker({
  balance,
  usablePoints,
  eurosPer100,
  onUse,
  scopeLabel = tr("utilisables sur ce panier"),
}: LoyaltyPointsPickerProps) {
  // Without a choice, all that can be used: also when the cart has grown since.
  const [choice, setChoice] = useState<number | null>(null);
  const [isEmptied, setIsEmptied] = useState(false);
  if (usablePoints <= 0)
    return (
      <p className="text-sm text-muted">{`${balance} ${tr("points disponibles · ajoutez des articles pour les utiliser")}`}</p>
    );

  const points = clampPointsChoice(choice ?? usablePoints, usablePoints);
  const step = cn(ds.iconButton, "border border-border bg-surface text-main");

  const move = (to: number) => {
    setIsEmptied(false);
    setChoice(clampPointsChoice(to, usablePoints));
  };

  return (
    <div className="flex flex-col gap-2">
      <p className="text-sm text-muted">{`${balance} ${tr("points disponibles ·")} ${usablePoints} ${scopeLabel}`}</p>
      <div className="flex flex-wrap items-center gap-2">
        <button
          type="button"
          aria-label={tr("Moins de points")}
          disabled={points <= 1}
          onClick={() => move(points - 1)}
          className={step}
        >
          <Minus aria-hidden size={18} />
        </button>
        <input
          // A number field says of "1o" that it is empty, and all points would be used.
          type="text"
          inputMode="decimal"
          autoComplete="off"
          aria-label={tr("Points à utiliser")}
          // An emptied field stays empty while the next number is typed, though all points count meanwhile.
          value={isEmptied ? "" : points}
          onBlur={() => setIsEmptied(false)}
          onChange={({ target }) => {
            const [typed] = /\d+/.exec(target.value) ?? [];
            // A letter is no number: in an emptied field too it brings none back, which the next figure would go on.
            if (!typed && target.value) return;
            setIsEmptied(!typed);
            setChoice(typed ? clampPointsChoice(Number(typed), usablePoints) : null);
          }}
          className={cn(ds.input, "w-20 text-center text-base font-semibold tabular-nums")}
        />
        <button
          type="button"
          aria-label={tr("Plus de points")}
          disabled={points >= usablePoints}
          onClick={() => move(points + 1)}
          className={step}
        >
          <Plus aria-hidden size={18} />
        </button>
        <output className="min-w-16 font-semibold tabular-nums">{`= ${formatMoney(pointsToEuros(points, eurosPer100), { compact: true })}`}</output>
        <POSButton
          variant="secondary"
          size="sm"
          onClick={() => onUse(points)}
          className="min-w-24 flex-1 px-4 text-action-text"
        >
          {tr("Utiliser")}
        </POSButton>
      </div>
    </div>
  );
}
