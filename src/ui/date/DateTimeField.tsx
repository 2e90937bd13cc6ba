import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { DateField } from "./DateField";
import { TimeField } from "./TimeField";

export interface DateTimeFieldProps {
  /** "YYYY-MM-DDTHH:MM", with or without seconds, or empty. */
  value: string;
  onChange: (value: string) => void;
  label: string;
  className?: string;
  minuteStep?: number;
}

export function DateTimeField({ value, onChange, label, className, minuteStep }: DateTimeFieldProps) {
  const [date = "", time = ""] = value.split("T");

  return (
    <div className={cn("flex gap-2", className)}>
      <DateField
        label={label}
        value={date}
        onChange={(day) => onChange(day && `${day}T${time || "00:00"}`)}
        clearable
        className="min-w-0 flex-1"
      />
      <TimeField
        label={tr("{{p0}} (heure)", { p0: label })}
        value={time.slice(0, 5)}
        onChange={(next) => onChange(`${date}T${next || "00:00"}`)}
        minuteStep={minuteStep}
        disabled={!date}
        className="w-28 shrink-0"
      />
    </div>
  );
}
