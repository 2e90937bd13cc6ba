import { ArrowDown, ArrowUp, ChevronsUpDown } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";

export interface SortState<Key extends string> {
  key: Key;
  direction: "asc" | "desc";
}

/** The active column turns round; another one begins ascending. */
export const sortedBy = <Key extends string>(key: Key, { key: active, direction }: SortState<Key>): SortState<Key> => ({
  key,
  direction: key === active && direction === "asc" ? "desc" : "asc",
});

interface SortableColumnHeaderProps<Key extends string> {
  column: Key;
  label: string;
  /** None: the table stands in an order of its own. */
  sort: SortState<Key> | undefined;
  /** What a press does is the table's own. */
  onSort: (column: Key) => void;
  className?: string;
}

/** The title of a column, by which its table is sorted. */
export function SortableColumnHeader<Key extends string>({
  column,
  label,
  sort,
  onSort,
  className,
}: SortableColumnHeaderProps<Key>) {
  const isActive = sort?.key === column;
  const isAscending = sort?.direction === "asc";
  const activeTitle = isAscending
    ? tr("{{p0}} trie croissant", { p0: label })
    : tr("{{p0}} trie decroissant", { p0: label });
  const title = isActive ? activeTitle : tr("Trier par {{p0}}", { p0: label.toLowerCase() });
  const ActiveIcon = isAscending ? ArrowUp : ArrowDown;
  const Icon = isActive ? ActiveIcon : ChevronsUpDown;

  return (
    <button
      type="button"
      aria-pressed={isActive}
      title={title}
      aria-label={title}
      onClick={() => onSort(column)}
      className={cn(
        "touch-target focus-halo relative inline-flex min-h-9 items-center gap-1 rounded-sm text-xs font-semibold tracking-wider uppercase",
        isActive ? "text-main" : "text-muted can-hover:text-main",
        className,
      )}
    >
      {label}
      <Icon aria-hidden size={14} className={isActive ? "" : "opacity-50"} />
    </button>
  );
}
