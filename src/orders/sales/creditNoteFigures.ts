import { round2 } from "@/core/lib/money";
import { textFinder } from "@/core/lib/text";
import type { CreditNote } from "@/payments/credits/creditNotes";

const MONTH_MS = 30 * 86_400_000;

type Dated = Pick<CreditNote, "status" | "expiresAt">;

/** The server may still call a note active whose time has run out. */
export function isExpired({ status, expiresAt }: Dated, now = new Date()): boolean {
  const hasRunOut = Boolean(expiresAt && Date.parse(expiresAt) <= now.getTime());
  return status === "EXPIRED" || (status === "ACTIVE" && hasRunOut);
}

export interface CreditNoteFigures {
  balance: number;
  expiringSoon: number;
  usedThisMonth: number;
  consumedThisMonth: number;
}

/** What the restaurant owes, and what came back of it. */
export function creditNoteFigures(
  active: readonly CreditNote[],
  used: readonly CreditNote[],
  now: Date,
): CreditNoteFigures {
  const valid = active.filter((note) => note.status === "ACTIVE" && !isExpired(note, now));

  const isThisMonth = (moment: string | null | undefined): boolean => {
    if (!moment) return false;
    const date = new Date(moment);
    return date.getFullYear() === now.getFullYear() && date.getMonth() === now.getMonth();
  };

  const spent = used.filter(({ status, usedAt }) => status === "USED" && isThisMonth(usedAt));

  return {
    balance: round2(valid.reduce((sum, note) => sum + note.remainingAmount, 0)),
    expiringSoon: valid.filter(({ expiresAt }) => expiresAt && Date.parse(expiresAt) - now.getTime() <= MONTH_MS)
      .length,
    usedThisMonth: spent.length,
    consumedThisMonth: round2(spent.reduce((sum, note) => sum + note.amount - note.remainingAmount, 0)),
  };
}

export const matchesNote = ({ code, orderNumber, reason, customer }: CreditNote, search: string): boolean =>
  textFinder(search.trim())([code, orderNumber, reason, customer?.name ?? ""].join(" "));
