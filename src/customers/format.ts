import { round2 } from "@/core/lib/money";
import { customerCurrencySymbol, customerLocale, customerTranslate } from "./i18n";
import type { LoyaltyMode, LoyaltyUnit } from "./loyaltyService";

export const formatCustomerAmount = (amount: number): string =>
  `${(Math.sign(amount) * round2(Math.abs(amount))).toFixed(2)} ${customerCurrencySymbol()}`;

export const loyaltyUnitForMode = (mode: LoyaltyMode | null | undefined): LoyaltyUnit =>
  mode === "STAMPS" ? "stamps" : "points";

export function loyaltyUnitWord(unit: LoyaltyUnit, count = 2): string {
  const isMany = Math.abs(count) > 1;
  if (unit === "stamps") return isMany ? customerTranslate("tampons") : customerTranslate("tampon");
  return isMany ? customerTranslate("points") : customerTranslate("point");
}

/** "1 500 pts", "-1 tampon". */
export function formatLoyaltyCount(count: number, unit: LoyaltyUnit = "points", isSigned = false): string {
  const plus = isSigned && count > 0 ? "+" : "";
  const sign = count < 0 ? "-" : plus;
  return `${sign}${Math.abs(count).toLocaleString(customerLocale())} ${unit === "stamps" ? loyaltyUnitWord(unit, count) : customerTranslate("pts")}`;
}

export const formatSignedLoyaltyCount = (count: number, unit: LoyaltyUnit = "points"): string =>
  formatLoyaltyCount(count, unit, true);
