/*
 * Reads and saves a restaurant's loyalty program for the back office. A save merges the changes
 * into the stored program, works out the two rates, checks the rules if the program is on, empties
 * balances when stamps come in or go out, and then stores the result and its switch. The stored
 * form has no percentage: it is derived from pointsPerEuro and eurosPer100 on reading and turned
 * back into them on saving. The dates balancesSince and rewardsSince mark where later sums and
 * searches over the history begin.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { businessDateOf, instantOf } from "@/core/time";
import { ApiError } from "../kernel/errors";
import type { Row } from "../kernel/row";
import { id } from "../menu/fields";
import { LOYALTY_SETTING, type LoyaltyProgramSetting } from "../model";
import { loyaltyProgram, moveLoyaltyPoints } from "../orders/money/loyalty";
import type { Desk } from "../orders/rights/desk";
import { businessSettings, saveBusinessSettings } from "../settings/business";

const USUAL_PERCENT = 5;
const REASON = "Changement de programme : solde remis à zéro";

/**
 * A field left out keeps its saved value, while null for expiryMonths turns expiry off.
 * cashbackPercent and resetBalances steer the save and are not stored.
 */
export const loyaltySettingsChanges = z
  .object({
    enabled: z.boolean(),
    mode: z.enum(["POINTS", "STAMPS", "REWARDS"]),
    expiryMonths: z.int().min(1).max(120).nullable(),
    kioskRedeem: z.boolean(),
    collectPhone: z.boolean(),
    cashbackPercent: z.number().min(0.5).max(50),
    pointsPerEuro: z.number().min(0.1).max(100),
    stampsRequired: z.int().min(2).max(50),
    rewardProductId: id,
    rewards: z.array(z.object({ productId: id, pointsCost: z.int().min(1).max(100_000) })).max(8),
    resetBalances: z.boolean(),
  })
  .partial();
type Changes = z.infer<typeof loyaltySettingsChanges>;

/**
 * Points for an euro times euros for a hundred points is a percentage: 2 × 5 = 10 %. Rounded to
 * one decimal.
 */
const percentOf = ({ pointsPerEuro, eurosPer100 }: LoyaltyProgramSetting) =>
  Math.round(pointsPerEuro * eurosPer100 * 10) / 10;

/**
 * Counted in SQL rather than by loading the accounts. A balance below zero does not lower what is
 * outstanding: 44, 0 and -3 give 3 members, 1 with a balance and 44 points. SUM over no rows is
 * NULL, hence the COALESCE.
 */
function balances(desk: Desk): { members: number; withBalance: number; outstanding: number } {
  const points = "json_extract(body, '$.points')";
  const row = desk.store.db
    .prepare(
      `SELECT COUNT(*) AS members, COALESCE(SUM(${points} > 0), 0) AS positive, COALESCE(SUM(MAX(0, ${points})), 0) AS outstanding FROM records WHERE restaurant_id = ? AND kind = 'loyalty-account'`,
    )
    .get(desk.restaurantId) as Row;

  return { members: Number(row.members), withBalance: Number(row.positive), outstanding: Number(row.outstanding) };
}

function redeemedThisMonth(desk: Desk, { balancesSince = "" }: LoyaltyProgramSetting): number {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  // The month is that of the business day, not of the calendar: 2026-03-10 becomes 2026-03-01, and
  // the count starts when that day opens.
  const firstDay = `${businessDateOf(desk.now, timeZone, dayStartMinutes).slice(0, 7)}-01`;
  const start = instantOf(firstDay, dayStartMinutes, timeZone).toISOString();

  // The later of the two dates wins, so that points and stamps are never added together. ISO
  // strings in UTC sort by time, which lets them be compared as text.
  return desk.kinds.loyaltyTransactions
    .list(desk.restaurantId, { from: start > balancesSince ? start : balancesSince })
    .reduce((sum, { type, points }) => (type === "REDEEM" || type === "REDEEM_REFUND" ? sum - points : sum), 0);
}

