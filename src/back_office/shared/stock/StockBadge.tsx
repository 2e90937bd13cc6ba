import { Infinity as InfinityIcon } from "lucide-react";
import { getAvailabilityStatus, saleStopLabel } from "@/core/menu/availability";
import { isAtThreshold } from "@/core/menu/stockRules";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export type StockLevel = "stopped" | "uncounted" | "out" | "low" | "fine";

/** What the badge reads of a product or of an option. */
export interface BadgeStock {
  quantity: number | null;
  isAvailable: boolean;
  temporaryUnavailableUntil: string | null;
  lowStockThreshold: number;
}

const TONES = { stopped: "warning", uncounted: "neutral", out: "error", low: "warning", fine: "success" } as const;

export function stockLevel({ quantity, lowStockThreshold, ...sale }: BadgeStock): StockLevel {
  if (getAvailabilityStatus({ stock: { quantity, ...sale } }) === "temporary_unavailable") return "stopped";
  if (quantity === null) return "uncounted";
  if (quantity <= 0) return "out";
  return isAtThreshold({ quantity, lowStockThreshold }) ? "low" : "fine";
}

export function getStockBadge(stock: BadgeStock) {
  const level = stockLevel(stock);
  const labels = {
    stopped: saleStopLabel(stock.temporaryUnavailableUntil),
    uncounted: tr("Illimite"),
    out: tr("Rupture"),
    low: tr("Stock bas"),
    fine: tr("En stock"),
  };

  return { level, label: labels[level], tone: TONES[level] };
}

/** The state of a stock, the same on every screen. */
export function StockBadge({ stock, className }: { stock: BadgeStock; className?: string }) {
  const { level, label, tone } = getStockBadge(stock);

  return (
    <span className={cn(ds.badge.base, ds.badge[tone], "whitespace-nowrap", className)}>
      {level === "uncounted" ? (
        <InfinityIcon aria-hidden size={14} />
      ) : (
        <span aria-hidden className="size-1.5 rounded-full bg-current" />
      )}
      {label}
    </span>
  );
}
