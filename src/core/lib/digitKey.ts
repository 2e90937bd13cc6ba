/**
 * The digit of a key press. French keyboards need Shift for their digit row: the key itself counts, not its character.
 */
export const digitOf = ({ key, code }: Pick<KeyboardEvent, "key" | "code">): string | undefined =>
  /^[0-9]$/.test(key) ? key : /^(?:Digit|Numpad)([0-9])$/.exec(code)?.[1];
