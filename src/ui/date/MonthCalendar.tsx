import { ChevronLeft, ChevronRight } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { A_WEEK, formatDay, isWithin, monthGrid, shiftMonth, todayKey } from "./calendar";

/** How a day shows: an end of what is chosen, a day between two ends, or neither. */
export type DayMark = "end" | "between" | undefined;

export interface MonthCalendarProps {
  /** The first day of the month shown. */
  month: string;
  onMonth: (month: string) => void;
  min?: string;
  max?: string;
  yearSelect?: boolean;
  markOf: (day: string) => DayMark;
  onChoose: (day: string) => void;
  onPoint?: (day: string | undefined) => void;
}

const YEARS_LISTED = 110;
const YEARS_AHEAD = 5;

function yearsFor(shown: number): number[] {
  const latest = Number(todayKey().slice(0, 4)) + YEARS_AHEAD;
  const years = Array.from({ length: YEARS_LISTED }, (_, index) => latest - index);
  return years.includes(shown) ? years : [...years, shown].sort((a, b) => b - a);
}

function YearSelect({ month, onMonth }: Pick<MonthCalendarProps, "month" | "onMonth">) {
  const year = Number(month.slice(0, 4));

  return (
    <select
      aria-label={tr("Année")}
      value={year}
      onChange={(event) => onMonth(`${event.target.value}${month.slice(4)}`)}
      className={cn(ds.select, "px-2")}
    >
      {yearsFor(year).map((option) => (
        <option key={option}>{option}</option>
      ))}
    </select>
  );
}

export function MonthCalendar({ month, onMonth, min, max, yearSelect, markOf, onChoose, onPoint }: MonthCalendarProps) {
  const { blanks, days } = monthGrid(month);
  const today = todayKey();

  return (
    <div className="w-[308px] max-w-full">
      <div className="mb-1 flex items-center justify-between">
        <button
          type="button"
          aria-label={tr("Mois précédent")}
          onClick={() => onMonth(shiftMonth(month, -1))}
          className={ds.iconButton}
        >
          <ChevronLeft aria-hidden size={20} className="rtl:-scale-x-100" />
        </button>
        <div
          aria-live="polite"
          className="flex items-center gap-2 font-display text-base font-semibold first-letter:uppercase"
        >
          <span className="first-letter:uppercase">{formatDay(month, yearSelect ? "monthName" : "month")}</span>
          {yearSelect && <YearSelect month={month} onMonth={onMonth} />}
        </div>
        <button
          type="button"
          aria-label={tr("Mois suivant")}
          onClick={() => onMonth(shiftMonth(month, 1))}
          className={ds.iconButton}
        >
          <ChevronRight aria-hidden size={20} className="rtl:-scale-x-100" />
        </button>
      </div>
      <div aria-hidden className="grid grid-cols-7 text-center text-xs font-semibold uppercase text-muted">
        {A_WEEK.map((day) => (
          <span key={day} className="py-1.5">
            {formatDay(day, "weekday")}
          </span>
        ))}
      </div>
      {/* Room for six weeks: the panel keeps its height from month to month. */}
      <div className="grid min-h-[264px] grid-cols-7 content-start" onPointerLeave={() => onPoint?.(undefined)}>
        {blanks > 0 && <span style={{ gridColumn: `span ${blanks}` }} />}
        {days.map((day) => {
          const mark = markOf(day);

          return (
            <button
              key={day}
              type="button"
              aria-label={formatDay(day, "full")}
              aria-pressed={mark === "end"}
              // The first and the last day of a period may be the same.
              data-meaning="day"
              aria-current={day === today ? "date" : undefined}
              disabled={!isWithin(day, min, max)}
              onClick={() => onChoose(day)}
              onPointerEnter={() => onPoint?.(day)}
              onFocus={() => onPoint?.(day)}
              className={cn(
                "h-11 rounded-sm text-[15px] tabular-nums transition-colors focus-visible:-outline-offset-2 disabled:opacity-35",
                !mark && "can-hover:bg-surface-2",
                day === today && "inset-ring-2 inset-ring-action/50",
                mark === "between" && "rounded-none bg-action/15",
                mark === "end" && "bg-action font-bold text-action-foreground",
              )}
            >
              {Number(day.slice(8))}
            </button>
          );
        })}
      </div>
    </div>
  );
}
