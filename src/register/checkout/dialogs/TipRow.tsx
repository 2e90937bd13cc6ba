import { useId, useState } from "react";
import { currencySymbol, tr } from "@/i18n";
import { readAmount } from "@/payments/split/splitPayment";
import { cn, ds, POSButton } from "@/ui/kit";

const TIPS = [0, 1, 2, 5] as const;

const isPreset = (tip: number): boolean => (TIPS as readonly number[]).includes(tip);

export function TipRow({ tip, onTipChange }: { tip: number; onTipChange: (tip: number) => void }) {
  const id = useId();
  // The text while it is typed: "1." and "0.5" pass through amounts that have a button of their own.
  const [typed, setTyped] = useState<string | null>(null);
  const symbol = currencySymbol();

  return (
    <div className="flex items-center gap-2">
      <span id={id} className="w-20 shrink-0 text-sm font-semibold text-muted max-sm:w-auto">
        {tr("Pourboire")}
      </span>
      <div role="group" aria-labelledby={id} className="flex min-w-0 flex-1 gap-1.5">
        {TIPS.map((amount) => (
          <POSButton
            key={amount}
            variant={tip === amount ? "action" : "secondary"}
            size="sm"
            aria-pressed={tip === amount}
            onClick={() => {
              setTyped(null);
              onTipChange(amount);
            }}
            className="min-w-11 flex-1 px-1"
          >
            {amount === 0 ? tr("Non") : `${amount}${symbol}`}
          </POSButton>
        ))}
        <input
          type="number"
          inputMode="decimal"
          step="0.50"
          min="0"
          aria-label={`${tr("Pourboire")} (${symbol})`}
          placeholder={tr("Autre")}
          value={typed ?? (isPreset(tip) ? "" : tip)}
          onChange={(event) => {
            setTyped(event.target.value);
            onTipChange(Math.max(0, readAmount(event.target.value)));
          }}
          onBlur={() => setTyped(null)}
          className={cn(ds.form.surfaceInput, "w-20 min-w-0 px-2 tabular-nums")}
        />
      </div>
    </div>
  );
}
