import { digitOf } from "@/core/lib/digitKey";

/** What the customer hands over: typed digits, or null for the exact amount. */
export type Tender = string | null;

export const CASH_KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", "←", "0", "."] as const;
export type CashKey = (typeof CASH_KEYS)[number];

export const QUICK_NOTES = [5, 10, 20, 50] as const;
const MAX_AMOUNT = 9999.99;

/** The same on a keyboard. */
export function cashKeyOf(event: Pick<KeyboardEvent, "key" | "code">): CashKey | undefined {
  if (event.key === "Backspace") return "←";
  const key = digitOf(event) ?? (event.key === "," ? "." : event.key);
  return CASH_KEYS.find((known) => known === key);
}

/** Those that are enough. */
export const quickNotes = (total: number): number[] => QUICK_NOTES.filter((note) => note >= total);

export const tenderAmount = (tender: Tender, total: number): number => (tender === null ? total : Number(tender) || 0);

export function pressCashKey(tender: Tender, key: CashKey): Tender {
  if (key === "←") return tender === null ? "" : tender.slice(0, -1);

  const text = tender ?? "";
  if (key === ".") return text.includes(".") ? tender : `${text}.`;

  const typed = text + key;
  const isRefused = /\.\d{3,}$/.test(typed) || Number(typed) > MAX_AMOUNT;
  return isRefused ? tender : typed;
}
