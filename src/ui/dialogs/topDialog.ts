/** The dialog that is open above everything else. One of a page under the lock is hidden. */
export const topDialog = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].findLast(
    (dialog) => dialog.checkVisibility?.() ?? true,
  );
