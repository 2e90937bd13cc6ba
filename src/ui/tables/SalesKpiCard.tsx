import { cn, ds, Panel } from "@/ui/kit";

const TONES = { default: "text-main", error: "text-error", success: "text-success" } as const;

export interface SalesKpiCardProps {
  label: string;
  value: string | number;
  hint?: string;
  tone?: keyof typeof TONES;
}

export const SalesKpiCard = ({ label, value, hint, tone = "default" }: SalesKpiCardProps) => (
  <Panel className="min-w-0">
    <p className={cn(ds.text.eyebrow, "text-[11px] break-words")}>{label}</p>
    <p className={cn("mt-1 truncate font-display text-xl font-bold tabular-nums lg:text-2xl", TONES[tone])}>{value}</p>
    {hint && <p className="mt-0.5 text-xs text-muted">{hint}</p>}
  </Panel>
);

export const kpiGrid = "grid grid-cols-[repeat(auto-fit,minmax(10rem,1fr))] gap-3";
