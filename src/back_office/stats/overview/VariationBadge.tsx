import { Minus, TrendingDown, TrendingUp } from "lucide-react";
import { cn } from "@/ui/kit";

export function VariationBadge({ value }: { value: number | null }) {
  if (value === null) return <span className="text-sm text-muted">—</span>;
  const Icon = value === 0 ? Minus : value > 0 ? TrendingUp : TrendingDown;
  return (
    <span className={cn("inline-flex items-center gap-1 text-sm font-semibold tabular-nums", value === 0 ? "text-muted" : value > 0 ? "text-success" : "text-error")}>
      <Icon aria-hidden size={16} />
      {value > 0 ? "+" : ""}
      {value}%
    </span>
  );
}
