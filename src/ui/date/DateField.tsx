import { Calendar } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { POSButton } from "../kit/POSButton";
import { formatDay, isDay, isWithin, monthOf, todayKey } from "./calendar";
import { MonthCalendar } from "./MonthCalendar";
import { PickerField } from "./PickerField";

export interface DateFieldProps {
  /** "YYYY-MM-DD", or empty. */
  value: string;
  onChange: (day: string) => void;
  min?: string;
  max?: string;
  label: string;
  placeholder?: string;
  clearable?: boolean;
  disabled?: boolean;
  className?: string;
  todayLabel?: string;
  yearSelect?: boolean;
}

export function DateField({
  value,
  onChange,
  min,
  max,
  label,
  placeholder = label,
  clearable = false,
  disabled = false,
  className,
  todayLabel = tr("Aujourd'hui"),
  yearSelect,
}: DateFieldProps) {
  const [month, setMonth] = useState(() => monthOf(isDay(value) ? value : todayKey()));
  const canClear = clearable && !disabled && value !== "";

  return (
    <PickerField
      icon={Calendar}
      label={label}
      text={formatDay(value, "field")}
      placeholder={placeholder}
      disabled={disabled}
      onClear={canClear ? () => onChange("") : undefined}
      onOpen={() => {
        if (isDay(value)) setMonth(monthOf(value));
      }}
      className={className}
    >
      {(close) => {
        const choose = (day: string) => {
          onChange(day);
          close();
        };

        const today = todayKey();

        return (
          <div className="p-3">
            <MonthCalendar
              month={month}
              onMonth={setMonth}
              min={min}
              max={max}
              yearSelect={yearSelect}
              markOf={(day) => (day === value ? "end" : undefined)}
              onChoose={choose}
            />
            <div className="mt-2 flex justify-between gap-2 border-t border-border pt-2">
              <POSButton
                variant="ghost"
                size="sm"
                disabled={!isWithin(today, min, max)}
                onClick={() => choose(today)}
                className="text-action-text"
              >
                {todayLabel}
              </POSButton>
              {canClear && (
                <POSButton variant="ghost" size="sm" onClick={() => choose("")}>
                  {tr("Effacer")}
                </POSButton>
              )}
            </div>
          </div>
        );
      }}
    </PickerField>
  );
}
