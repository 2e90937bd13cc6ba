import type { LucideIcon } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import type { OrderIndicator } from "./orderIndicators";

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

interface BottomNavButtonProps {
  icon: LucideIcon;
  label: string;
  isActive: boolean;
  badge?: number;
  indicators?: readonly OrderIndicator[];
  onClick: () => void;
}

export function BottomNavButton({
  icon: Icon,
  label,
  isActive,
  badge = 0,
  indicators = [],
  onClick,
}: BottomNavButtonProps) {
  return (
    <button
      type="button"
      aria-current={isActive ? "page" : undefined}
      onClick={onClick}
      className={cn(
        "focus-halo relative flex min-w-0 flex-1 flex-col items-center justify-center gap-1 rounded-lg text-xs font-semibold transition-colors sideways:gap-0 sideways:text-[11px]/4",
        isActive ? "text-action-text" : "text-muted can-hover:text-main",
      )}
    >
      {indicators.length > 0 && (
        <span
          role="group"
          aria-label={tr("Commandes accueil")}
          className="absolute -top-4 flex gap-1 sideways:-top-2.5 sideways:*:h-4"
        >
          {indicators.map((indicator) => (
            <Indicator key={indicator.key} indicator={indicator} />
          ))}
        </span>
      )}
      <span
        data-bottom-nav-main-icon
        className={cn(
          "relative grid h-8 w-14 place-items-center rounded-full transition-colors sideways:h-6",
          isActive && "bg-action/15",
        )}
      >
        <Icon aria-hidden size={22} strokeWidth={isActive ? 2.4 : 2} />
        {badge > 0 && (
          <span className="absolute -top-1 end-1.5 grid h-5 min-w-5 place-items-center rounded-full bg-warning-solid px-1 text-[11px] font-bold tabular-nums text-varno-green-900">
            {badge}
          </span>
        )}
      </span>
      <span className="max-w-full px-0.5 whitespace-nowrap">{label}</span>
    </button>
  );
}
