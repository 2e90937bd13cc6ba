import { toggled } from "@/core/lib/toggled";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { TimeField } from "./TimeField";

export interface ScheduleFieldsProps {
  availableFrom: string;
  availableTo: string;
  /** 0 is Sunday. */
  availableDays: readonly number[];
  onFromChange: (time: string) => void;
  onToChange: (time: string) => void;
  onDaysChange: (days: number[]) => void;
}

const weekdays = () => [
  { day: 1, label: tr("Lun") },
  { day: 2, label: tr("Mar") },
  { day: 3, label: tr("Mer") },
  { day: 4, label: tr("Jeu") },
  { day: 5, label: tr("Ven") },
  { day: 6, label: tr("Sam") },
  { day: 0, label: tr("Dim") },
];

/** A slot that comes back every week. */
export function ScheduleFields({
  availableFrom,
  availableTo,
  availableDays,
  onFromChange,
  onToChange,
  onDaysChange,
}: ScheduleFieldsProps) {
  const toggle = (day: number) => onDaysChange(toggled(availableDays, day));

  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-2 gap-3">
        <div>
          <p className={cn(ds.form.label, "mb-1.5")}>{tr("De")}</p>
          <TimeField label={tr("De")} value={availableFrom} onChange={onFromChange} clearable />
        </div>
        <div>
          <p className={cn(ds.form.label, "mb-1.5")}>{tr("À")}</p>
          <TimeField label={tr("À")} value={availableTo} onChange={onToChange} clearable />
        </div>
      </div>
      <div role="group" aria-label={tr("Jours")}>
        <p className={cn(ds.form.label, "mb-1.5")}>{tr("Jours")}</p>
        <div className="grid grid-cols-7 gap-1">
          {weekdays().map(({ day, label }) => {
            const chosen = availableDays.includes(day);

            return (
              <button
                key={day}
                type="button"
                aria-pressed={chosen}
                onClick={() => toggle(day)}
                className={cn(
                  "focus-halo h-11 min-w-0 rounded-sm border text-sm font-semibold transition-colors",
                  chosen
                    ? "border-transparent bg-action text-action-foreground"
                    : "border-border bg-surface text-muted can-hover:text-main",
                )}
              >
                {label}
              </button>
            );
          })}
        </div>
      </div>
    </div>
  );
}
