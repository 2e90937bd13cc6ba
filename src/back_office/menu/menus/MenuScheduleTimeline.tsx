import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { slotBars, WEEK } from "./availability";

const dayNames = () => [tr("Lun"), tr("Mar"), tr("Mer"), tr("Jeu"), tr("Ven"), tr("Sam"), tr("Dim")];

interface MenuScheduleTimelineProps {
  name: string;
  from: string;
  to: string;
  days: readonly number[];
}

/** When a menu is in force, as bars over a week. */
export function MenuScheduleTimeline({ name, from, to, days }: MenuScheduleTimelineProps) {
  const names = dayNames();
  const bars = slotBars(from, to);

  return (
    <div
      role="img"
      aria-label={`${name} ${from} - ${to}`}
      className="mx-3 mb-3 rounded-md bg-surface-2 p-2 text-xs text-muted"
    >
      <p className="mb-1 flex justify-between gap-2">
        <span className="truncate font-semibold">{name}</span>
        <span className="shrink-0 tabular-nums">
          {from} - {to}
        </span>
      </p>
      {WEEK.map((day, index) => {
        const isOn = days.length === 0 || days.includes(day);

        return (
          <div key={day} className={cn("flex items-center gap-2", !isOn && "dimmed")}>
            <span className="w-7">{names[index]}</span>
            <span className="relative my-0.5 h-2 flex-1 overflow-hidden rounded-full bg-border">
              {isOn &&
                bars.map(({ start, end }) => (
                  <span
                    key={start}
                    className="absolute inset-y-0 bg-action"
                    style={{ insetInlineStart: `${start * 100}%`, width: `${(end - start) * 100}%` }}
                  />
                ))}
            </span>
          </div>
        );
      })}
    </div>
  );
}
