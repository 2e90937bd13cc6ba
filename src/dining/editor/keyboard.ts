const FIELDS = "input, textarea, select, [contenteditable]";

/** Whether a key belongs to a field or a dialog, and not to the plan behind it. */
export const isBusyElsewhere = (): boolean =>
  document.activeElement?.closest(FIELDS) != null ||
  document.querySelector('[role="dialog"], [role="alertdialog"]') !== null;
