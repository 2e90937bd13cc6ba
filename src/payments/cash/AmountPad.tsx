import { Delete } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { eraseAmount, typeAmount } from "./amountKeypad";

const KEYS = ["7", "8", "9", "4", "5", "6", "1", "2", "3", ".", "0"];

interface AmountPadProps {
  onChange: (change: (text: string) => string) => void;
  className?: string;
}

/** The keys that an amount is typed with. They stand as on a till, also where people read from right to left. */
export function AmountPad({ onChange, className }: AmountPadProps) {
  return (
    <div dir="ltr" data-taps="type" className={cn(ds.keypad.grid, className)}>
      {KEYS.map((key) => (
        <button
          key={key}
          type="button"
          onClick={() => onChange((text) => typeAmount(text, key))}
          className={ds.keypad.key}
        >
          {key}
        </button>
      ))}
      <button
        type="button"
        aria-label={tr("Effacer")}
        onClick={() => onChange(eraseAmount)}
        className={ds.keypad.erase}
      >
        <Delete aria-hidden size={24} />
      </button>
    </div>
  );
}
