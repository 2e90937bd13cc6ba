import { cn } from "@/ui/kit";

const ACCENT_COUNT = 8;

/** Neighbouring categories never share a colour. */
export const categoryAccentColor = (position: number): string => `var(--color-accent-${(position % ACCENT_COUNT) + 1})`;

const count = "flex h-5 min-w-5 shrink-0 items-center justify-center rounded-full px-1 text-xs font-bold tabular-nums";

export const categoryTabClass = (isActive: boolean): string =>
  cn(
    "focus-halo flex min-h-11 w-full items-center gap-2 rounded-md border px-3 py-1 text-start text-sm leading-4.5 font-bold max-sm:px-2 max-sm:text-xs max-sm:tracking-tight",
    isActive
      ? "border-primary bg-primary text-surface"
      : "border-border bg-surface text-main can-hover:bg-surface-2 active:bg-surface-2",
  );

export const categoryTabBadgeClass = (isActive: boolean): string =>
  cn(count, isActive ? "bg-surface/20 text-surface" : "bg-surface-2 text-muted");

export const subCategoryChipClass = (isActive: boolean): string =>
  cn(
    "touch-target focus-halo relative flex h-11 shrink-0 items-center gap-2 rounded-full border px-4 text-sm font-semibold whitespace-nowrap max-sm:h-9 max-sm:gap-1.5 max-sm:px-2.5 max-sm:text-[0.8125rem]",
    isActive
      ? "border-primary bg-primary text-surface"
      : "border-border bg-surface text-main can-hover:bg-surface-2 active:bg-surface-2",
  );

export const subCategoryCountClass = (isActive: boolean): string =>
  cn("text-xs font-semibold tabular-nums", isActive ? "text-surface" : "text-muted");
