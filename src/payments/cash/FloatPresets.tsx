import { currencySymbol } from "@/i18n";
import { cn } from "@/ui/kit";
import { OPENING_FLOAT_PRESETS } from "./amountKeypad";

/** The usual floats, for one tap. */
export const FloatPresets = ({ amount, onChoose }: { amount: number; onChoose: (text: string) => void }) => (
  <div className="grid grid-cols-5 gap-1.5">
    {OPENING_FLOAT_PRESETS.map((preset) => (
      <button
        key={preset}
        type="button"
        aria-pressed={preset === amount}
        onClick={() => onChoose(String(preset))}
        className={cn(
          "focus-halo h-11 rounded-md border text-sm font-semibold tabular-nums transition-colors",
          preset === amount
            ? "border-action-text bg-action/12 text-action-text"
            : "border-border text-main can-hover:bg-surface-2",
        )}
      >
        {preset} {currencySymbol()}
      </button>
    ))}
  </div>
);
