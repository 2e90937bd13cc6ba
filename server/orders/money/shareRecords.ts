import type { OrderRecord } from "../../model";
import type { Desk } from "../rights/desk";

/**
 * Several people pay for one table, each with a loyalty account of their own. What somebody uses is taken from the
 * balance at once and off the table's orders when they are priced; what somebody earns comes once all of them are paid.
 */
export interface LoyaltyShareRecord {
  id: string;
  shareKey: string;
  /** The orders of the table, as far as they are known. */
  orderIds: string[];
  phone: string;
  customerName: string | null;
  amountPaid: number;
  pointsRedeemed: number;
  redeemValue: number;
  rewardName: string | null;
  /** The dish that the points pay. */
  rewardProductId?: string;
  /** What of the value is taken off which order. */
  allocations: Record<string, number>;
  state: "OPEN" | "SETTLED";
  /** Where the customer stood afterwards. */
  loyalty: unknown;
  createdAt: string;
  settledAt?: string;
}

export const sharesIn = (desk: Pick<Desk, "store">) =>
  desk.store.kind<LoyaltyShareRecord>("table-loyalty-share", {
    ref: (share) => share.shareKey,
    state: (share) => share.state,
    at: (share) => share.settledAt ?? share.createdAt,
    label: "Part fidélité",
  });

/** What a share was paid for: the orders that it was spread over, or those that the table had then. */
export const idsOf = ({ allocations, orderIds: ids }: LoyaltyShareRecord): string[] =>
  Object.keys(allocations).length > 0 ? Object.keys(allocations) : ids;

const DAY_MS = 86_400_000;

/** The shares that guests have paid of this order, and of the others that their table had. */
export const settledSharesOf = (
  desk: Pick<Desk, "store" | "restaurantId">,
  { id, createdAt }: Pick<OrderRecord, "id" | "createdAt">,
): LoyaltyShareRecord[] =>
  sharesIn(desk)
    .list(desk.restaurantId, {
      state: "SETTLED",
      from: new Date(Date.parse(createdAt) - DAY_MS).toISOString(),
      holding: [id],
    })
    .filter((share) => idsOf(share).includes(id));
