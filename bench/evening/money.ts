export const centsOf = (text = ""): number => Math.round(Number(text.replace(/[^\d,.-]/g, "").replace(",", ".")) * 100);
export const cents = (amount: number): number => Math.round(amount * 100);
export const sum = <T>(list: readonly T[], amount: (entry: T) => number): number =>
  list.reduce((total, entry) => total + cents(amount(entry)), 0);
export const money = (amount: number): string => (amount / 100).toFixed(2);
