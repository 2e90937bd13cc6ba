import { Dices } from "lucide-react";
import { useRef } from "react";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { generatePin, PIN_LENGTH, readPin } from "./pins";

interface PinFieldProps {
  value: string;
  onChange: (pin: string) => void;
  label: string;
  hint: string;
}

export function PinField({ value, onChange, label, hint }: PinFieldProps) {
  const input = useRef<HTMLInputElement>(null);

  return (
    <div>
      <p className={cn(ds.form.label, "mb-1.5")}>{label}</p>
      <div className="flex items-center gap-3">
        <div className="relative rounded-md focus-within:ring-4 focus-within:ring-action/20">
          <button
            type="button"
            // Tab leads to the field itself: the boxes look like it, and digits typed on a button go nowhere.
            tabIndex={-1}
            aria-label={tr("Saisir le code PIN")}
            onClick={() => input.current?.focus()}
            className="flex gap-2 rounded-md"
          >
            {Array.from({ length: PIN_LENGTH }, (_, index) => (
              <span
                key={index}
                className={cn(
                  "flex size-12 items-center justify-center rounded-md border font-display text-xl font-bold",
                  index === value.length ? "border-action-text" : "border-border",
                  "bg-background",
                )}
              >
                {value[index] ?? ""}
              </span>
            ))}
          </button>
          <input
            ref={input}
            aria-label={tr("Code PIN")}
            inputMode="numeric"
            autoComplete="off"
            value={value}
            onChange={({ target }) => onChange(readPin(target.value))}
            className="pointer-events-none absolute inset-0 opacity-0"
          />
        </div>
        <POSButton variant="secondary" size="sm" onClick={() => onChange(generatePin())}>
          <Dices aria-hidden size={18} />
          {tr("Générer")}
        </POSButton>
      </div>
      <p className="mt-1.5 text-sm text-muted">{hint}</p>
    </div>
  );
}
