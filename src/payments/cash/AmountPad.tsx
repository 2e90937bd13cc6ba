import { Delete } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { CASH_KEYS, type CashKey } from "./cashTender";

interface AmountPadProps {
  onKey: (key: CashKey) => void;
  className?: string;
}

/**
 * The keys that an amount is typed with, in the same places on every screen: 20, typed by heart, would be 80 on another
 * pad. They stand so also where people read from right to left.
 */
export const AmountPad = ({ onKey, className }: AmountPadProps) => (
  <div dir="ltr" data-taps="type" className={cn(ds.keypad.grid, className)}>
    {CASH_KEYS.map((key) => (
      <button
        key={key}
        type="button"
        aria-label={key === "←" ? tr("Effacer") : key}
        onClick={() => onKey(key)}
        className={key === "←" ? ds.keypad.erase : ds.keypad.key}
      >
        {key === "←" ? <Delete aria-hidden size={24} /> : key}
      </button>
    ))}
  </div>
);
