/** What is on the page and not under the lock: a page with edits waits there, hidden. */
export const shownElements = (selector: string): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility());

/** The dialog that is open above everything else. */
export const topDialog = (): HTMLElement | undefined => shownElements('[aria-modal="true"]').at(-1);
