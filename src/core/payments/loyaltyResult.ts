import { asRecord, asText, isRecord } from "@/core/lib/json";
import { isAmount } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";

/** What a paid order did for its customer's loyalty card. */
export interface LoyaltyResult {
  mode: "POINTS" | "STAMPS" | "REWARDS";
  /** Points, or stamps. */
  pointsEarned: number;
  balance: number;
  /** The money value of the points; POINTS only. */
  balanceEuros: number | null;
  stampsRequired: number | null;
  rewardName: string | null;
  rewardsAvailable: number | null;
  /** REWARDS only. */
  nextReward: { name: string; pointsCost: number; missing: number } | null;
}

const nonNegative = (value: unknown): number | null => (isAmount(value) ? value : null);

const whole = (value: unknown): number | null => {
  const number = nonNegative(value);
  return number === null ? null : Math.floor(number);
};

const filledText = (value: unknown): string | null => asText(value)?.trim() || null;

function parseNextReward(value: unknown): LoyaltyResult["nextReward"] {
  const { name, pointsCost, missing } = asRecord(value);
  const reward = { name: filledText(name), pointsCost: whole(pointsCost), missing: whole(missing) };
  if (reward.name === null || reward.pointsCost === null || !reward.missing) return null;
  return { name: reward.name, pointsCost: reward.pointsCost, missing: reward.missing };
}

export function parseLoyaltyResult(value: unknown): LoyaltyResult | undefined {
  if (!isRecord(value)) return undefined;

  const { mode } = value;
  const balance = whole(value.balance);
  if ((mode !== "POINTS" && mode !== "STAMPS" && mode !== "REWARDS") || balance === null) return undefined;

  return {
    mode,
    pointsEarned: whole(value.pointsEarned) ?? 0,
    balance,
    balanceEuros: mode === "POINTS" ? nonNegative(value.balanceEuros) : null,
    stampsRequired: whole(value.stampsRequired) || null,
    rewardName: filledText(value.rewardName),
    rewardsAvailable: whole(value.rewardsAvailable),
    nextReward: mode === "REWARDS" ? parseNextReward(value.nextReward) : null,
  };
}

export type OrderWithLoyalty<T extends Order = Order> = T & { loyaltyBalance?: LoyaltyResult };

export const withLoyaltyBalance = <T extends Order>(order: T, result?: LoyaltyResult | null): OrderWithLoyalty<T> =>
  result ? { ...order, loyaltyBalance: result } : order;
