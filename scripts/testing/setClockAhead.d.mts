/**
 * Types the clock shift, in milliseconds, for the TypeScript that imports it.
 */
export function setClockAhead(ahead: number): void;
