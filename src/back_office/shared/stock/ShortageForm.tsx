import { Field } from "@/back_office/shared/Field";
import { inHours, tomorrowMorning } from "@/back_office/shared/saleStop";
import { toDatetimeLocalValue } from "@/core/menu/availability";
import { tr } from "@/i18n";
import { DateTimeField } from "@/ui/date";
import { POSButton } from "@/ui/kit";

export interface Shortage {
  /** Local date and time; empty while none is chosen. */
  until: string;
  /** Kept as written, in French: it is part of the record and not of the screen. */
  reason: string;
}

interface ShortageFormProps {
  shortage: Shortage;
  onChange: (changes: Partial<Shortage>) => void;
  dateLabel: string;
  /** The reason that a choice of hours stands for. */
  reasonOf?: (hours: string) => string;
}

const presets = () => [
  { label: tr("1h"), hours: 1 },
  { label: tr("2h"), hours: 2 },
  { label: tr("24h"), hours: 24 },
  { label: tr("Demain") },
];

/** Until when something is off sale: one tap, or a date. */
export function ShortageForm({ shortage, onChange, dateLabel, reasonOf = (hours) => hours }: ShortageFormProps) {
  const choose = (hours: number | undefined) => {
    const end = hours ? inHours(hours) : tomorrowMorning();
    onChange({
      until: toDatetimeLocalValue(end.toISOString()),
      reason: hours ? reasonOf(`${hours}h`) : "Jusqu a demain",
    });
  };

  return (
    <>
      <div className="grid grid-cols-4 gap-2">
        {presets().map(({ label, hours }) => (
          <POSButton key={label} variant="secondary" size="sm" onClick={() => choose(hours)} className="px-2">
            {label}
          </POSButton>
        ))}
      </div>
      <Field label={dateLabel}>
        <DateTimeField label={dateLabel} value={shortage.until} onChange={(until) => onChange({ until })} />
      </Field>
    </>
  );
}