/** The program as the back office edits it, with what it has come to. */
export function loyaltySettings(desk: Desk) {
  const { kinds, restaurantId } = desk;
  const program = loyaltyProgram(desk);
  // A product taken off the menu still gives its name, so a reward that is no longer available can
  // be recognised.
  const nameOf = (id: string) =>
    (kinds.products.find(restaurantId, id) ?? kinds.removedProducts.find(restaurantId, id))?.name ?? "";
  const {
    enabled,
    mode,
    pointsPerEuro,
    eurosPer100,
    stampsRequired,
    rewardProductId,
    rewards,
    expiryMonths,
    kioskRedeem,
    collectPhone,
  } = program;
  const { members, withBalance, outstanding } = balances(desk);

  return {
    enabled,
    mode,
    cashbackPercent: percentOf(program),
    pointsPerEuro,
    eurosPer100,
    stampsRequired,
    rewardProduct: rewardProductId ? { id: rewardProductId, name: nameOf(rewardProductId) } : null,
    rewards: rewards.map(({ productId, pointsCost }) => ({
      productId,
      pointsCost,
      name: nameOf(productId),
      available: isOnSale(desk, productId),
    })),
    expiryMonths,
    kioskRedeem,
    collectPhone,
    accountsWithBalance: withBalance,
    stats: { members, outstandingPoints: outstanding, redeemedThisMonth: redeemedThisMonth(desk, program) },
  };
}

const isOnSale = ({ kinds, restaurantId }: Desk, productId: string): boolean =>
  kinds.products.find(restaurantId, productId)?.active === true;

/**
 * What a point is worth and how many of them are earned. Balances keep their worth: another percentage changes what is
 * earned from now on, and points of a rewards program are worth what they were earned with.
 */
function rates(
  desk: Desk,
  before: LoyaltyProgramSetting,
  { mode, cashbackPercent, pointsPerEuro }: Changes,
): Pick<LoyaltyProgramSetting, "pointsPerEuro" | "eurosPer100"> {
  // The saved worth of a point is also the divisor below, so it must not be zero.
  const { eurosPer100 } = before;
  if (mode === "REWARDS") return { eurosPer100, pointsPerEuro: pointsPerEuro ?? before.pointsPerEuro };
  // No points are left to be worth anything: a later cashback program starts from a usual percentage.
  if (mode === "STAMPS" && before.mode === "REWARDS")
    return { eurosPer100, pointsPerEuro: USUAL_PERCENT / eurosPer100 };
  if (mode !== "POINTS" || cashbackPercent === undefined) return { eurosPer100, pointsPerEuro: before.pointsPerEuro };

  // Looks back to the start of the rewards program, where points were earned at its own rate and
  // not by a percentage.
  const hasEarnedRewards =
    before.mode === "REWARDS" &&
    desk.kinds.loyaltyTransactions
      .list(desk.restaurantId, { from: before.rewardsSince ?? "" })
      .some(({ type }) => type === "EARN");

  // With 5 % asked for: after earning at 10 points for an euro, a hundred points become worth 5 /
  // 10 = 0.5 euro. Otherwise the worth stays, say at 5, and 5 / 5 = 1 point is earned for an euro.
  return hasEarnedRewards
    ? { pointsPerEuro: before.pointsPerEuro, eurosPer100: cashbackPercent / before.pointsPerEuro }
    : { eurosPer100, pointsPerEuro: cashbackPercent / eurosPer100 };
}

