/** One height and one rhythm for everything in the header's strip. */
export const headerChip =
  "inline-flex h-9 shrink-0 items-center gap-2 whitespace-nowrap rounded-md px-3 text-sm font-semibold";

/** The same, to be pressed: drawn 40 px high, it answers on 44. */
export const headerButton =
  "touch-target focus-halo relative inline-flex h-10 min-w-10 shrink-0 items-center justify-center gap-2 whitespace-nowrap rounded-md px-2.5 text-sm font-semibold transition-colors active:brightness-95 disabled:opacity-40";

/** How much it matters: `quiet` is as it should be, `warning` can wait until the rush is over, `alarm` cannot. */
export const chipTones = {
  quiet: "text-muted",
  warning: "bg-warning/15 text-warning",
  alarm: "bg-error/10 text-error",
};

/** For words that go when the header runs out of room, from the first to the last: see useTightHeader. */
export const noNames = "group-data-[tight~=names]/header:sr-only";
export const noModes = "group-data-[tight~=modes]/header:hidden";
export const noNotes = "group-data-[tight~=notes]/header:sr-only";
export const noWords = "group-data-[tight~=words]/header:sr-only";
