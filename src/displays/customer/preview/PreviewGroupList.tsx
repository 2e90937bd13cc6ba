import { Check } from "lucide-react";
import { useEffect, useRef } from "react";
import { groupSelectionLabels, type PreviewGroup } from "@/register/display/displayPreview";
import { cn } from "@/ui/kit";

/** The groups of options with what is chosen in each. */
export function PreviewGroupList({ groups }: { groups: readonly PreviewGroup[] }) {
  const list = useRef<HTMLOListElement>(null);
  const activeId = groups.find((group) => group.active)?.id;
  // Nobody scrolls for the customer, who watches what the cashier does.
  useEffect(() => {
    list.current?.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }, [activeId]);

  return (
    <ol ref={list} className="flex flex-col gap-2">
      {groups.map((group) => {
        const labels = groupSelectionLabels(group);

        return (
          <li
            key={group.id}
            aria-current={group.active ? "step" : undefined}
            className={cn(
              "rounded-md px-4 py-2.5 transition-colors duration-200",
              group.active ? "bg-action text-action-foreground" : "bg-surface-2",
            )}
          >
            <span className="flex items-center gap-2 text-lg font-semibold">
              <span className="min-w-0 flex-1 truncate">{group.name}</span>
              {!group.active && labels.length > 0 && (
                <Check aria-hidden className="size-5 shrink-0 text-success" strokeWidth={3} />
              )}
            </span>
            {labels.length > 0 && (
              <span className={cn("block truncate", !group.active && "text-muted")}>{labels.join(", ")}</span>
            )}
          </li>
        );
      })}
    </ol>
  );
}
