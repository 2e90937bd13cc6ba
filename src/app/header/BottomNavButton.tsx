import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { cn } from "@/ui/kit";

interface BottomNavButtonProps {
  icon: LucideIcon;
  label: string;
  isActive: boolean;
  badge?: number;
  /** What stands above it. */
  marks?: ReactNode;
  onClick: () => void;
}

export function BottomNavButton({ icon: Icon, label, isActive, badge = 0, marks, onClick }: BottomNavButtonProps) {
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
      {marks}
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
