import { Delete } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { eraseAmount, typeAmount } from "./amountKeypad";

const KEYS = ["7", "8", "9", "4", "5", "6", "1", "2", "3", ".", "0"];
const keyClass = "focus-halo grid h-[clamp(2.75rem,7.5dvh,3.5rem)] place-items-center rounded-md font-display text-2xl font-semibold transition-colors";

interface AmountPadProps {
  onChange: (change: (text: string) => string) => void;
  className?: string;
}

/** The keys that an amount is typed with. They stand as on a till, also where people read from right to left. */
export function AmountPad({ onChange, className }: AmountPadProps) {
  return (
    <div dir="ltr" className={cn("grid grid-cols-3 gap-1.5", className)}>
      {KEYS.map((key) => (
        <button key={key} type="button" onClick={() => onChange((text) => typeAmount(text, key))} className={cn(keyClass, "bg-surface-2 text-main can-hover:bg-border active:bg-border")}>
          {key}
        </button>
      ))}
      <button type="button" aria-label={tr("Effacer")} onClick={() => onChange(eraseAmount)} className={cn(keyClass, "text-muted can-hover:bg-surface-2 active:bg-surface-2")}>
        <Delete aria-hidden size={24} />
      </button>
    </div>
  );
}
