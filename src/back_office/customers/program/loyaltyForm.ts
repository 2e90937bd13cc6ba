import { type Edit, withStart } from "@/core/lib/edits";
import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyMode } from "@/customers/loyaltyService";
import type { LoyaltySettings, LoyaltySettingsInput, SavedReward } from "./loyaltySettings";
import {
  CASHBACK_RANGE,
  groupedNumber,
  parseDecimal,
  parseWhole,
  POINTS_PER_EURO_RANGE,
  REWARD_COST_RANGE,
  STAMPS_RANGE,
  withComma,
} from "./typedNumbers";

export const CASHBACK_PRESETS: readonly number[] = [2, 5, 10];
export const STAMPS_PRESETS: readonly number[] = [5, 10, 15];
export const POINTS_PER_EURO_PRESETS: readonly number[] = [1, 5, 10];
export const MAX_REWARDS = 8;

/** A reward as it is typed. The key tells the rows on the screen apart and is never sent. */
export interface LoyaltyRewardRow {
  key: string;
  productId: string;
  pointsCost: string;
  /** Proposed from the menu. */
  isSuggested?: boolean;
  /** Nobody has touched the rows since they were proposed: leaving them behind loses no work. */
  isUntouched?: boolean;
}

/** The program as it is typed, with the values of all modes. */
export interface LoyaltyForm {
  enabled: boolean;
  mode: LoyaltyMode;
  cashback: string;
  /** Typed rather than picked. */
  cashbackCustom: boolean;
  stamps: string;
  stampsCustom: boolean;
  /** Empty for none. */
  rewardProductId: string;
  pointsPerEuro: string;
  pointsPerEuroCustom: boolean;
  rewards: LoyaltyRewardRow[];
  expiryMonths: number | null;
  kioskRedeem: boolean;
  collectPhone: boolean;
}

let rowsMade = 0;

export function newRewardRow(productId = "", pointsCost = ""): LoyaltyRewardRow {
  rowsMade += 1;
  return { key: `reward-${rowsMade}`, productId, pointsCost };
}

export function toLoyaltyForm(saved: LoyaltySettings): LoyaltyForm {
  const { enabled, mode, expiryMonths, kioskRedeem, collectPhone } = saved;
  // With a catalogue of rewards, points are not worth money. A percentage worked out from it would be meaningless, so
  // the form starts with 5.
  const cashback = mode !== "REWARDS" && saved.cashbackPercent > 0 ? saved.cashbackPercent : 5;
  const stamps = saved.stampsRequired ?? 10;
  const pointsPerEuro = mode === "REWARDS" && saved.pointsPerEuro > 0 ? saved.pointsPerEuro : 1;

  return {
    enabled,
    mode,
    cashback: withComma(cashback),
    cashbackCustom: !CASHBACK_PRESETS.includes(cashback),
    stamps: String(stamps),
    stampsCustom: !STAMPS_PRESETS.includes(stamps),
    rewardProductId: saved.rewardProduct?.id ?? "",
    pointsPerEuro: withComma(pointsPerEuro),
    pointsPerEuroCustom: !POINTS_PER_EURO_PRESETS.includes(pointsPerEuro),
    rewards: saved.rewards.map(({ productId, pointsCost }) => newRewardRow(productId, String(pointsCost))),
    expiryMonths,
    kioskRedeem,
    collectPhone,
  };
}

const contentOf = ({ rewards, ...form }: LoyaltyForm) =>
  JSON.stringify([
    form,
    rewards.flatMap(({ productId, pointsCost, isUntouched }) => (isUntouched ? [] : [[productId, pointsCost]])),
  ]);

export const isSameForm = (a: LoyaltyForm, b: LoyaltyForm): boolean => contentOf(a) === contentOf(b);

/** The form after a save: what the server has now, and over it what was typed while the save was on its way. */
export function rebaseForm(saved: LoyaltySettings, sent: LoyaltyForm, current: LoyaltyForm): LoyaltyForm {
  const edits = Object.entries(current).filter(([field, value]) => value !== sent[field as keyof LoyaltyForm]);
  return { ...toLoyaltyForm(saved), ...(Object.fromEntries(edits) as Partial<LoyaltyForm>) };
}

export const parseCashbackPercent = ({ cashback }: Pick<LoyaltyForm, "cashback">): number | null =>
  parseDecimal(cashback, CASHBACK_RANGE);
export const parsePointsPerEuro = (text: string): number | null => parseDecimal(text, POINTS_PER_EURO_RANGE);
export const parseStampsRequired = ({ stamps }: Pick<LoyaltyForm, "stamps">): number | null =>
  parseWhole(stamps, STAMPS_RANGE);
export const parseRewardCost = (text: string): number | null => parseWhole(text, REWARD_COST_RANGE);

export type Checked<T> = { isValid: true; value: T } | { isValid: false; message: string };

const refuse = (message: string): { isValid: false; message: string } => ({ isValid: false, message });

