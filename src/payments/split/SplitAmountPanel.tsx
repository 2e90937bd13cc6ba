import { useId } from "react";
import { formatMoney, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { PaymentMethodButtons } from "./PaymentMethodButtons";
import type { SplitMethod } from "./splitMethods";
import { equalPart } from "./splitPayment";
import type { useSplitPayment } from "./useSplitPayment";

const EQUAL_PARTS = [2, 3, 4] as const;

const fillButton = cn(ds.button.base, ds.button.secondary, ds.focusRing, "min-h-12 flex-col gap-0 px-2 text-sm");

/** A free amount, or one of several equal parts of what is left. */
export function SplitAmountPanel({
  split,
  methods,
}: {
  split: ReturnType<typeof useSplitPayment>;
  methods?: readonly SplitMethod[] | undefined;
}) {
  const id = useId();
  const { remaining } = split;
  const fill = (amount: number) => split.setAmountText(amount.toFixed(2));

  return (
    <div className="flex flex-col gap-4">
      <div>
        <label htmlFor={id} className={ds.form.label}>
          {tr("Montant pour la prochaine personne")}
        </label>
        <div className="mt-1.5 flex gap-2">
          <input
            id={id}
            type="number"
            inputMode="decimal"
            step="0.01"
            min="0"
            max={remaining}
            placeholder={`${tr("Max")} ${formatMoney(remaining)}`}
            value={split.amountText}
            onChange={(event) => split.setAmountText(event.target.value)}
            className={cn(ds.form.input, "h-12 min-w-0 flex-1 text-lg font-semibold tabular-nums")}
          />
          <button
            type="button"
            disabled={remaining <= 0}
            onClick={() => fill(remaining)}
            className={cn(fillButton, "px-4")}
          >
            {tr("Reste")}
          </button>
        </div>
      </div>
      <div role="group" aria-labelledby={`${id}parts`}>
        <div id={`${id}parts`} className={ds.form.label}>
          {tr("Parts égales")}
        </div>
        <div className="mt-1.5 grid grid-cols-3 gap-2">
          {EQUAL_PARTS.map((people) => (
            <button
              key={people}
              type="button"
              disabled={remaining <= 0}
              onClick={() => fill(equalPart(remaining, people))}
              className={fillButton}
            >
              {tr("{{p0}} parts", { p0: people })}
              <span className="text-xs font-medium text-muted tabular-nums">
                {formatMoney(equalPart(remaining, people))}
              </span>
            </button>
          ))}
        </div>
      </div>
      <PaymentMethodButtons
        disabled={split.isCharging || !split.isAmountValid}
        isBlocked={split.isBlocked}
        labelOf={split.labelOf}
        onPick={split.payAmount}
        methods={methods}
      />
    </div>
  );
}
