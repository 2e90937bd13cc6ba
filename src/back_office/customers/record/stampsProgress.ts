import type { LoyaltyAccount } from "@/customers/loyaltyService";

export interface StampsProgress {
  current: number;
  required: number;
  /** Full cards that wait to be used. */
  rewards: number;
}

export function stampsProgress({
  mode,
  points,
  stampsRequired,
}: Pick<LoyaltyAccount, "mode" | "points" | "stampsRequired">): StampsProgress | null {
  if (mode !== "STAMPS" || !stampsRequired) return null;
  const required = Math.max(1, stampsRequired);
  const stamps = Math.max(0, points);
  return { current: stamps % required, required, rewards: Math.floor(stamps / required) };
}
