import { useState } from "react";
import { readDecimal } from "@/core/lib/money";
import { currencySymbol, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

const TIP_PRESETS = [5, 10, 20] as const;

export interface TableTipPickerProps {
  tip: number;
  servedBy: string | undefined;
  onChange: (tip: number) => void;
}

/** What the guest who pays gives to whoever served them. */
export function TableTipPicker({ tip, servedBy, onChange }: TableTipPickerProps) {
  /** What is being typed: "2," is not an amount yet, and must not be taken away. */
  const [text, setText] = useState<string | null>(null);
  const isOther = tip > 0 && !TIP_PRESETS.some((preset) => preset === tip);
  const cell = "h-11 min-w-0 px-1 text-sm";

  return (
    <div data-keyboard-when-touched className="flex flex-col gap-1.5 max-md:order-1 sideways:order-1">
      <div className="flex items-baseline justify-between gap-2 text-sm">
        <span className="font-semibold">{tr("Pourboire")}</span>
        {tip > 0 && servedBy && <span className="truncate text-muted">{tr("pour {{p0}}", { p0: servedBy })}</span>}
      </div>
      <div className="grid grid-cols-5 gap-1.5">
        {[0, ...TIP_PRESETS].map((amount) => (
          <button
            key={amount}
            type="button"
            aria-pressed={amount === tip}
            onClick={() => {
              setText(null);
              onChange(amount);
            }}
            className={cn(ds.button.base, ds.focusRing, amount === tip ? ds.button.action : ds.button.secondary, cell)}
          >
            {amount === 0 ? tr("Aucun") : `${amount} ${currencySymbol()}`}
          </button>
        ))}
        <input
          inputMode="decimal"
          aria-label={tr("Autre montant de pourboire")}
          placeholder={tr("Autre")}
          value={text ?? (isOther ? String(tip) : "")}
          onBlur={() => setText(null)}
          onChange={({ target }) => {
            setText(target.value);
            onChange(Math.max(0, readDecimal(target.value) || 0));
          }}
          className={cn(ds.input, cell, "w-full text-center font-semibold tabular-nums")}
        />
      </div>
    </div>
  );
}
