/** An amount rounded to the cent, halves upward. Every step of a total that people can check uses it. */
export const round2 = (amount: number): number => Math.round(amount * 100) / 100;

/** Sums in floating point are a hair off: a difference below this is none. */
const HALF_A_CENT = 0.005;

export const isSameAmount = (amount: number, other: number): boolean => Math.abs(amount - other) < HALF_A_CENT;

/** Whether the first is below the second. */
export const isLess = (amount: number, other: number): boolean => amount < other - HALF_A_CENT;

/** Whether a value that nobody has checked is a price, a quantity or a sum. */
export const isAmount = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0;

/** Whether it is more than nothing. */
export const isMoney = (amount: number): boolean => amount > HALF_A_CENT;

/** Amounts that were rounded one by one may be this far from their sum: below it, two ways to add up agree. */
export const ROUNDING = 0.05;

/** An amount or percentage as people type it, comma or point. An empty text is 0; what is no number is NaN. */
export const readDecimal = (text: string): number => Number(text.trim().replace(",", "."));

/** "12,50". With a point, an office program in French would read a text, or a date. */
export const frenchAmount = (amount: number): string => amount.toFixed(2).replace(".", ",");
