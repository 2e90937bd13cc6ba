/** An amount rounded to the cent, halves upward. Every step of a total that people can check uses it. */
export const round2 = (amount: number): number => Math.round(amount * 100) / 100;
