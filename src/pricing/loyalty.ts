import { asList, asRecord, isRecord } from "@/core/lib/json";
import { isAmount, isSameAmount, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { LoyaltyRedeem } from "@/core/orders/service/orderRequest";
import { dateLocale, tr } from "@/i18n";
import { isComboLine, type CartLine } from "./cartLine";
import { type CategoryIndex, unitPriceWithoutOptions } from "./formulas";
import { customerGroupApplies, type GroupRule } from "./groupDiscount";

export interface RewardProduct {
  id: string;
  name: string;
  price: number;
}

/** A product that points buy. */
export interface LoyaltyReward extends RewardProduct {
  productId: string;
  pointsCost: number;
}

export type LoyaltyProgram =
  | { mode: "POINTS"; eurosPer100: number | null; cashbackPercent: number | null }
  | { mode: "STAMPS"; stampsRequired: number; rewardProduct: RewardProduct }
  | { mode: "STAMPS_UNCONFIGURED" }
  | { mode: "REWARDS"; rewards: LoyaltyReward[] };

interface LoyaltyUse {
  phone: string;
  accountId: string;
  /** Points spent, stamps required, or the reward's cost in points. */
  points: number;
  /** What it takes off the total. */
  redemptionEuros: number;
}

export interface PointsRedemption extends LoyaltyUse {
  mode?: "POINTS";
  eurosPer100: number;
}

export interface StampsRedemption extends LoyaltyUse {
  mode: "STAMPS";
  rewardProductId: string;
  rewardProductName: string;
}

export interface RewardRedemption extends LoyaltyUse {
  mode: "REWARDS";
  rewardId: string;
  rewardProductId: string;
  rewardProductName: string;
}

export type LoyaltyRedemption = PointsRedemption | StampsRedemption | RewardRedemption;

export type LoyaltyLine = Pick<
  CartLine,
  "cartId" | "menuItemId" | "price" | "quantity" | "selectedOptions" | "comboMenuId" | "lineDiscount"
>;

/** What the cart is worth to a loyalty use. */
export interface LoyaltyCartContext {
  items: readonly LoyaltyLine[];
  group: GroupRule | null;
  categoryIndex: CategoryIndex;
  formulaLineDiscounts: ReadonlyMap<string, number>;
  /** What remains to pay before loyalty. */
  baseAmount: number;
}

const isPositive = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value > 0;
const isWhole = (value: unknown): value is number => typeof value === "number" && Number.isInteger(value) && value >= 1;
const isId = (value: unknown): value is string => typeof value === "string" && value !== "";

export function isValidRedemption(value: unknown): value is LoyaltyRedemption {
  if (!isRecord(value)) return false;

  const { mode, phone, accountId, points, redemptionEuros, eurosPer100, rewardId, rewardProductId, rewardProductName } =
    value;
  const isAmount = typeof redemptionEuros === "number" && Number.isFinite(redemptionEuros);
  if (!isAmount || !isId(phone) || !isId(accountId) || !isWhole(points)) return false;
  if (mode === undefined || mode === "POINTS") return isPositive(eurosPer100);
  if (!isId(rewardProductId) || typeof rewardProductName !== "string") return false;
  return mode === "STAMPS" || (mode === "REWARDS" && isId(rewardId));
}

// --- Points ---

export const pointsToEuros = (points: number, eurosPer100: number): number =>
  isPositive(points) && isPositive(eurosPer100) ? round2((points * eurosPer100) / 100) : 0;

/** The small addend absorbs a quotient that binary arithmetic puts just under a whole number of points. */
export const maxRedeemablePoints = (base: number, eurosPer100: number): number =>
  isPositive(base) && isPositive(eurosPer100) ? Math.floor((round2(base) * 100) / eurosPer100 + 0.000000001) : 0;

const wholeBalance = (points: number): number => (Number.isFinite(points) ? Math.max(0, Math.floor(points)) : 0);

/** The most points that a customer with this balance may spend on this base. */
export const clampRedeemPoints = (points: number, base: number, eurosPer100: number): number =>
  Math.min(wholeBalance(points), maxRedeemablePoints(base, eurosPer100));

export function clampPointsChoice(choice: number, max: number): number {
  if (max <= 0) return 0;
  return Number.isFinite(choice) ? Math.min(max, Math.max(1, Math.floor(choice))) : max;
}

export const withRedemptionEuros = <T extends { points: number; eurosPer100: number }>(
  redemption: T,
): T & { redemptionEuros: number } => ({
  ...redemption,
  redemptionEuros: pointsToEuros(redemption.points, redemption.eurosPer100),
});

// --- Stamps and rewards ---

export const findRewardLine = <T extends Pick<LoyaltyLine, "menuItemId" | "comboMenuId" | "quantity">>(
  lines: readonly T[],
  productId: string,
): T | undefined => lines.find((line) => !isComboLine(line) && line.menuItemId === productId && line.quantity > 0);

/** What one unit of the line still costs once its own discount, the formulas and the customer group are off. */
export function rewardLineNetUnitPrice(
  line: LoyaltyLine,
  { group, categoryIndex, formulaLineDiscounts }: LoyaltyCartContext,
): number {
  const count = Math.max(1, line.quantity);
  let unit = applyDiscount(round2(line.price), line.lineDiscount);
  let amount = round2(unit * count);
  const formulaDiscount = formulaLineDiscounts.get(line.cartId) ?? 0;

  if (formulaDiscount > 0) {
    amount = round2(amount - formulaDiscount);
    unit = round2(amount / count);
  }

  if (group && customerGroupApplies(group, line, categoryIndex))
    unit = round2(round2(amount * (1 - group.discountPercent / 100)) / count);
  return unit;
}

/** One unit of the product, never its options, never more than what remains to pay; null when it is not in the cart. */
export function rewardValue(productId: string, context: LoyaltyCartContext): number | null {
  const line = findRewardLine(context.items, productId);

  return line
    ? round2(
        Math.max(0, Math.min(rewardLineNetUnitPrice(line, context), unitPriceWithoutOptions(line), context.baseAmount)),
      )
    : null;
}

export function buildStampsRedemption(
  {
    phone,
    accountId,
    stampsRequired,
    rewardProduct,
  }: { phone: string; accountId: string; stampsRequired: number; rewardProduct: Pick<RewardProduct, "id" | "name"> },
  context: LoyaltyCartContext,
): StampsRedemption | null {
  const value = rewardValue(rewardProduct.id, context);
  if (!value) return null;

  return {
    mode: "STAMPS",
    phone,
    accountId,
    points: stampsRequired,
    rewardProductId: rewardProduct.id,
    rewardProductName: rewardProduct.name,
    redemptionEuros: value,
  };
}

export function buildRewardRedemption(
  {
    phone,
    accountId,
    reward,
  }: { phone: string; accountId: string; reward: Pick<LoyaltyReward, "id" | "productId" | "name" | "pointsCost"> },
  context: LoyaltyCartContext,
): RewardRedemption | null {
  const value = rewardValue(reward.productId, context);
  if (!value) return null;

  return {
    mode: "REWARDS",
    phone,
    accountId,
    points: reward.pointsCost,
    rewardId: reward.id,
    rewardProductId: reward.productId,
    rewardProductName: reward.name,
    redemptionEuros: value,
  };
}

export function rewardsAccessibility<T extends { pointsCost: number }>(
  points: number,
  rewards: readonly T[],
): Array<T & { isAccessible: boolean; missingPoints: number }> {
  const balance = wholeBalance(points);

  return rewards.map((reward) => ({
    ...reward,
    isAccessible: balance >= reward.pointsCost,
    missingPoints: Math.max(0, reward.pointsCost - balance),
  }));
}

export function stampsProgress(
  count: number,
  required: number,
): { filled: number; isFull: boolean; rewardsAvailable: number } {
  const stamps = wholeBalance(count);
  if (!(required >= 1)) return { filled: 0, isFull: false, rewardsAvailable: 0 };

  return {
    filled: Math.min(stamps, required),
    isFull: stamps >= required,
    rewardsAvailable: Math.floor(stamps / required),
  };
}

export const isRewardRedemption = (
  redemption: LoyaltyRedemption | null | undefined,
): redemption is StampsRedemption | RewardRedemption => redemption?.mode === "STAMPS" || redemption?.mode === "REWARDS";

/** The offered product's name, for the customer display and the receipts. */
export const loyaltyRewardName = (redemption: LoyaltyRedemption | null | undefined): string | null =>
  isRewardRedemption(redemption) ? redemption.rewardProductName : null;

// --- Programs ---

export function parseRewardProduct(value: unknown): RewardProduct | null {
  const { id, name, price } = asRecord(value);
  return isId(id) && typeof name === "string" && isAmount(price) ? { id, name, price } : null;
}

export function parseLoyaltyReward(value: unknown): LoyaltyReward | null {
  const { id, productId, name, price, pointsCost } = asRecord(value);
  const title = typeof name === "string" ? name.trim() : "";
  if (!title || !isId(id) || !isId(productId) || !isAmount(price) || !isWhole(pointsCost)) return null;
  return { id, productId, name: title, price, pointsCost };
}

export function parseLoyaltyProgram(settings: unknown): LoyaltyProgram {
  const { mode, stampsRequired, rewardProduct, rewards, eurosPer100, pointsPerEuro } = asRecord(settings);

  if (mode === "STAMPS") {
    const product = parseRewardProduct(rewardProduct);

    return isWhole(stampsRequired) && product
      ? { mode, stampsRequired, rewardProduct: product }
      : { mode: "STAMPS_UNCONFIGURED" };
  }

  if (mode === "REWARDS") {
    const valid = asList(rewards)
      .map(parseLoyaltyReward)
      .filter((reward) => reward !== null);

    return { mode, rewards: valid.sort((a, b) => a.pointsCost - b.pointsCost) };
  }

  const euros = isPositive(eurosPer100) ? eurosPer100 : null;

  return {
    mode: "POINTS",
    eurosPer100: euros,
    cashbackPercent: euros !== null && isPositive(pointsPerEuro) ? Math.round(pointsPerEuro * euros * 10) / 10 : null,
  };
}

export const cashbackLabel = (percent: number): string =>
  tr("Cagnotte {{p0}} %", { p0: percent.toLocaleString(dateLocale()) });

// --- Server ---

export const toLoyaltyRedeem = (redemption: LoyaltyRedemption | null | undefined): LoyaltyRedeem | undefined => {
  if (!redemption || !(redemption.points > 0)) return undefined;
  const { phone, points } = redemption;
  return redemption.mode === "REWARDS" ? { phone, points, rewardId: redemption.rewardId } : { phone, points };
};

export const LOYALTY_ERROR_MESSAGES = {
  LOYALTY_INSUFFICIENT_POINTS:
    "Solde de points fidélité insuffisant : utilisation des points retirée, vente non encaissée. Vérifiez le solde puis réessayez.",
  LOYALTY_EXCEEDS_TOTAL:
    "Remise fidélité supérieure au total de la commande : utilisation des points retirée, vente non encaissée. Réessayez.",
  LOYALTY_DISABLED:
    "Programme fidélité désactivé : utilisation des points retirée, vente non encaissée. Réessayez sans les points.",
  LOYALTY_STAMPS_INVALID:
    "Programme de visites modifié entre-temps : récompense retirée, vente non encaissée. Reproposez la récompense puis réessayez.",
  LOYALTY_REWARD_INVALID:
    "Récompense fidélité modifiée ou retirée du catalogue entre-temps : récompense retirée, vente non encaissée. Choisissez-la à nouveau puis réessayez.",
  LOYALTY_REWARD_NOT_IN_ORDER:
    "Produit offert absent de la commande (ou inclus dans un menu) : récompense retirée, vente non encaissée. Ajoutez-le seul puis réessayez.",
} as const;

export type LoyaltyErrorCode = keyof typeof LOYALTY_ERROR_MESSAGES;

export function getLoyaltyErrorCode(error: unknown): LoyaltyErrorCode | null {
  const { code } = asRecord(asRecord(asRecord(error).response).data);
  return typeof code === "string" && Object.hasOwn(LOYALTY_ERROR_MESSAGES, code) ? (code as LoyaltyErrorCode) : null;
}

export function loyaltyErrorMessage(error: unknown): string | null {
  const code = getLoyaltyErrorCode(error);
  return code && tr(LOYALTY_ERROR_MESSAGES[code]);
}

// --- After every change of the cart ---

/** Re-values a stamp or catalogue reward; null when its product is gone or worth nothing. */
export function revalueRewardRedemption<T extends StampsRedemption | RewardRedemption>(
  redemption: T,
  context: LoyaltyCartContext,
): T | null {
  const value = rewardValue(redemption.rewardProductId, context);
  if (!value) return null;
  return isSameAmount(value, redemption.redemptionEuros) ? redemption : { ...redemption, redemptionEuros: value };
}

export function clampPointsRedemption(redemption: PointsRedemption, baseAmount: number): PointsRedemption | null {
  const max = maxRedeemablePoints(baseAmount, redemption.eurosPer100);
  if (redemption.points <= max) return redemption;
  return max <= 0 ? null : withRedemptionEuros({ ...redemption, points: max });
}

/** The same use when it still holds, a smaller one, or null when the cart no longer carries it. */
export function revalidateLoyalty(
  redemption: LoyaltyRedemption | null,
  context: LoyaltyCartContext,
): LoyaltyRedemption | null {
  if (!redemption) return null;

  return isRewardRedemption(redemption)
    ? revalueRewardRedemption(redemption, context)
    : clampPointsRedemption(redemption, context.baseAmount);
}
