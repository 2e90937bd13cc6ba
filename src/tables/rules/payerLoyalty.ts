import { isLess, isMoney, round2 } from "@/core/lib/money";
import type { SelectedOption } from "@/core/orders/order";
import { clampRedeemPoints, type LoyaltyProgram, pointsToEuros } from "@/pricing/loyalty";
import type {
  LoyaltyRedeemChoice,
  SessionCustomer,
  TableLoyaltyShare,
  TablePayer,
  TableSession,
} from "@/tables/store/tableData";

/** What somebody who pays a part of a table may use and earn. */

/** A line of what they pay for, so many units of it. */
export interface LoyaltyShareLine {
  productId: string;
  quantity: number;
  price: number;
  options: ReadonlyArray<Pick<SelectedOption, "price" | "removed"> & { quantity?: number }>;
}

export type RedeemOption =
  | { kind: "points"; usablePoints: number; eurosPer100: number }
  | ({ kind: "reward"; name: string } & Required<Pick<LoyaltyRedeemChoice, "points" | "value" | "productId">> &
      Pick<LoyaltyRedeemChoice, "rewardId">);

export const digitsOnly = (phone: string | null | undefined): string => (phone ?? "").replace(/\D/g, "");

const KEY_LENGTH = 100;

/** The key of one payer's share, which never changes. Somebody who pays twice at a table has two shares. */
export function tableLoyaltyShareKey({
  tableId,
  openedAt,
  phone,
  shares = [],
}: {
  tableId: string;
  openedAt: string;
  phone: string;
  shares?: readonly TableLoyaltyShare[];
}): string {
  const digits = digitsOnly(phone);
  // Of a table that came from another till, some numbers are not shown: any of them may be this one.
  const earlier = shares.filter((share) => !share.phone || digitsOnly(share.phone) === digits).length;
  // What makes it one of a kind stands at its end, where nothing is cut.
  const end = `:${openedAt}:${digits}:${earlier}`;
  return `tbl:${tableId.slice(0, KEY_LENGTH - 4 - end.length)}${end}`;
}

/**
 * The share of a guest whose payment is on its way, or was refused while the server was away: what they use is off the
 * bill already.
 */
export const shareBeforePayment = (
  { loyaltyShares, payments }: Pick<TableSession, "loyaltyShares" | "payments">,
  payer: TablePayer | null | undefined,
): TableLoyaltyShare | undefined =>
  payer
    ? loyaltyShares?.find(
        ({ phone, shareKey }) =>
          digitsOnly(phone) === digitsOnly(payer.phone) &&
          !payments.some(({ loyalty }) => loyalty?.shareKey === shareKey),
      )
    : undefined;

/** The table's customer, until they have paid a share with their points. */
export function defaultTablePayer(
  customer: SessionCustomer | null | undefined,
  shares: readonly TableLoyaltyShare[] = [],
): TablePayer | null {
  const phone = customer?.phone?.trim();
  if (!customer || !phone || shares.some((share) => digitsOnly(share.phone) === digitsOnly(phone))) return null;

  return {
    phone,
    ...(customer.name ? { name: customer.name } : {}),
    ...(customer.id ? { customerId: customer.id } : {}),
  };
}

/**
 * One unit of the product without its paid options, and never more than the share. Null when it is not among the lines.
 */
export function rewardValueInSelection(
  lines: readonly LoyaltyShareLine[],
  productId: string,
  amount: number,
): number | null {
  const line = lines.find((item) => item.productId === productId && item.quantity > 0);
  if (!line) return null;
  const options = line.options.reduce(
    (sum, { price, removed, quantity = 1 }) => (removed ? sum : sum + Math.max(0, price) * quantity),
    0,
  );

  return round2(Math.max(0, Math.min(line.price - options, amount)));
}

export function redeemOptionsForShare(
  program: LoyaltyProgram,
  points: number,
  lines: readonly LoyaltyShareLine[],
  amount: number,
): RedeemOption[] {
  if (amount <= 0 || points <= 0) return [];

  const reward = (name: string, productId: string, cost: number, rewardId?: string): RedeemOption[] => {
    const value = points >= cost ? rewardValueInSelection(lines, productId, amount) : null;
    if (!value) return [];
    return [{ kind: "reward", name, productId, points: cost, value, ...(rewardId ? { rewardId } : {}) }];
  };

  switch (program.mode) {
    case "POINTS": {
      const { eurosPer100 } = program;
      const usablePoints = eurosPer100 ? clampRedeemPoints(points, amount, eurosPer100) : 0;
      return eurosPer100 && usablePoints > 0 ? [{ kind: "points", usablePoints, eurosPer100 }] : [];
    }

    case "STAMPS":
      return reward(program.rewardProduct.name, program.rewardProduct.id, program.stampsRequired);
    case "REWARDS":
      return program.rewards.flatMap((entry) => reward(entry.name, entry.productId, entry.pointsCost, entry.id));
    default:
      return [];
  }
}

export const pointsRedeemChoice = (points: number, eurosPer100: number): LoyaltyRedeemChoice => ({
  points,
  value: pointsToEuros(points, eurosPer100),
});

/** Whether a use still fits after other dishes were chosen. */
export const isRedeemStillValid = (
  { value, productId }: LoyaltyRedeemChoice,
  lines: readonly LoyaltyShareLine[],
  amount: number,
): boolean =>
  !isLess(amount, value) && (!productId || lines.some((line) => line.productId === productId && line.quantity > 0));

export type ShareEarnings = { kind: "stamp" } | { kind: "points"; points: number };

/** What the share will bring, as far as the till can tell. */
export function earnedForShare(
  mode: LoyaltyProgram["mode"],
  pointsPerEuro: number | null | undefined,
  amount: number,
): ShareEarnings | null {
  if (!isMoney(amount) || mode === "STAMPS_UNCONFIGURED") return null;
  if (mode === "STAMPS") return { kind: "stamp" };
  const points = Math.floor(amount * (pointsPerEuro ?? 0) + 0.000000001);
  return points > 0 ? { kind: "points", points } : null;
}
