/** One height and one rhythm for everything in the header's strip. */
export const headerChip = "inline-flex h-9 shrink-0 items-center gap-2 whitespace-nowrap rounded-md px-3 text-sm font-semibold";

/** The same, to be pressed: drawn 40 px high, it answers on 44. */
export const headerButton =
  "touch-target focus-halo relative inline-flex h-10 min-w-10 shrink-0 items-center justify-center gap-2 whitespace-nowrap rounded-md px-2.5 text-sm font-semibold transition-colors active:brightness-95 disabled:opacity-40";
