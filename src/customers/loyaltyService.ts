import { failedAnswer } from "@/core/http/failures";
import { findsNewRecord } from "@/core/http/newRecord";
import { endEntry } from "@/core/http/writeOnce";
import { asList, asRecord, withNumbers } from "@/core/lib/json";
import type { CustomerApiClient } from "./client/customerApiClient";

export type LoyaltyMode = "POINTS" | "STAMPS" | "REWARDS";
export type LoyaltyUnit = "points" | "stamps";

/** A customer's balance, with the program that it runs in. */
export interface LoyaltyAccount {
  id: string;
  mode: LoyaltyMode;
  /** Points, or stamps. */
  points: number;
  totalEarned: number;
  totalRedeemed: number;
  stampsRequired: number | null;
  rewardProduct: { id: string; name: string; price: number } | null;
  rewards: Array<{ id: string; productId: string; name: string; price: number; pointsCost: number }>;
  eurosPer100: number;
  pointsPerEuro: number;
}

export type LoyaltyTransactionType = "EARN" | "REDEEM" | "REDEEM_REFUND" | "EARN_REVERSAL" | "ADJUST" | "EXPIRE";

export interface LoyaltyTransaction {
  id: string;
  /** A server may know kinds that this till does not. */
  type: LoyaltyTransactionType | (string & {});
  /** What the balance gained: negative for a use. */
  points: number;
  /** What was counted then. Without it, what the account counts now. */
  unit?: LoyaltyUnit;
  createdAt: string;
  note: string | null;
}

export interface LoyaltyAdjustResult {
  account: Partial<LoyaltyAccount> & Pick<LoyaltyAccount, "points">;
  transaction: LoyaltyTransaction;
}

export interface LoyaltyConversionResult {
  orders: number;
  customers: number;
  points: number;
  newAccounts: number;
  /** There were more orders than one conversion takes. */
  truncated: boolean;
}

/** The account of a phone number, or null when it has none: some servers say that with 404. */
export async function lookupLoyaltyAccount(
  client: CustomerApiClient,
  restaurantId: string,
  phone: string,
): Promise<LoyaltyAccount | null> {
  const { data } = await client
    .get("/api/loyalty/lookup", { params: { phone, restaurantId } })
    .catch((error: unknown) => (failedAnswer(error).status === 404 ? { data: null } : Promise.reject(error)));
  const answer = asRecord(data);
  const account = (answer.data ?? answer.account ?? null) as LoyaltyAccount | null;

  return (
    account && {
      ...withNumbers(account, "eurosPer100", "pointsPerEuro"),
      ...(account.rewardProduct ? { rewardProduct: withNumbers(account.rewardProduct, "price") } : {}),
      ...(account.rewards ? { rewards: account.rewards.map((reward) => withNumbers(reward, "price")) } : {}),
    }
  );
}

export const listLoyaltyTransactions = async (
  client: CustomerApiClient,
  accountId: string,
): Promise<LoyaltyTransaction[]> =>
  asList(asRecord((await client.get(`/api/loyalty/transactions/${accountId}`)).data).data) as LoyaltyTransaction[];

const aboutBalance = (accountId: string): string => `loyalty:${accountId}`;

/** `shown` is the balance on the screen: as long as it stands there, the same correction again is the same one. */
export async function adjustLoyaltyPoints(
  client: CustomerApiClient,
  accountId: string,
  points: number,
  reason: string,
  shown: number,
): Promise<LoyaltyAdjustResult> {
  const plan = findsNewRecord(
    () => listLoyaltyTransactions(client, accountId),
    (transaction) => transaction.type === "ADJUST" && transaction.points === points,
    (transaction) => transaction && { data: { account: { points: shown + points }, transaction } },
  );

  return asRecord(
    (
      await client.post(
        `/api/admin/loyalty/accounts/${accountId}/adjust`,
        { points, reason },
        { once: { about: aboutBalance(accountId), shown }, plan },
      )
    ).data,
  ).data as LoyaltyAdjustResult;
}

/** The balance was read anew: a correction whose answer was lost shows in it, or was never made. */
export const seeLoyaltyBalance = ({ id, points }: Pick<LoyaltyAccount, "id" | "points">): void =>
  endEntry(aboutBalance(id), points);

const count = (value: unknown): number => (typeof value === "number" && Number.isFinite(value) ? value : 0);

/**
 * Credits past orders to their customers; a dry run only says what would happen. Asked for again with the same key, it
 * says what was done.
 */
export async function convertLoyaltyHistory(
  client: CustomerApiClient,
  months: number,
  dryRun: boolean,
  key?: string,
): Promise<LoyaltyConversionResult> {
  const answer = asRecord(
    (
      await client.post(
        "/api/admin/loyalty/convert-history",
        { months, dryRun },
        { timeout: 0, ...(key ? { headers: { ours: { "idempotency-key": key } } } : {}) },
      )
    ).data,
  );
  const { orders, customers, points, newAccounts, truncated } = asRecord(answer.data);

  return {
    orders: count(orders),
    customers: count(customers),
    points: count(points),
    newAccounts: count(newAccounts),
    truncated: truncated === true || answer.truncated === true,
  };
}
