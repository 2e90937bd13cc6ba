import "./lineIcons.css";

/**
 * The icons of a cart line are letters: `<button data-line-icon={LINE_ICONS.plus}>`. Six drawings a line, each with
 * elements, a clip and a layer boundary of its own, took a quarter of the time between a tap and its paint.
 */
export const LINE_ICONS = {
  trash: "×",
  minus: "−",
  plus: "+",
  note: "≡",
  clock: "○",
  percent: "%",
  info: "i",
} as const;

/** Called before there is a line: otherwise its icons would appear a moment after it. */
export const loadLineIcons = () => void document.fonts?.load('16px "Line icons"').catch(() => undefined);
