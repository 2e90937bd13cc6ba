import type { ReactNode } from "react";
import { cn } from "@/ui/kit";

interface PanelTabsProps<Id extends string> {
  label: string;
  tabs: ReadonlyArray<{ id: Id; label: string; badge?: ReactNode }>;
  active: Id;
  onChange: (id: Id) => void;
}

/** The tabs of one form: unlike those of a page, passing between them leaves no edit behind. */
export function PanelTabs<Id extends string>({ label, tabs, active, onChange }: PanelTabsProps<Id>) {
  return (
    <div role="tablist" aria-label={label} className="scrollbar-none flex overflow-x-auto px-2">
      {tabs.map(({ id, label: text, badge }) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === active}
          onClick={() => onChange(id)}
          className={cn(
            "focus-halo flex h-11 shrink-0 items-center gap-1.5 border-b-2 px-2.5 text-sm font-semibold",
            id === active ? "border-action text-action-text" : "border-transparent text-muted can-hover:text-main",
          )}
        >
          {text}
          {badge}
        </button>
      ))}
    </div>
  );
}
