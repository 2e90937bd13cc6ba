import { twoDigits } from "@/core/lib/text";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";

const HOURS = Array.from({ length: 24 }, (_, hour) => twoDigits(hour));
const QUARTERS = ["00", "15", "30", "45"];

export interface RangeTimeSelectProps {
  value: string;
  onChange: (time: string) => void;
  label: string;
}

/** One end of a range's hours, or no time at all. */
export function RangeTimeSelect({ value, onChange, label }: RangeTimeSelectProps) {
  const [hour = "", minutes = ""] = value.split(":");
  const options = !minutes || QUARTERS.includes(minutes) ? QUARTERS : [minutes, ...QUARTERS];
  const look = cn(ds.select, "px-2 tabular-nums");

  return (
    <span dir="ltr" className="inline-flex items-center gap-1">
      <select
        aria-label={tr("{{p0}} : heure", { p0: label })}
        value={hour}
        onChange={(event) => onChange(event.target.value ? `${event.target.value}:${minutes || "00"}` : "")}
        className={look}
      >
        <option value="">--</option>
        {HOURS.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
      :
      <select
        aria-label={tr("{{p0}} : minutes", { p0: label })}
        value={minutes || "00"}
        disabled={!hour}
        onChange={(event) => onChange(`${hour}:${event.target.value}`)}
        className={cn(look, "disabled:opacity-50")}
      >
        {options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
    </span>
  );
}
