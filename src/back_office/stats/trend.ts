import { type LucideIcon, Minus, TrendingDown, TrendingUp } from "lucide-react";

/** How a change reads at a glance. */
export function trendOf(change: number): { Icon: LucideIcon; color: string } {
  if (change === 0) return { Icon: Minus, color: "text-muted" };
  return change > 0 ? { Icon: TrendingUp, color: "text-success" } : { Icon: TrendingDown, color: "text-error" };
}
