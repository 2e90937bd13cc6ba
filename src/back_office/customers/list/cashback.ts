import { round2 } from "@/core/lib/money";
import type { LoyaltyAccount } from "@/customers/loyaltyService";

/** What a balance of points is worth as money. */
export const pointsToCashback = (points: number | null | undefined, eurosPer100: number): number =>
  round2((Math.max(0, points ?? 0) * eurosPer100) / 100);

export interface CashbackProgress {
  balance: number;
  /** How far the next whole unit of money is, from 0 to 1. */
  fraction: number;
  /** What is to be spent until then. */
  spendToNext: number | null;
}

/** Null for an account that holds no money. */
export function cashbackProgress({
  mode,
  points,
  eurosPer100,
  pointsPerEuro,
}: Pick<LoyaltyAccount, "mode" | "points" | "eurosPer100" | "pointsPerEuro">): CashbackProgress | null {
  if (mode !== "POINTS" || !eurosPer100 || !pointsPerEuro) return null;

  const balance = pointsToCashback(points, eurosPer100);
  const fraction = Math.round((balance - Math.floor(balance)) * 1000) / 1000;
  const rate = (pointsPerEuro * eurosPer100) / 100;
  return { balance, fraction, spendToNext: rate > 0 ? round2((1 - fraction) / rate) : null };
}
