import { Clock } from "lucide-react";
import { useRef, useState } from "react";
import { twoDigits } from "@/core/lib/text";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { PickerField } from "./PickerField";

export interface TimeFieldProps {
  /** "HH:MM", or empty. */
  value: string;
  onChange: (time: string) => void;
  label: string;
  placeholder?: string;
  minuteStep?: number;
  clearable?: boolean;
  disabled?: boolean;
  className?: string;
}

const HOURS = Array.from({ length: 24 }, (_, hour) => twoDigits(hour));

const cell = (chosen: boolean) =>
  cn(
    "h-11 rounded-sm text-[15px] tabular-nums transition-colors focus-visible:-outline-offset-2",
    chosen ? "bg-action font-bold text-action-foreground" : "can-hover:bg-surface-2 active:bg-surface-2",
  );

export function TimeField({
  value,
  onChange,
  label,
  placeholder = "--:--",
  minuteStep = 5,
  clearable = false,
  disabled = false,
  className,
}: TimeFieldProps) {
  const [valueHour = "", valueMinutes = ""] = value.split(":");
  const [pendingHour, setPendingHour] = useState("");
  /** An hour was chosen, and no minutes yet. */
  const isHourAlone = useRef(false);
  const hour = pendingHour || valueHour;
  const minutes = Array.from({ length: Math.ceil(60 / minuteStep) }, (_, index) => twoDigits(index * minuteStep));

  return (
    <PickerField
      icon={Clock}
      label={label}
      text={value}
      placeholder={placeholder}
      disabled={disabled}
      onClear={clearable && !disabled && value ? () => onChange("") : undefined}
      onOpen={() => setPendingHour(valueHour)}
      onClosed={() => {
        if (isHourAlone.current) onChange(`${hour}:${valueMinutes || "00"}`);
        isHourAlone.current = false;
      }}
      className={className}
    >
      {(close) => (
        <div className="w-[300px] max-w-full p-3">
          <p className={cn(ds.text.eyebrow, "mb-1.5")}>{tr("Heure")}</p>
          <div className="grid grid-cols-6 gap-0.5">
            {HOURS.map((option) => (
              <button
                key={option}
                type="button"
                aria-pressed={option === hour}
                onClick={() => {
                  setPendingHour(option);
                  isHourAlone.current = true;
                }}
                className={cell(option === hour)}
              >
                {option}
              </button>
            ))}
          </div>
          <p className={cn(ds.text.eyebrow, "mt-3 mb-1.5")}>{tr("Minutes")}</p>
          <div className={cn("grid gap-0.5", minutes.length > 4 ? "grid-cols-6" : "grid-cols-4")}>
            {minutes.map((option) => {
              const chosen = value !== "" && option === valueMinutes && hour === valueHour;

              return (
                <button
                  key={option}
                  type="button"
                  aria-pressed={chosen}
                  onClick={() => {
                    isHourAlone.current = false;
                    onChange(`${hour || "12"}:${option}`);
                    close();
                  }}
                  className={cell(chosen)}
                >
                  :{option}
                </button>
              );
            })}
          </div>
        </div>
      )}
    </PickerField>
  );
}
