import { frenchAmount, round2 } from "@/core/lib/money";
import { customerCurrencySymbol, customerTranslate } from "@/customers/i18n";
import type { LoyaltyMode } from "@/customers/loyaltyService";
import type { LoyaltyStats } from "./loyaltySettings";

export interface CustomerPreviewInput {
  mode: LoyaltyMode;
  cashbackPercent: number;
  stampsRequired: number;
  pointsPerEuro: number;
  /** The product given, or the first reward. */
  rewardName: string | null;
  rewardCost: number | null;
}

export interface CustomerPreview {
  headline: string;
  progressText: string;
  /** From 0 to 1. */
  progress: number;
}

/** Three purchases of 20. */
const SPENT = 60;

export const formatPreviewMoney = (amount: number): string =>
  `${frenchAmount(round2(amount))} ${customerCurrencySymbol()}`;

function stampsPreview({ stampsRequired, rewardName }: CustomerPreviewInput): CustomerPreview {
  const total = Math.max(2, stampsRequired);
  const stamps = Math.min(total - 1, Math.ceil(total / 2));
  const left = total - stamps;
  const reward = rewardName ?? customerTranslate("le produit offert");

  return {
    headline: customerTranslate("{{p0}} / {{p1}} visites", { p0: stamps, p1: total }),
    progressText:
      left > 1
        ? customerTranslate("Encore {{p0}} visites avant {{p1}}", { p0: left, p1: reward })
        : customerTranslate("Encore 1 visite avant {{p0}}", { p0: reward }),
    progress: stamps / total,
  };
}

function rewardsPreview({ pointsPerEuro, rewardName, rewardCost }: CustomerPreviewInput): CustomerPreview {
  const cost = rewardCost && rewardCost > 0 ? rewardCost : 100;
  const points = Math.round(SPENT * pointsPerEuro);
  const left = Math.max(0, cost - points);

  return {
    headline: `${points} ${customerTranslate("pts")}`,
    progressText:
      left > 0
        ? customerTranslate("Encore {{p0}} pts avant {{p1}}", {
            p0: left,
            p1: rewardName ?? customerTranslate("une récompense"),
          })
        : customerTranslate("{{p0}} est disponible", { p0: rewardName ?? customerTranslate("Une récompense") }),
    progress: Math.min(1, points / cost),
  };
}

function cashbackPreview({ cashbackPercent }: CustomerPreviewInput): CustomerPreview {
  const pot = round2((SPENT * cashbackPercent) / 100);
  const next = Math.ceil(pot);
  const missing = round2(next - pot) || 1;

  return {
    headline: formatPreviewMoney(pot),
    progressText: customerTranslate("Encore {{p0}} avant le prochain euro offert", { p0: formatPreviewMoney(missing) }),
    progress: 1 - missing / Math.max(1, next),
  };
}

/** What the example customer sees of the program. */
export function buildCustomerPreview(input: CustomerPreviewInput): CustomerPreview {
  if (input.mode === "STAMPS") return stampsPreview(input);
  return input.mode === "REWARDS" ? rewardsPreview(input) : cashbackPreview(input);
}

export function previewStatsFigures(
  mode: LoyaltyMode,
  { members, outstandingPoints, redeemedThisMonth }: LoyaltyStats,
  eurosPer100: number,
) {
  const labels = {
    STAMPS: customerTranslate("Tampons en cours"),
    REWARDS: customerTranslate("Points en cours"),
    POINTS: customerTranslate("En cours"),
  };

  return {
    members: String(members),
    outstanding:
      mode === "POINTS" ? formatPreviewMoney((outstandingPoints * eurosPer100) / 100) : String(outstandingPoints),
    outstandingLabel: labels[mode],
    redeemed: String(redeemedThisMonth),
  };
}
