const control = "rounded-md border border-border bg-surface text-main";
const focusRing = "focus-halo";
const panel = "rounded-md border border-border bg-surface";
const formInput =
  "h-11 w-full rounded-md border border-border px-3 text-sm text-main placeholder:text-muted outline-none transition-colors focus:border-action-text focus:ring-2 focus:ring-action/15";
const label = "text-xs font-semibold uppercase tracking-wider text-muted";
const fieldFocus = "outline-none transition-colors focus:border-action-text focus:ring-2 focus:ring-action/15";
const keypadKey =
  "grid h-[clamp(2.75rem,7.5dvh,3.5rem)] select-none place-items-center rounded-md font-display text-2xl font-semibold tabular-nums transition-colors focus-halo";
const action = "bg-action text-action-foreground can-hover:bg-action-strong can-hover:text-white";
const actionBadge = "bg-action/10 text-action-text";

/**
 * The named styles that every screen is built from. Colours and corners follow the theme and the restaurant's brand.
 */
export const ds = {
  /** The room that an on-screen or system keyboard covers stays free, so that a dialog's fields remain visible. */
  overlay:
    "fixed inset-0 z-50 flex items-center-safe justify-center overflow-y-auto bg-black/60 pb-(--covered-bottom) animate-fade-in",
  modal: "rounded-lg border border-border bg-surface text-main shadow-float animate-scale-in",
  panel: "rounded-lg border border-border bg-surface",
  card: "rounded-lg border border-border bg-surface shadow-raised",
  control,
  iconButton:
    "inline-flex size-11 shrink-0 items-center justify-center rounded-md text-muted transition-colors can-hover:bg-surface-2 can-hover:text-main active:bg-surface-2 disabled:pointer-events-none disabled:opacity-40 focus-halo",
  input: `${control} h-11 px-3 text-sm placeholder:text-light ${fieldFocus}`,
  textarea: `${control} min-h-24 resize-none px-3 py-2.5 text-sm placeholder:text-light ${fieldFocus}`,
  select: `${control} h-11 px-3 text-sm ${fieldFocus}`,
  focusRing,
  focusActionRing: focusRing,
  surface: {
    page: "h-full bg-background text-main",
    panel,
    panelBare: panel,
    inset: "rounded-md bg-surface-2",
    toolbar: "rounded-md border border-border bg-background",
  },
  spacing: {
    page: "p-4 md:p-6",
    panel: "p-4",
    panelLg: "p-5",
    toolbar: "p-2.5",
  },
  /** The answers of a dialog: the main one last, and above the other where a phone has no room for both in a row. */
  dialogActions: "flex flex-wrap-reverse justify-end gap-2 max-sm:*:grow",
  /** A pad for amounts looks the same wherever money is typed. */
  keypad: {
    /**
     * A phone held sideways has no height for a pad under the amount: it stands beside it, in a dialog of this width
     * and body.
     */
    dialog: "sideways:max-w-3xl",
    body: "sideways:grid sideways:grid-cols-2 sideways:auto-rows-max sideways:content-start sideways:gap-x-6 sideways:py-2.5",
    grid: "grid grid-cols-3 gap-2 sideways:col-start-2 sideways:row-start-1 sideways:row-span-8 sideways:mt-0 sideways:self-start",
    key: `${keypadKey} border border-border bg-surface text-main can-hover:bg-surface-2 active:bg-surface-2`,
    erase: `${keypadKey} bg-surface-2 text-muted can-hover:text-main active:bg-border`,
  },
  text: {
    pageTitle: "font-display text-[22px] font-bold leading-tight text-primary md:text-2xl md:leading-tight",
    pageSubtitle: "text-sm text-muted",
    dialogTitle: "font-display text-lg leading-snug font-bold text-primary",
    sectionTitle: "text-sm font-semibold text-main",
    eyebrow: label,
  },
  form: {
    label,
    input: `${formInput} bg-background`,
    surfaceInput: `${formInput} bg-surface`,
  },
  button: {
    base: "inline-flex select-none items-center justify-center gap-2 rounded-md font-display font-semibold transition-colors active:brightness-95 disabled:cursor-not-allowed disabled:opacity-40 disabled:active:brightness-100",
    action,
    primary: action,
    secondary: "border border-border bg-surface text-main can-hover:bg-surface-2 active:bg-surface-2",
    ghost: "bg-transparent text-muted can-hover:bg-surface-2 can-hover:text-main active:bg-surface-2",
    danger: "bg-error-solid text-white can-hover:brightness-95",
    success: "bg-success text-success-foreground can-hover:brightness-95",
    warning: "bg-warning-solid text-varno-green-900 can-hover:brightness-95",
    info: "bg-info-solid text-white can-hover:brightness-95",
  },
  badge: {
    base: "inline-flex items-center gap-1.5 rounded-sm px-2.5 py-1 text-xs font-semibold",
    action: actionBadge,
    primary: actionBadge,
    success: "bg-success/10 text-success",
    warning: "bg-warning-solid/15 text-warning",
    error: "bg-error/10 text-error",
    neutral: "bg-surface-2 text-muted",
  },
} as const;
