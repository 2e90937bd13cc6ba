import { cn, ds, Panel } from "@/ui/kit";

const TONES = { default: "text-main", error: "text-error", success: "text-success" } as const;
const ACCENTS = { green: "bg-action", blue: "bg-info", amber: "bg-warning-solid" } as const;

export interface SalesKpiCardProps {
  label: string;
  value: string | number;
  hint?: string | undefined;
  tone?: keyof typeof TONES;
  /** The colour of its edge. */
  accent?: keyof typeof ACCENTS;
}

export const SalesKpiCard = ({ label, value, hint, tone = "default", accent }: SalesKpiCardProps) => (
  <Panel padding="none" className="relative min-w-0 overflow-hidden px-3 py-2">
    {accent && <span aria-hidden className={cn("absolute inset-y-0 start-0 w-1", ACCENTS[accent])} />}
    <p className={cn(ds.text.eyebrow, "text-[11px] break-words")}>{label}</p>
    <p className={cn("truncate font-display text-xl font-bold tabular-nums lg:text-2xl", TONES[tone])}>{value}</p>
    {hint && <p className="text-xs text-muted">{hint}</p>}
  </Panel>
);

/** Two by two on a phone, all in one row from a tablet on. */
export const kpiGrid =
  "grid grid-cols-[repeat(auto-fit,minmax(10rem,1fr))] gap-2 max-sm:*:last:odd:col-span-full md:gap-3";
