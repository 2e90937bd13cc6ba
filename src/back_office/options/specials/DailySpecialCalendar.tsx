import { ChevronLeft, ChevronRight } from "lucide-react";
import type { DailySpecial } from "@/back_office/shared/catalogue/dailySpecials";
import { dateLocale, tr } from "@/i18n";
import { formatDay, todayKey } from "@/ui/date";
import { cn, ds } from "@/ui/kit";
import { buildMonthGrid, specialsForDay } from "./dailySpecialForm";

interface DailySpecialCalendarProps {
  specials: readonly DailySpecial[];
  nameOf: (special: DailySpecial) => string;
  /** "YYYY-MM" */
  month: string;
  onMonth: (month: string) => void;
  onCreate: (day: string) => void;
  onEdit: (special: DailySpecial) => void;
}

const INITIALS = ["D", "L", "M", "M", "J", "V", "S"];
const SHOWN = 2;

function shifted(month: string, by: number): string {
  const [year = 0, number = 1] = month.split("-").map(Number);
  return new Date(Date.UTC(year, number - 1 + by, 1)).toISOString().slice(0, 7);
}

function monthTitle(month: string): string {
  const title = new Date(`${month}-01T00:00:00Z`).toLocaleDateString(dateLocale(), {
    month: "long",
    year: "numeric",
    timeZone: "UTC",
  });

  return title.charAt(0).toUpperCase() + title.slice(1);
}

/** The specials of a month. A tap beside them begins a new one on that day. */
export function DailySpecialCalendar({
  specials,
  nameOf,
  month,
  onMonth,
  onCreate,
  onEdit,
}: DailySpecialCalendarProps) {
  const today = todayKey();

  return (
    <section aria-label={monthTitle(month)} className={cn(ds.card, "min-w-0 p-3")}>
      <div className="mb-2 flex items-center justify-between">
        <button
          type="button"
          aria-label={tr("Mois precedent")}
          onClick={() => onMonth(shifted(month, -1))}
          className={ds.iconButton}
        >
          <ChevronLeft aria-hidden size={20} className="rtl:-scale-x-100" />
        </button>
        <h3 className={ds.text.dialogTitle}>{monthTitle(month)}</h3>
        <button
          type="button"
          aria-label={tr("Mois suivant")}
          onClick={() => onMonth(shifted(month, 1))}
          className={ds.iconButton}
        >
          <ChevronRight aria-hidden size={20} className="rtl:-scale-x-100" />
        </button>
      </div>
      <div className="grid grid-cols-7 gap-1">
        {INITIALS.map((initial, index) => (
          <span key={index} aria-hidden className="pb-1 text-center text-xs font-semibold text-muted">
            {initial}
          </span>
        ))}
        {buildMonthGrid(month).map((day, index) => {
          if (!day) return <span key={index} />;
          const found = specialsForDay(specials, day);

          return (
            <div
              key={day}
              className={cn(
                "relative flex min-h-22 min-w-0 flex-col gap-0.5 rounded-sm border border-border p-1",
                day === today && "border-action-text bg-action/8",
              )}
            >
              <button
                type="button"
                aria-label={`${tr("Nouveau plat du jour")} ${formatDay(day, "full")}`}
                onClick={() => onCreate(day)}
                className="focus-halo absolute inset-0 rounded-sm can-hover:bg-surface-2/60"
              />
              <span
                className={cn(
                  "pointer-events-none relative flex size-6 items-center justify-center text-xs tabular-nums",
                  day === today && "rounded-full bg-action font-bold text-action-foreground",
                )}
              >
                {Number(day.slice(8))}
              </span>
              {found.slice(0, SHOWN).map((special) => (
                <button
                  key={special.id}
                  type="button"
                  title={nameOf(special)}
                  onClick={() => onEdit(special)}
                  className={cn(
                    "focus-halo relative min-h-8 truncate rounded-xs bg-action/12 px-1 text-start text-[11px] font-semibold text-action-text",
                    !special.isActive && "dimmed",
                  )}
                >
                  {nameOf(special)}
                </button>
              ))}
              {found.length > SHOWN && (
                <span className="pointer-events-none relative px-1 text-[11px] text-muted">
                  +{found.length - SHOWN}
                </span>
              )}
            </div>
          );
        })}
      </div>
    </section>
  );
}
