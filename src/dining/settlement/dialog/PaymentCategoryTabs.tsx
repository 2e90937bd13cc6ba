import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import type { CategoryFilter, CategoryTab } from "./categoryTabs";

export interface PaymentCategoryTabsProps {
  tops: readonly CategoryTab[];
  subs: readonly CategoryTab[];
  active: CategoryFilter;
  onChange: (filter: CategoryFilter) => void;
}

/** Finds the drinks among forty dishes. Hidden where there is nothing to choose. */
export function PaymentCategoryTabs({ tops, subs, active, onChange }: PaymentCategoryTabsProps) {
  if (tops.length < 2) return null;
  const total = tops.reduce((sum, { count }) => sum + count, 0);
  const ofTop = tops.find(({ id }) => id === active.top)?.count ?? 0;

  return (
    <div role="group" aria-label={tr("Catégories")} className="flex flex-col gap-2">
      <TabRow
        all={tr("Tout")}
        allCount={total}
        tabs={tops}
        activeId={active.top}
        onChoose={(top) => onChange({ top, sub: null })}
      />
      {active.top !== null && subs.length > 1 && (
        <TabRow
          all={tr("Toutes")}
          allCount={ofTop}
          tabs={subs}
          activeId={active.sub}
          onChoose={(sub) => onChange({ ...active, sub })}
        />
      )}
    </div>
  );
}

function TabRow({
  all,
  allCount,
  tabs,
  activeId,
  onChoose,
}: {
  all: string;
  allCount: number;
  tabs: readonly CategoryTab[];
  activeId: string | null;
  onChoose: (id: string | null) => void;
}) {
  return (
    <div className="scrollbar-none -my-1 flex gap-2 overflow-x-auto py-1">
      {[{ id: null, name: all, count: allCount, selected: 0 }, ...tabs].map(({ id, name, count, selected }) => (
        <POSButton
          key={id ?? ""}
          variant={id === activeId ? "action" : "secondary"}
          size="sm"
          aria-pressed={id === activeId}
          onClick={() => onChoose(id)}
          className="relative shrink-0"
        >
          {name ?? tr("Autres")}
          <span className="tabular-nums opacity-75">{count}</span>
          {id !== activeId && selected > 0 && (
            <span
              role="img"
              aria-label={tr("{{p0}} sélectionné(s)", { p0: selected })}
              className="absolute end-1 top-1 size-2 rounded-full bg-action-text"
            />
          )}
        </POSButton>
      ))}
    </div>
  );
}
