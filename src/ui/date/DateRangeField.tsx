import { CalendarRange } from "lucide-react";
import { useCallback, useState } from "react";
import { orderDateRange } from "@/core/time";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { POSButton } from "../kit/POSButton";
import { isDay, monthOf, todayKey } from "./calendar";
import { type DateRange, dateRangePresets, dayTimePresets, describeRange, EMPTY_RANGE } from "./dateRange";
import { MonthCalendar } from "./MonthCalendar";
import { PickerField } from "./PickerField";
import { RangeTimeSelect } from "./RangeTimeSelect";

export interface DateRangeFieldProps {
  value: DateRange;
  onChange: (range: DateRange) => void;
  label: string;
  placeholder?: string;
  className?: string;
  min?: string;
  max?: string;
  withPresets?: boolean;
  withTimes?: boolean;
  clearable?: boolean;
}

const chip = (pressed: boolean) =>
  cn(
    "h-11 shrink-0 whitespace-nowrap rounded-sm px-3 text-start text-sm font-semibold transition-colors focus-visible:-outline-offset-2",
    pressed ? "bg-action/10 text-action-text" : "text-muted can-hover:bg-surface-2 can-hover:text-main",
  );

export function DateRangeField({
  value,
  onChange,
  label,
  placeholder = tr("Toutes les dates"),
  className,
  min,
  max,
  withPresets = true,
  withTimes = true,
  clearable = true,
}: DateRangeFieldProps) {
  const [month, setMonth] = useState(() => monthOf(isDay(value.from) ? value.from : todayKey()));
  /** The first day of a range whose last day is still to be chosen. */
  const [pending, setPending] = useState<string>();
  const [pointed, setPointed] = useState<string>();
  const forget = useCallback(() => {
    setPending(undefined);
    setPointed(undefined);
  }, []);

  const [first, last] = pending
    ? orderDateRange(pending, pointed ?? pending)
    : orderDateRange(value.from, value.to || value.from);

  const markOf = (day: string) => {
    if (day === first || day === last) return "end";
    return first && day > first && day < last ? "between" : undefined;
  };

  const chooseDay = (day: string, close: () => void) => {
    if (!pending) {
      setPending(day);
      setPointed(undefined);
      onChange({ ...value, from: day, to: day });
      return;
    }

    const [from, to] = orderDateRange(pending, day);
    forget();
    onChange({ ...value, from, to });
    if (!withTimes) close();
  };

  return (
    <PickerField
      icon={CalendarRange}
      label={label}
      text={describeRange(value, withTimes)}
      placeholder={placeholder}
      onClear={clearable && value.from ? () => onChange(EMPTY_RANGE) : undefined}
      onOpen={() => {
        if (isDay(value.from)) setMonth(monthOf(value.from));
      }}
      onClosed={forget}
      className={className}
    >
      {(close) => (
        <div className="flex flex-col sm:flex-row">
          {withPresets && (
            <div className="scrollbar-none flex gap-1 overflow-x-auto border-b border-border p-2 sm:w-44 sm:flex-col sm:border-e sm:border-b-0 sm:p-3">
              {dateRangePresets().map((preset) => {
                const pressed = value.from === preset.from && value.to === preset.to;

                return (
                  <button
                    key={preset.id}
                    type="button"
                    aria-pressed={pressed}
                    onClick={() => {
                      forget();
                      setMonth(monthOf(preset.from));
                      onChange({ ...value, from: preset.from, to: preset.to });
                    }}
                    className={chip(pressed)}
                  >
                    {preset.label}
                  </button>
                );
              })}
            </div>
          )}
          <div className="p-3">
            <div className="flex justify-center">
              <MonthCalendar
                month={month}
                onMonth={setMonth}
                min={min}
                max={max}
                markOf={markOf}
                onChoose={(day) => chooseDay(day, close)}
                onPoint={pending ? setPointed : undefined}
              />
            </div>
            <p role="status" className="mt-1 text-center text-[13px] text-muted">
              {pending ? tr("Touchez le dernier jour.") : tr("Touchez le premier jour, puis le dernier.")}
            </p>
            {withTimes && <RangeTimes value={value} onChange={onChange} />}
            {withTimes && (
              <div className="mt-3 flex justify-end gap-2">
                <POSButton
                  variant="ghost"
                  onClick={() => {
                    forget();
                    onChange(EMPTY_RANGE);
                  }}
                >
                  {tr("Effacer")}
                </POSButton>
                <POSButton onClick={close}>{tr("Valider")}</POSButton>
              </div>
            )}
          </div>
        </div>
      )}
    </PickerField>
  );
}

function RangeTimes({ value, onChange }: Pick<DateRangeFieldProps, "value" | "onChange">) {
  return (
    <div className="mt-3 border-t border-border pt-3">
      <div className="mb-2 flex flex-wrap gap-1">
        {dayTimePresets().map(({ id, label, fromTime, toTime }) => {
          const pressed = value.fromTime === fromTime && value.toTime === toTime;

          return (
            <button
              key={id}
              type="button"
              aria-pressed={pressed}
              onClick={() => onChange({ ...value, fromTime, toTime })}
              className={chip(pressed)}
            >
              {label}
            </button>
          );
        })}
      </div>
      <div className="flex flex-wrap items-center gap-2 text-sm text-muted">
        {tr("De")}
        <RangeTimeSelect
          label={tr("Heure de début")}
          value={value.fromTime}
          onChange={(fromTime) => onChange({ ...value, fromTime })}
        />
        {tr(" à ")}
        <RangeTimeSelect
          label={tr("Heure de fin")}
          value={value.toTime}
          onChange={(toTime) => onChange({ ...value, toTime })}
        />
      </div>
    </div>
  );
}
