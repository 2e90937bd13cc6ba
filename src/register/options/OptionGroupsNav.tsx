import { Check } from "lucide-react";
import type { OptionGroup } from "@/core/menu/menu";
import { type OptionSelectionMap, withRemovedOptions } from "@/pricing/options";
import { cn } from "@/ui/kit";
import { isGroupSatisfied } from "./optionChoices";

interface OptionGroupsNavProps {
  groups: readonly OptionGroup[];
  selected: OptionSelectionMap;
  activeIndex: number;
  onGo: (index: number) => void;
}

/** The groups with what is chosen in each; all of them can be reached at any time. */
export const OptionGroupsNav = ({ groups, selected, activeIndex, onGo }: OptionGroupsNavProps) => (
  <div className="flex shrink-0 gap-2 overflow-x-auto p-0.5 md:flex-col md:overflow-visible">
    {groups.map((group, index) => {
      const chosen = selected[group.id] ?? [];
      const isActive = index === activeIndex;
      const isSatisfied = isGroupSatisfied(group, chosen);
      const names = withRemovedOptions(group, chosen).map(({ name }) => name);

      return (
        <button
          key={group.id}
          type="button"
          aria-current={isActive ? "step" : undefined}
          onClick={() => onGo(index)}
          className={cn(
            "focus-halo min-h-12 max-md:min-h-14.5 min-w-32 shrink-0 rounded-md border px-3 py-2 text-start",
            isActive
              ? "border-primary bg-primary text-surface"
              : "border-border bg-surface text-main active:bg-surface-2",
          )}
        >
          <span className="flex items-center gap-2 font-semibold">
            <span className="min-w-0 flex-1 truncate">{group.name}</span>
            {!isActive && isSatisfied && <Check aria-hidden size={16} className="shrink-0 text-success" />}
            {!isActive && !isSatisfied && group.minSelect > 0 && (
              <span aria-hidden className="size-2.5 shrink-0 rounded-full bg-error-solid" />
            )}
          </span>
          {names.length > 0 && (
            <span
              className={cn(
                "line-clamp-2 text-xs max-md:line-clamp-1 max-md:max-w-48",
                isActive ? "text-surface" : "text-muted",
              )}
            >
              {names.join(", ")}
            </span>
          )}
        </button>
      );
    })}
  </div>
);
