import type { Edit } from "@/core/lib/edits";
import { asList, asRecord, asText, isRecord, toNumber } from "@/core/lib/json";
import type { CustomerApiClient } from "@/customers/client/customerApiClient";
import type { LoyaltyMode } from "@/customers/loyaltyService";

const SETTINGS = "/api/admin/settings/loyalty";

export interface SavedReward {
  productId: string;
  name: string;
  pointsCost: number;
  /** False when the product left the menu. */
  available: boolean;
}

export interface LoyaltyStats {
  members: number;
  /** Points or stamps that nobody has used yet. */
  outstandingPoints: number;
  redeemedThisMonth: number;
}

/** The restaurant's one loyalty program. */
export interface LoyaltySettings {
  enabled: boolean;
  mode: LoyaltyMode;
  /** The share of what is spent that comes back as money. */
  cashbackPercent: number;
  pointsPerEuro: number;
  /** What 100 points are worth. */
  eurosPer100: number;
  stampsRequired: number | null;
  rewardProduct: { id: string; name: string } | null;
  rewards: SavedReward[];
  /** Null: balances never expire. */
  expiryMonths: number | null;
  kioskRedeem: boolean;
  /** The kiosk asks for the number without a program too, so that orders can be converted later. */
  collectPhone: boolean;
  accountsWithBalance: number;
  stats: LoyaltyStats;
}

/** What is sent to save the program: the values of its own mode only. */
export interface LoyaltySettingsInput {
  enabled: boolean;
  mode?: LoyaltyMode;
  expiryMonths?: number | null;
  kioskRedeem?: boolean;
  collectPhone: boolean;
  cashbackPercent?: number;
  pointsPerEuro?: number;
  rewards?: Array<Pick<SavedReward, "productId" | "pointsCost">>;
  stampsRequired?: number;
  rewardProductId?: string;
  /** Somebody agreed that balances are set to zero. */
  resetBalances?: true;
}

const round1 = (value: number): number => Math.round(value * 10 + 0.000000001) / 10;

const wholeOrNull = (value: unknown): number | null => (value === null || value === undefined ? null : toNumber(value));

export function normalizeLoyaltySettings(value: unknown): LoyaltySettings {
  const raw = asRecord(value);
  const { mode, rewardProduct, expiryMonths, stampsRequired } = raw;
  const pointsPerEuro = toNumber(raw.pointsPerEuro, 1);
  const eurosPer100 = toNumber(raw.eurosPer100, 1);
  const stats = asRecord(raw.stats);

  return {
    enabled: raw.enabled === true,
    mode: mode === "STAMPS" || mode === "REWARDS" ? mode : "POINTS",
    cashbackPercent: toNumber(raw.cashbackPercent, round1(pointsPerEuro * eurosPer100)),
    pointsPerEuro,
    eurosPer100,
    stampsRequired: wholeOrNull(stampsRequired),
    rewardProduct: isRecord(rewardProduct)
      ? { id: asText(rewardProduct.id) ?? "", name: asText(rewardProduct.name) ?? "" }
      : null,
    rewards: asList(raw.rewards).map((entry) => {
      const reward = asRecord(entry);

      return {
        productId: asText(reward.productId) ?? "",
        name: asText(reward.name) ?? "",
        pointsCost: toNumber(reward.pointsCost),
        available: reward.available !== false,
      };
    }),
    expiryMonths: wholeOrNull(expiryMonths),
    kioskRedeem: raw.kioskRedeem === true,
    collectPhone: raw.collectPhone === true,
    accountsWithBalance: toNumber(raw.accountsWithBalance),
    stats: {
      members: toNumber(stats.members),
      outstandingPoints: toNumber(stats.outstandingPoints),
      redeemedThisMonth: toNumber(stats.redeemedThisMonth),
    },
  };
}

export const getLoyaltySettings = async (client: CustomerApiClient): Promise<LoyaltySettings> =>
  normalizeLoyaltySettings(asRecord((await client.get(SETTINGS)).data).data);

export const saveLoyaltySettings = async (
  client: CustomerApiClient,
  input: Edit<LoyaltySettingsInput>,
): Promise<LoyaltySettings> => normalizeLoyaltySettings(asRecord((await client.put(SETTINGS, input)).data).data);
