import { MonitorSmartphone } from "lucide-react";
import type { Device } from "@/core/device/devices";
import { tr } from "@/i18n";
import { TimeField } from "@/ui/date";
import { cn, ds, Panel, ToggleSwitch } from "@/ui/kit";
import { dayLabels, formatWorkHours, toggledDay, type WorkHours } from "./access";

export interface EmployeeAccessSectionProps {
  tills: readonly Device[];
  selection: readonly string[];
  onSelect: (identifiers: string[]) => void;
  workDays: readonly number[];
  onWorkDays: (days: number[]) => void;
  workHours: WorkHours;
  onWorkHours: (hours: WorkHours) => void;
}

/** On which tills a member signs in, and when they work. */
export function EmployeeAccessSection({
  tills,
  selection,
  onSelect,
  workDays,
  onWorkDays,
  workHours,
  onWorkHours,
}: EmployeeAccessSectionProps) {
  return (
    <>
      <Panel as="section">
        <h2 className={ds.text.sectionTitle}>{tr("Appareils autorisés")}</h2>
        {tills.length === 0 && (
          <p className="mt-2 text-sm text-muted">{tr("Aucune caisse enregistrée pour le moment.")}</p>
        )}
        <ul className="mt-2 divide-y divide-border">
          {tills.map(({ identifier, name }) => {
            const isOn = selection.includes(identifier);

            return (
              <li key={identifier} className="flex min-h-13 items-center gap-3">
                <MonitorSmartphone aria-hidden size={20} className="text-muted" />
                <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
                <ToggleSwitch
                  size="settings"
                  label={`${tr("Autoriser")} ${name}`}
                  checked={isOn}
                  onChange={() =>
                    onSelect(isOn ? selection.filter((known) => known !== identifier) : [...selection, identifier])
                  }
                />
              </li>
            );
          })}
        </ul>
        {tills.length > 0 && selection.length === 0 && (
          <p className="mt-2 text-sm text-error">
            {tr("Coche au moins un appareil : sinon ce caissier ne pourrait plus se connecter.")}
          </p>
        )}
      </Panel>
      <Panel as="section">
        <h2 className={ds.text.sectionTitle}>{tr("Planning de la semaine")}</h2>
        <div className="mt-3 grid grid-cols-4 gap-2 sm:grid-cols-7">
          {dayLabels().map((label, day) => {
            const works = workDays.includes(day);

            return (
              <button
                key={label}
                type="button"
                aria-pressed={works}
                onClick={() => onWorkDays(toggledDay(workDays, day))}
                className={cn(
                  "focus-halo flex min-h-14 flex-col items-center justify-center rounded-md border px-1 text-sm",
                  works ? "border-action bg-action/10 text-action-text" : "border-border text-muted",
                )}
              >
                <strong>{label}</strong>
                <span className="text-xs">{works ? formatWorkHours(workHours) : tr("Repos")}</span>
              </button>
            );
          })}
        </div>
        <div className="mt-4 flex flex-wrap items-center gap-2 text-sm">
          <span className="me-2 font-semibold">{tr("Horaires (facultatif)")}</span>
          <TimeField
            label={tr("Début de service")}
            clearable
            value={workHours?.start ?? ""}
            onChange={(start) => onWorkHours(start ? { start, end: workHours?.end ?? start } : null)}
          />
          –
          <TimeField
            label={tr("Fin de service")}
            disabled={!workHours}
            value={workHours?.end ?? ""}
            onChange={(end) => workHours && onWorkHours({ start: workHours.start, end: end || workHours.start })}
          />
        </div>
      </Panel>
    </>
  );
}