/** Points and stamps are not each other: whoever holds any starts anew, and their history says why. */
function resetBalances(desk: Desk, isConfirmed: boolean): void {
  const { kinds, restaurantId } = desk;
  const count = balances(desk).withBalance;
  // Thrown before the loop, so an unconfirmed change touches no account. The count lets the screen
  // say how many customers are concerned.
  if (count > 0 && !isConfirmed)
    throw new ApiError(
      409,
      "LOYALTY_MODE_HAS_BALANCES",
      "Des clients ont encore un solde. Confirmez sa remise à zéro.",
      { count },
    );

  for (const account of kinds.loyaltyAccounts.list(restaurantId)) {
    // What was earned and used counted the other thing too.
    const anew = { ...account, totalEarned: 0, totalRedeemed: 0 };
    // Taking off the whole balance goes through the history, as -44 for 44 points. An account at
    // zero has nothing to move, so its old totals are cleared without an entry.
    if (account.points !== 0) moveLoyaltyPoints(desk, anew, "ADJUST", -account.points, { note: REASON });
    else if (account.totalEarned !== 0 || account.totalRedeemed !== 0) kinds.loyaltyAccounts.put(restaurantId, anew);
  }
}

function requireRules(desk: Desk, program: LoyaltyProgramSetting): void {
  const { mode, stampsRequired, rewardProductId, rewards } = program;

  if (mode === "STAMPS") {
    const hasReward = stampsRequired && rewardProductId && isOnSale(desk, rewardProductId);
    if (!hasReward)
      throw new ApiError(
        400,
        "LOYALTY_STAMPS_CONFIG_INVALID",
        "Choisissez un nombre d'achats et un produit offert encore actif.",
      );
  }

  if (mode === "REWARDS") {
    // Rewards keep their ids by product when saved, so two for the same product would end up with
    // one id.
    const areAllDifferent = new Set(rewards.map(({ productId }) => productId)).size === rewards.length;
    // The length is tested apart because every is true for an empty list.
    const areValid =
      rewards.length > 0 && areAllDifferent && rewards.every(({ productId }) => isOnSale(desk, productId));

    if (!areValid)
      throw new ApiError(
        400,
        "LOYALTY_REWARDS_CONFIG_INVALID",
        "Ajoutez au moins une récompense avec un produit encore au menu.",
      );
  }
}

/** Saves the program, and its switch where every till reads it. */
export function saveLoyaltySettings(desk: Desk, changes: Changes) {
  const { store, restaurantId } = desk;
  const before = loyaltyProgram(desk);
  const now = desk.now.toISOString();
  const { resetBalances: isConfirmed = false, cashbackPercent: _percent, rewards, ...rules } = changes;
  const mode = changes.mode ?? before.mode;
  // The order of the spreads matters: rates comes after rules, so a pointsPerEuro sent for a mode
  // other than REWARDS does not replace the computed one.
  const program: LoyaltyProgramSetting = {
    ...before,
    ...rules,
    ...rates(desk, before, { ...changes, mode }),
    // A reward keeps its id: a cart that is open at a till may be using it.
    rewards: rewards
      ? rewards.map((reward) => ({
          id: before.rewards.find(({ productId }) => productId === reward.productId)?.id ?? randomUUID(),
          ...reward,
        }))
      : before.rewards,
    savedAt: now,
  };

  // Whatever is missing: a program can always be switched off.
  if (program.enabled) requireRules(desk, program);

  // Points and rewards share one currency, so a change between them keeps balances. The reset runs
  // after the rules are checked and while the old program is still the stored one.
  if (mode !== before.mode && (mode === "STAMPS" || before.mode === "STAMPS")) {
    resetBalances(desk, isConfirmed);
    program.balancesSince = now;
  }

  // Set on entering the mode and left alone by later saves within it, otherwise rates would miss
  // what was earned earlier in the same program.
  if (mode === "REWARDS" && before.mode !== "REWARDS") program.rewardsSince = now;
  store.saveSetting(restaurantId, LOYALTY_SETTING, program);
  // The features kept with the business settings follow the program's own switch, and the event
  // carries them to whoever listens.
  const { features } = saveBusinessSettings(store, restaurantId, { features: { loyalty: program.enabled } });
  desk.emit("config:updated", { enabledFeatures: features });
  return loyaltySettings(desk);
}
