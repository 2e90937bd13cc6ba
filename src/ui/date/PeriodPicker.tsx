import { getAnalysedWindow, type PeriodPreset } from "@/core/time";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { FilterLine } from "../kit/FilterLine";
import { POSButton } from "../kit/POSButton";
import { SegmentButton, SegmentedControl } from "../kit/SegmentedControl";
import { formatDay } from "./calendar";
import { DateRangeField } from "./DateRangeField";
import { TimeField } from "./TimeField";
import type { Period } from "./usePeriodRange";

const presets = (): Array<{ id: PeriodPreset; label: string }> => [
  { id: "today", label: tr("Aujourd'hui") },
  { id: "yesterday", label: tr("Hier") },
  { id: "week", label: tr("7j") },
  { id: "month", label: tr("30j") },
  { id: "quarter", label: tr("90j") },
  { id: "year", label: tr("1 an") },
];

export interface PeriodPickerProps {
  period: Period;
  withTimes?: boolean;
  className?: string;
}

/** The period bar above figures. */
export function PeriodPicker({ period, withTimes = false, className }: PeriodPickerProps) {
  const { from, to, fromTime, toTime, openingHours, dayStartMinutes } = period;
  const { startDate, startTime, endDate, endTime } = getAnalysedWindow(from, to, fromTime, toTime, dayStartMinutes);
  const day = (key: string) => formatDay(key, "period");
  const isFromMidnightToMidnight = dayStartMinutes <= 0 && !fromTime && !toTime;

  return (
    <div className={cn("flex flex-wrap items-center gap-2", className)}>
      <SegmentedControl role="group" aria-label={tr("Période")}>
        {presets().map(({ id, label }) => (
          <SegmentButton
            key={id}
            active={period.preset === id}
            onClick={() => period.applyPreset(id)}
            className="h-9 min-w-11 px-3 text-sm max-sm:px-2"
          >
            {label}
          </SegmentButton>
        ))}
      </SegmentedControl>
      <DateRangeField
        label={tr("Période")}
        value={{ from, to, fromTime: "", toTime: "" }}
        onChange={(range) => period.setCustomRange(range.from, range.to || range.from)}
        withTimes={false}
        withPresets={false}
        clearable={false}
      />
      {withTimes && (
        // On a phone they share the line of the dates, and pass sideways.
        <FilterLine className="flex-1 basis-40 text-sm whitespace-nowrap text-muted sm:flex-initial sm:basis-auto">
          <span>
            {tr("Du")} <strong className="font-semibold text-main">{day(startDate)}</strong> {tr("à")}
          </span>
          <TimeField
            label={tr("Heure de début")}
            placeholder={startTime}
            value={fromTime}
            onChange={period.setFromTime}
            minuteStep={15}
            clearable
          />
          <span>
            {tr("au")} <strong className="font-semibold text-main">{day(endDate)}</strong> {tr("à")}
          </span>
          <TimeField
            label={tr("Heure de fin")}
            placeholder={endTime}
            value={toTime}
            onChange={period.setToTime}
            minuteStep={15}
            clearable
          />
          {openingHours && !fromTime && !toTime && (
            <POSButton
              variant="secondary"
              size="sm"
              onClick={() => {
                period.setFromTime(openingHours.open);
                period.setToTime(openingHours.close);
              }}
            >
              {tr("Heures d'ouverture : {{p0}} à {{p1}}", { p0: openingHours.open, p1: openingHours.close })}
            </POSButton>
          )}
        </FilterLine>
      )}
      {withTimes && !isFromMidnightToMidnight && (
        <p className="order-last basis-full text-[13px] text-muted">
          {tr("Période analysée : du {{p0}} {{p1}} au {{p2}} {{p3}}", {
            p0: day(startDate),
            p1: startTime,
            p2: day(endDate),
            p3: endTime,
          })}
        </p>
      )}
    </div>
  );
}
