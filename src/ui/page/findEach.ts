/**
 * What each of these plain selectors finds, one after the other. Whoever looks through the whole page after every tap
 * would wait three times as long for a list of them.
 */
export const findEach = (area: ParentNode, ...selectors: readonly string[]): HTMLElement[] =>
  selectors.flatMap((selector) => [...area.querySelectorAll<HTMLElement>(selector)]);
