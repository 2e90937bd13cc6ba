import { cn } from "@/ui/kit";
import { trendOf } from "../trend";

export function VariationBadge({ value }: { value: number | null }) {
  if (value === null) return <span className="text-sm text-muted">—</span>;
  const { Icon, color } = trendOf(value);

  return (
    <span className={cn("inline-flex items-center gap-1 text-sm font-semibold tabular-nums", color)}>
      <Icon aria-hidden size={16} />
      {value > 0 ? "+" : ""}
      {value}%
    </span>
  );
}
