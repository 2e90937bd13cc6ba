import { cn } from "@/ui/kit";

/** The small buttons under a line; one that is on says that something is set. */
export const lineActionClass = (isOn: boolean) =>
  cn(
    "touch-target focus-halo relative flex h-9 min-w-9 shrink-0 items-center justify-center gap-1 rounded-sm border px-1.5 text-xs font-semibold whitespace-nowrap transition-colors",
    isOn ? "border-action-text bg-action/10 text-action-text" : "border-border bg-surface text-muted can-hover:bg-surface-2 can-hover:text-main",
  );
