import { cn } from "@/ui/kit";

/** The small buttons under a line; one that is on says that something is set. */
export const lineActionClass = (isOn: boolean) =>
  cn(
    "touch-room flex h-11 min-w-11 shrink-0 items-center justify-center gap-1 px-1.5 text-xs font-semibold whitespace-nowrap transition-colors",
    isOn
      ? "bg-action/10 text-action-text [--room-line:var(--color-action-text)]"
      : "bg-surface text-muted [--room-line:var(--color-border)] can-hover:bg-surface-2 can-hover:text-main",
  );

/** Those beside the quantity have their word under the icon: the whole row is as high as a finger. */
export const wordActionClass = (isOn: boolean) =>
  cn(
    lineActionClass(isOn),
    "flex-col gap-0.5 leading-none",
    isOn ? "px-0.5" : "bg-transparent px-0 [--room-line:transparent]",
  );

/** Words without an icon: as high as one with its word, and as narrow. */
export const TWO_LINES = "w-min leading-3 whitespace-normal";
