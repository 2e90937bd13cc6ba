/** An amount rounded to the cent, halves upward. Every step of a total that people can check uses it. */
export const round2 = (amount: number): number => Math.round(amount * 100) / 100;

/** An amount or percentage as people type it, comma or point. An empty text is 0; what is no number is NaN. */
export const readDecimal = (text: string): number => Number(text.trim().replace(",", "."));
