import { useMemo } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { ordersStore } from "@/orders/ordersStore";
import { cn } from "@/ui/kit";
import { buildOrderIndicators, type OrderIndicator } from "./orderIndicators";

const TONES: Readonly<Record<OrderIndicator["tone"], string>> = {
  warning: "bg-warning-solid text-varno-green-900",
  info: "bg-info-solid text-white",
  success: "bg-success text-success-foreground",
};

function Indicator({ indicator: { title, count, tone, icon: Icon } }: { indicator: OrderIndicator }) {
  const label = `${title}: ${count}`;

  return (
    <span
      role="img"
      title={label}
      aria-label={label}
      className={cn(
        "flex h-5 items-center gap-0.5 rounded-full px-1.5 text-[11px] font-bold tabular-nums shadow-raised",
        TONES[tone],
      )}
    >
      <Icon aria-hidden size={11} strokeWidth={2.6} />
      {count > 9 ? "9+" : count}
    </span>
  );
}

/** How many orders stand where, above the button that leads to them. */
export function TrackingMarks() {
  const orders = useStore(ordersStore, (state) => state.orders);
  const indicators = useMemo(() => buildOrderIndicators(orders), [orders]);
  if (indicators.length === 0) return null;

  return (
    <span
      role="group"
      aria-label={tr("Commandes accueil")}
      className="absolute -top-4 flex gap-1 sideways:-top-2.5 sideways:*:h-4"
    >
      {indicators.map((indicator) => (
        <Indicator key={indicator.key} indicator={indicator} />
      ))}
    </span>
  );
}
