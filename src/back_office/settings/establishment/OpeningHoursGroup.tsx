/*
 * Shows one row per weekday with opening time, closing time and a closed switch. The week belongs
 * to the parent: a change in a row goes through edit, which sends the whole updated day to onEdit.
 * The footer is computed from the week being edited, so it follows the edits before they are
 * saved.
 */
import { type DayHours, type OpeningHoursWeek, WEEK_DAYS, type Weekday } from "@/core/time/openingHours";
import { tr } from "@/i18n";
import { TimeField } from "@/ui/date";
import { ToggleSwitch } from "@/ui/kit";
import { SettingsSection } from "@/ui/settings";
import { openingHoursFooter, weekdayLabels } from "./openingHours";

interface OpeningHoursGroupProps {
  week: OpeningHoursWeek;
  onEdit: (patch: Partial<OpeningHoursWeek>) => void;
}

/** The week, day by day. */
export function OpeningHoursGroup({ week, onEdit }: OpeningHoursGroupProps) {
  const names = weekdayLabels();
  // The patch type asks for complete days, so the changed field is merged into the day's present
  // hours. Closing a Monday of 09:00 to 18:00 sends { monday: { open: "09:00", close: "18:00",
  // closed: true } }.
  const edit = (day: Weekday, patch: Partial<DayHours>) => onEdit({ [day]: { ...week[day], ...patch } });

  return (
    <SettingsSection title={tr("Horaires d'ouverture")} footer={openingHoursFooter(week)}>
      {WEEK_DAYS.map((day) => {
        // A closed day keeps its times and merely disables their fields, so opening it again
        // brings back the former hours.
        const { open, close, closed } = week[day];
        const name = names[day];

        return (
          <div key={day} className="flex flex-wrap items-center gap-x-4 gap-y-1 px-4 py-2">
            <span className="w-24 text-[15px] font-medium text-main max-sm:flex-1">{name}</span>
            <div className="flex flex-1 items-center gap-2 max-sm:order-last max-sm:basis-full">
              <TimeField
                label={tr("{{p0}} : ouverture", { p0: name })}
                value={open}
                disabled={closed}
                onChange={(time) => edit(day, { open: time })}
                className="min-w-0 flex-1"
              />
              <span aria-hidden className="text-muted">
                –
              </span>
              <TimeField
                label={tr("{{p0}} : fermeture", { p0: name })}
                value={close}
                disabled={closed}
                onChange={(time) => edit(day, { close: time })}
                className="min-w-0 flex-1"
              />
            </div>
            <span className="flex items-center gap-2 text-sm text-muted">
              {tr("Fermé")}
              <ToggleSwitch
                size="sm"
                label={tr("{{p0}} : fermé", { p0: name })}
                checked={closed}
                onChange={(isClosed) => edit(day, { closed: isClosed })}
              />
            </span>
          </div>
        );
      })}
    </SettingsSection>
  );
}
