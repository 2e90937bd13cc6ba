import type { ReactNode } from "react";
import { cn } from "./cn";
import { Panel, type PanelProps } from "./Panel";

const TONES = {
  neutral: { badge: "border-border bg-surface text-muted", value: "text-main" },
  action: { badge: "border-action/20 bg-action/10 text-action-text", value: "text-action-text" },
  blue: { badge: "border-border bg-surface-2 text-varno-blue-700", value: "text-varno-blue-700" },
  amber: { badge: "border-warning-solid/40 bg-warning-solid/15 text-warning", value: "text-warning" },
  red: { badge: "border-error/20 bg-error/10 text-error", value: "text-error" },
} as const;

export type StatTone = keyof typeof TONES;

export interface StatCardProps extends Omit<PanelProps, "children" | "padding"> {
  label: ReactNode;
  value: ReactNode;
  subvalue?: ReactNode;
  icon?: ReactNode;
  tone?: StatTone;
  compact?: boolean;
}

export function StatCard({
  label,
  value,
  subvalue,
  icon,
  tone = "neutral",
  compact = false,
  className,
  ...rest
}: StatCardProps) {
  const colours = TONES[tone];

  return (
    <Panel
      padding={compact ? "sm" : "lg"}
      className={cn(
        icon ? "flex flex-wrap items-center gap-x-3 gap-y-2" : "flex flex-col justify-center",
        compact && "min-h-[54px] md:min-h-[58px]",
        className,
      )}
      {...rest}
    >
      {icon && (
        <span
          aria-hidden
          className={cn(
            "flex shrink-0 items-center justify-center rounded-md border",
            compact ? "size-8 md:size-9" : "size-10",
            colours.badge,
          )}
        >
          {icon}
        </span>
      )}
      {/* As wide as the value needs: the label breaks to it, and an amount never does. */}
      <div className={cn("min-w-0", icon && "flex-1 basis-auto")}>
        <p
          className={cn(
            "w-0 min-w-full font-semibold break-words uppercase tracking-wider text-muted",
            compact ? "text-[11px]" : "text-[13px]",
          )}
        >
          {label}
        </p>
        <p
          className={cn(
            "whitespace-nowrap font-bold tabular-nums leading-tight",
            compact ? "text-lg md:text-xl" : "text-xl sm:text-2xl",
            colours.value,
          )}
        >
          {value}
        </p>
        {subvalue && <p className="mt-1 w-0 min-w-full text-[13px] text-muted">{subvalue}</p>}
      </div>
    </Panel>
  );
}
