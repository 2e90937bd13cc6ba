import { cn, ds } from "@/ui/kit";

export type PickerSize = "default" | "compact";

/** A choice that is not there yet: a new customer. */
export const dashedButton = cn(
  ds.focusRing,
  "flex min-h-11 w-full items-center gap-2 rounded-md border border-dashed border-muted px-3 py-2 text-start font-semibold text-action-text transition-colors can-hover:bg-surface-2 active:bg-surface-2",
);

export const listButton =
  "flex min-h-12 w-full items-center gap-3 px-3 py-2 text-start transition-colors can-hover:bg-surface-2 active:bg-surface-2 focus-visible:-outline-offset-2";

export const list =
  "flex flex-col divide-y divide-border overflow-y-auto overscroll-contain rounded-md border border-border";

/** What is typed reads its own way: a number from the left, in every language of the till. */
export const ownDirection = "[unicode-bidi:plaintext] rtl:text-right";
