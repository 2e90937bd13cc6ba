import type { ReactNode } from "react";
import { cn, ds, Panel } from "@/ui/kit";

const ACCENTS = { green: "bg-action", blue: "bg-info", amber: "bg-warning-solid" } as const;

export interface KpiTileProps {
  label: string;
  value: ReactNode;
  subLine?: string | undefined;
  accent: keyof typeof ACCENTS;
}

export const KpiTile = ({ label, value, subLine, accent }: KpiTileProps) => (
  <Panel className="relative h-full min-w-0 overflow-hidden">
    <span aria-hidden className={cn("absolute inset-y-0 start-0 w-1", ACCENTS[accent])} />
    <p className={cn(ds.text.eyebrow, "truncate text-[11px]")}>{label}</p>
    <p className="mt-1 truncate font-display text-xl font-bold tabular-nums lg:text-2xl">{value}</p>
    {subLine && <p className="mt-0.5 text-xs text-muted">{subLine}</p>}
  </Panel>
);
