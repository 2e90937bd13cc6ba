/*
 * Checks a manual loyalty correction before it is sent, and words the failure if the request is
 * refused. validateLoyaltyAdjustment returns either the parsed values or one message, that of the
 * first rule broken, in the order amount, limit, reason, balance.
 */
import { failedAnswer } from "@/core/http/failures";
import { asText } from "@/core/lib/json";
import { formatLoyaltyCount, loyaltyUnitWord } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyUnit } from "@/customers/loyaltyService";

/** The largest correction either way, in points or stamps. */
export const LOYALTY_ADJUST_LIMIT = 100_000;
/**
 * Counted on the trimmed reason, both ends included: 3 and 200 characters pass.
 */
export const LOYALTY_ADJUST_REASON_LENGTH = { min: 3, max: 200 } as const;

export const adjustmentExample = (unit: LoyaltyUnit): string =>
  unit === "stamps" ? customerTranslate("ex. 1 ou -1") : customerTranslate("ex. 50 ou -20");

/**
 * isValid tells the two shapes apart, so points and reason can't be read before the check has
 * passed.
 */
export type LoyaltyAdjustmentCheck =
  | { isValid: true; points: number; reason: string }
  | { isValid: false; message: string };

export function validateLoyaltyAdjustment(
  form: { points: string; reason: string },
  balance: number | null,
  unit: LoyaltyUnit = "points",
): LoyaltyAdjustmentCheck {
  const refuse = (message: string): LoyaltyAdjustmentCheck => ({ isValid: false, message });
  // Spaces are dropped first, so "1 000" reads as 1000 and "- 20" as -20.
  const typed = form.points.replace(/\s/g, "");
  // Text that is not a whole number, such as "1.5" or "", becomes 0 and is refused together with a
  // real zero just below.
  const points = /^[+-]?\d+$/.test(typed) ? Number(typed) : 0;
  const reason = form.reason.trim();
  const { min, max } = LOYALTY_ADJUST_REASON_LENGTH;
  if (points === 0)
    return refuse(
      customerTranslate("Saisissez un nombre entier de {{p0}}, différent de 0 ({{p1}}).", {
        p0: loyaltyUnitWord(unit),
        p1: adjustmentExample(unit),
      }),
    );
  if (Math.abs(points) > LOYALTY_ADJUST_LIMIT)
    return refuse(
      customerTranslate("Ajustement limité à ±{{p0}} {{p1}}.", { p0: LOYALTY_ADJUST_LIMIT, p1: loyaltyUnitWord(unit) }),
    );
  if (reason.length < min || reason.length > max)
    return refuse(customerTranslate("Motif obligatoire : entre {{p0}} et {{p1}} caractères.", { p0: min, p1: max }));
  // With a balance of 30, -50 is refused and -30 passes, leaving 0. A null balance skips this
  // rule.
  if (balance !== null && balance + points < 0)
    return refuse(
      customerTranslate("Le solde deviendrait négatif (solde actuel : {{p0}}).", {
        p0: formatLoyaltyCount(balance, unit),
      }),
    );
  return { isValid: true, points, reason };
}

/**
 * The negative-balance code gets its own wording; otherwise the answer's message comes first, then
 * its error text, then a general sentence.
 */
export function loyaltyAdjustErrorText(failure: unknown, unit: LoyaltyUnit = "points"): string {
  const { body } = failedAnswer(failure);
  if (body.code === "LOYALTY_NEGATIVE_BALANCE") return customerTranslate("Le solde du compte deviendrait négatif.");

  return (
    asText(body.message) ||
    asText(body.error) ||
    customerTranslate("Impossible d'ajuster les {{p0}}.", { p0: loyaltyUnitWord(unit) })
  );
}
