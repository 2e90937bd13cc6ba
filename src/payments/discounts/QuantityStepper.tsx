import { Minus, Plus } from "lucide-react";
import { cn, ds } from "@/ui/kit";

export interface QuantityStepperProps {
  value: number;
  max: number;
  /** One, unless nothing may be chosen too. */
  min?: number;
  onChange: (value: number) => void;
  /** Names the group for those who do not see what stands beside it. */
  label?: string;
  lessLabel: string;
  moreLabel: string;
}

/** Some of a line's units: 2/5. */
export function QuantityStepper({ value, max, min = 1, onChange, label, lessLabel, moreLabel }: QuantityStepperProps) {
  const button = cn(ds.iconButton, "border border-border bg-surface text-main");

  return (
    // A fieldset would bring a frame and a legend of its own.
    <div role="group" aria-label={label} className="flex shrink-0 items-center gap-2">
      <button
        type="button"
        aria-label={lessLabel}
        disabled={value <= min}
        onClick={() => onChange(value - 1)}
        className={button}
      >
        <Minus aria-hidden size={18} />
      </button>
      <span className="min-w-12 text-center text-lg font-bold tabular-nums">{`${value}/${max}`}</span>
      <button
        type="button"
        aria-label={moreLabel}
        disabled={value >= max}
        onClick={() => onChange(value + 1)}
        className={button}
      >
        <Plus aria-hidden size={18} />
      </button>
    </div>
  );
}
