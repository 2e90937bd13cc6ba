/*
 * Renders one card listing the specials that come back on a weekday, with controls to edit or
 * delete each, and a second card with two counts. It holds no state: the parent supplies the list,
 * turns a special into a display name through nameOf and reacts to the callbacks. A single filter
 * yields the recurring specials, which feed the rows, the notice for an empty list and the
 * recurring count.
 */
import { Trash2 } from "lucide-react";
import type { DailySpecial } from "@/back_office/shared/catalogue/dailySpecials";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { WEEKDAY_OPTIONS } from "./dailySpecialForm";

interface RecurringSpecialsPanelProps {
  specials: readonly DailySpecial[];
  nameOf: (special: DailySpecial) => string;
  onEdit: (special: DailySpecial) => void;
  onDelete: (special: DailySpecial) => void;
}

const Count = ({ label, count }: { label: string; count: number }) => (
  <div className="flex-1 text-center">
    <p className="font-display text-2xl font-bold tabular-nums">{count}</p>
    <p className="text-xs text-muted">{label}</p>
  </div>
);

/** What comes back every week, and how many specials there are of each kind. */
export function RecurringSpecialsPanel({ specials, nameOf, onEdit, onDelete }: RecurringSpecialsPanelProps) {
  // A date wins over a weekday, so a special that carries both is counted as dated and gets no row
  // here. The weekday is compared with null instead of being tested for truth because Sunday is 0:
  // a special without a date and with dayOfWeek 0 must stay in the list. One that has neither a
  // date nor a weekday falls into neither count.
  const recurring = specials.filter(({ date, dayOfWeek }) => !date && dayOfWeek !== null);

  return (
    <div className="flex min-w-0 flex-col gap-3">
      <section aria-label={tr("Recurrents")} className={cn(ds.card, "p-3")}>
        <h3 className={cn(ds.text.sectionTitle, "mb-1")}>{tr("Recurrents")}</h3>
        {recurring.length === 0 && <p className="py-2 text-sm text-muted">{tr("Aucun plat recurrent")}</p>}
        <ul>
          {recurring.map((special) => (
            <li
              key={special.id}
              className={cn(
                "flex items-center gap-1 border-b border-border last:border-0",
                !special.isActive && "dimmed",
              )}
            >
              <button
                type="button"
                onClick={() => onEdit(special)}
                className="focus-halo min-h-12 min-w-0 flex-1 rounded-sm text-start text-sm"
              >
                <span className="block break-words font-semibold">{nameOf(special)}</span>
                <span className="text-xs text-muted">
                  {tr("Chaque")} {WEEKDAY_OPTIONS.find(({ value }) => value === special.dayOfWeek)?.label()}
                </span>
              </button>
              <button
                type="button"
                title={tr("Supprimer")}
                aria-label={`${tr("Supprimer")} ${nameOf(special)}`}
                onClick={() => onDelete(special)}
                className={ds.iconButton}
              >
                <Trash2 aria-hidden size={18} />
              </button>
            </li>
          ))}
        </ul>
      </section>
      <section aria-label={tr("Plats du jour")} className={cn(ds.card, "flex p-3")}>
        <Count label={tr("Par date")} count={specials.filter(({ date }) => date).length} />
        <Count label={tr("Recurrents")} count={recurring.length} />
      </section>
    </div>
  );
}
