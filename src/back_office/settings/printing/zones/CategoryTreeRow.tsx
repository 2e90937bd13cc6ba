import { ChevronDown } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface CategoryTreeRowProps {
  label: string;
  meta: string;
  isTicked: boolean;
  /** Another zone that holds it too. */
  otherZone: string | null;
  /** In pixels. */
  indent?: number;
  fold?: { isOpen: boolean; onToggle: () => void };
  onToggle: () => void;
}

export function CategoryTreeRow({
  label,
  meta,
  isTicked,
  otherZone,
  indent = 0,
  fold,
  onToggle,
}: CategoryTreeRowProps) {
  const foldLabel = fold && (fold.isOpen ? tr("Replier {{p0}}", { p0: label }) : tr("Déplier {{p0}}", { p0: label }));

  return (
    <li className="flex items-center gap-1 pe-2">
      <label
        className="flex min-h-12 min-w-0 flex-1 cursor-pointer items-center gap-3 py-1.5"
        style={{ paddingInlineStart: 16 + indent }}
      >
        <input type="checkbox" checked={isTicked} onChange={onToggle} className="size-5 shrink-0 accent-action" />
        <span className="min-w-0 flex-1">
          <span className={cn("block text-main", indent > 0 ? "text-sm" : "text-[15px] font-medium")}>{label}</span>
          <span className="block text-[13px] text-muted">{meta}</span>
        </span>
        {otherZone && (
          <span className={cn(ds.badge.base, ds.badge.neutral, "shrink-0")}>
            {tr("Dans {{p0}}", { p0: otherZone })}
          </span>
        )}
      </label>
      {fold ? (
        <button
          type="button"
          aria-label={foldLabel}
          title={foldLabel}
          aria-expanded={fold.isOpen}
          onClick={fold.onToggle}
          className={ds.iconButton}
        >
          <ChevronDown
            aria-hidden
            size={20}
            className={cn("transition-transform", !fold.isOpen && "-rotate-90 rtl:rotate-90")}
          />
        </button>
      ) : (
        <span className="w-11 shrink-0" />
      )}
    </li>
  );
}
