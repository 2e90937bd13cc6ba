/** The tables of the sales screen: as wide as they need, scrolled inside their frame. */
export const tableFrame = "overflow-x-auto rounded-lg border border-border bg-surface";
export const table =
  "w-full text-sm [&_td]:px-3 [&_td]:py-2.5 [&_th]:whitespace-nowrap [&_th]:px-3 [&_th]:py-2 [&_th]:[text-align:inherit] [&_th]:text-xs [&_th]:font-semibold [&_th]:text-muted [&_thead]:border-b [&_thead]:border-border [&_tbody]:divide-y [&_tbody]:divide-border";

/** An amount on two lines reads as two amounts: on a phone the table scrolls instead. */
export const figuresTable = `${table} tabular-nums [&_td]:whitespace-nowrap`;
export const nameCell = "min-w-32 whitespace-normal! font-semibold";

export const chip =
  "focus-halo h-11 shrink-0 whitespace-nowrap rounded-full border px-3 text-sm font-semibold transition-colors";
export const chosenChip = "border-action-text bg-action/12 text-action-text";
export const otherChip = "border-border bg-surface text-muted can-hover:bg-surface-2 can-hover:text-main";