/** The rows that hold something. The first fault of the first faulty row is the one that is told. */
export function validateLoyaltyRewards(
  rows: readonly LoyaltyRewardRow[],
  saved: readonly SavedReward[],
): Checked<Array<Pick<SavedReward, "productId" | "pointsCost">>> {
  const filled = rows.filter(({ productId, pointsCost }) => productId || pointsCost.trim());
  if (filled.length === 0) return refuse(customerTranslate("Ajoutez au moins une récompense."));
  if (filled.length > MAX_REWARDS) return refuse(customerTranslate("{{p0}} récompenses maximum.", { p0: MAX_REWARDS }));

  const value: Array<Pick<SavedReward, "productId" | "pointsCost">> = [];

  for (const { productId, pointsCost: typed } of filled) {
    const pointsCost = parseRewardCost(typed);
    if (!productId) return refuse(customerTranslate("Choisissez un produit pour chaque récompense."));

    if (pointsCost === null) {
      return refuse(
        customerTranslate("Chaque récompense coûte entre {{p0}} et {{p1}} points.", {
          p0: groupedNumber(REWARD_COST_RANGE.min),
          p1: groupedNumber(REWARD_COST_RANGE.max),
        }),
      );
    }

    if (saved.some((reward) => reward.productId === productId && !reward.available))
      return refuse(customerTranslate("Remplacez les récompenses dont le produit n'est plus au menu."));
    if (value.some((earlier) => earlier.productId === productId))
      return refuse(customerTranslate("Chaque produit ne peut apparaître qu'une fois."));

    value.push({ productId, pointsCost });
  }

  return { isValid: true, value };
}

/** Checks the values of the chosen mode, and leaves those of the others alone. */
export function buildLoyaltySettingsInput(form: LoyaltyForm, saved: LoyaltySettings): Checked<LoyaltySettingsInput> {
  const { enabled, mode, expiryMonths, kioskRedeem, collectPhone, rewardProductId } = form;
  const common = { enabled, mode, expiryMonths, kioskRedeem, collectPhone };
  const accept = (rules: Partial<LoyaltySettingsInput>): Checked<LoyaltySettingsInput> => ({
    isValid: true,
    value: { ...common, ...rules },
  });

  if (mode === "POINTS") {
    const cashbackPercent = parseCashbackPercent(form);
    if (cashbackPercent === null)
      return refuse(
        customerTranslate("Choisissez un pourcentage entre {{p0}} % et {{p1}} %.", {
          p0: withComma(CASHBACK_RANGE.min),
          p1: CASHBACK_RANGE.max,
        }),
      );
    return accept(saved.mode === "POINTS" && cashbackPercent === saved.cashbackPercent ? {} : { cashbackPercent });
  }

  if (mode === "REWARDS") {
    const pointsPerEuro = parsePointsPerEuro(form.pointsPerEuro);
    if (pointsPerEuro === null)
      return refuse(
        customerTranslate("Choisissez entre {{p0}} et {{p1}} points par euro.", {
          p0: withComma(POINTS_PER_EURO_RANGE.min),
          p1: POINTS_PER_EURO_RANGE.max,
        }),
      );
    const rewards = validateLoyaltyRewards(form.rewards, saved.rewards);
    return rewards.isValid ? accept({ pointsPerEuro, rewards: rewards.value }) : rewards;
  }

  const stampsRequired = parseStampsRequired(form);
  if (stampsRequired === null)
    return refuse(
      customerTranslate("Choisissez un nombre d'achats entre {{p0}} et {{p1}}.", {
        p0: STAMPS_RANGE.min,
        p1: STAMPS_RANGE.max,
      }),
    );

  return rewardProductId
    ? accept({ stampsRequired, rewardProductId })
    : refuse(customerTranslate("Choisissez le produit offert."));
}

/** A program can always be switched off, whatever its rules lack. */
export function prepareLoyaltySave(form: LoyaltyForm, saved: LoyaltySettings): Checked<LoyaltySettingsInput> {
  const input = buildLoyaltySettingsInput(form, saved);

  return input.isValid || form.enabled
    ? input
    : { isValid: true, value: { enabled: false, collectPhone: form.collectPhone } };
}

/**
 * With what it started from. A colleague may have changed the rest meanwhile: even the kind of program, at which
 * balances start anew.
 */
export function loyaltyEdit(input: LoyaltySettingsInput, saved: LoyaltySettings): Edit<LoyaltySettingsInput> {
  const {
    enabled,
    mode,
    expiryMonths,
    kioskRedeem,
    collectPhone,
    pointsPerEuro,
    stampsRequired,
    rewardProduct,
    rewards,
  } = saved;
  const common = { enabled, mode, expiryMonths, kioskRedeem, collectPhone };
  // Another kind of program needs all of its rules.
  if (input.mode !== mode) return withStart(input, common);

  const rules = {
    pointsPerEuro,
    ...(stampsRequired === null ? {} : { stampsRequired }),
    ...(rewardProduct ? { rewardProductId: rewardProduct.id } : {}),
    rewards: rewards.map(({ productId, pointsCost }) => ({ productId, pointsCost })),
  };

  return withStart(input, { ...common, ...rules });
}

/** Cashback and rewards both count points; stamps are something else. */
export const isBalanceResettingModeChange = (from: LoyaltyMode, to: LoyaltyMode): boolean =>
  from !== to && (from === "STAMPS" || to === "STAMPS");

export const needsModeChangeConfirm = (
  { mode }: Pick<LoyaltyForm, "mode">,
  saved: Pick<LoyaltySettings, "mode" | "accountsWithBalance">,
): boolean => isBalanceResettingModeChange(saved.mode, mode) && saved.accountsWithBalance > 0;
