import { randomUUID } from "node:crypto";
import { round2 } from "@/core/lib/money";
import {
  LOYALTY_ERROR_MESSAGES,
  type LoyaltyCartContext,
  type LoyaltyErrorCode,
  maxRedeemablePoints,
  pointsToEuros,
  rewardValue,
} from "@/pricing/loyalty";
import type { LoyaltyLeft } from "@/pricing/refundShare";
import { ApiError } from "../../kernel/errors";
import type { Row } from "../../kernel/row";
import {
  LOYALTY_DEFAULTS,
  LOYALTY_SETTING,
  type LoyaltyAccountRecord,
  type LoyaltyProgramSetting,
  type LoyaltyTransactionRecord,
  type OrderRecord,
  phoneDigits,
} from "../../model";
import { businessSettings } from "../../settings/business";
import { asCartLine, groupIndex, loyaltyBase } from "../prices/totals";
import type { NewOrderRequest } from "../requests";
import type { Desk } from "../rights/desk";
import { idsOf, type LoyaltyShareRecord, settledSharesOf, sharesIn } from "./shareRecords";

export const refuse = (code: LoyaltyErrorCode): never => {
  throw new ApiError(400, code, LOYALTY_ERROR_MESSAGES[code]);
};

export function loyaltyProgram(desk: Pick<Desk, "store" | "restaurantId">): LoyaltyProgramSetting {
  const program = {
    ...LOYALTY_DEFAULTS,
    ...desk.store.setting<Partial<LoyaltyProgramSetting>>(desk.restaurantId, LOYALTY_SETTING, {}),
  };

  return { ...program, enabled: program.enabled && businessSettings(desk.store, desk.restaurantId).features.loyalty };
}

export const accountOf = (
  desk: Pick<Desk, "kinds" | "restaurantId">,
  phone: string | undefined,
): LoyaltyAccountRecord | undefined => {
  const digits = phoneDigits(phone);
  return digits ? desk.kinds.loyaltyAccounts.findByRef(digits, desk.restaurantId)?.record : undefined;
};

/** The number whose balance an order counts for. Its customer may have got another one since it was taken. */
export function loyaltyNumberOf(
  { kinds, restaurantId }: Pick<Desk, "kinds" | "restaurantId">,
  { customerId, customerPhone, loyaltyRedeem }: Pick<OrderRecord, "customerId" | "customerPhone" | "loyaltyRedeem">,
): string | undefined {
  const customer = customerId ? kinds.customers.find(restaurantId, customerId) : undefined;
  return customer?.phone ?? customerPhone ?? loyaltyRedeem?.phone;
}

/** What a balance is changed with. */
export type LoyaltyDesk = Pick<Desk, "store" | "kinds" | "restaurantId" | "now">;

/** Every change of a balance goes through here, so that the balance is always the sum of its history. */
export function moveLoyaltyPoints(
  desk: LoyaltyDesk,
  account: LoyaltyAccountRecord,
  type: LoyaltyTransactionRecord["type"],
  points: number,
  { id = randomUUID(), note, ...more }: { id?: string; orderId?: string; note?: string; conversion?: string } = {},
): LoyaltyAccountRecord {
  const { store, kinds, restaurantId, now } = desk;
  const { mode } = store.setting<Partial<LoyaltyProgramSetting>>(restaurantId, LOYALTY_SETTING, {});
  kinds.loyaltyTransactions.put(restaurantId, {
    ...more,
    id,
    accountId: account.id,
    type,
    points,
    unit: mode === "STAMPS" ? "stamps" : "points",
    note: note ?? null,
    createdAt: now.toISOString(),
  });

  return kinds.loyaltyAccounts.put(restaurantId, {
    ...account,
    points: account.points + points,
    totalEarned: account.totalEarned + (type === "EARN" || type === "EARN_REVERSAL" ? points : 0),
    totalRedeemed: account.totalRedeemed - (type === "REDEEM" || type === "REDEEM_REFUND" ? points : 0),
    updatedAt: now.toISOString(),
  });
}

/**
 * Two accounts turn out to be one person's. The history goes along with the balance: an order that is cancelled or
 * refunded later gives back and takes back where the points are now.
 */
export function joinAccounts(
  { kinds: { loyaltyAccounts, loyaltyTransactions }, restaurantId }: Pick<LoyaltyDesk, "kinds" | "restaurantId">,
  from: LoyaltyAccountRecord,
  to: LoyaltyAccountRecord,
): void {
  for (const transaction of loyaltyTransactions.list(restaurantId, { state: from.id }))
    loyaltyTransactions.put(restaurantId, { ...transaction, accountId: to.id });
  loyaltyAccounts.put(restaurantId, {
    ...to,
    points: to.points + from.points,
    totalEarned: to.totalEarned + from.totalEarned,
    totalRedeemed: to.totalRedeemed + from.totalRedeemed,
    updatedAt: from.updatedAt > to.updatedAt ? from.updatedAt : to.updatedAt,
  });
  loyaltyAccounts.put(restaurantId, { ...from, points: 0, totalEarned: 0, totalRedeemed: 0 });
}

/**
 * What a use of points or of a reward takes off this order. The balance pays for it at once, so that two tills cannot
 * spend it twice.
 */
export function redeemLoyalty(
  desk: Desk,
  order: OrderRecord,
  redeem: NonNullable<NewOrderRequest["loyaltyRedeem"]>,
): OrderRecord {
  const program = loyaltyProgram(desk);
  if (!program.enabled) return refuse("LOYALTY_DISABLED");

  // A cart that was filled before the customer got another number still has the former one.
  const phone =
    phoneDigits(redeem.phone) === phoneDigits(order.customerPhone) ? loyaltyNumberOf(desk, order) : redeem.phone;
  const account = accountOf(desk, phone);
  const context: LoyaltyCartContext = {
    items: order.items.map(asCartLine),
    group: order.customerGroupId
      ? (desk.kinds.customerGroups.find(desk.restaurantId, order.customerGroupId) ?? null)
      : null,
    categoryIndex: groupIndex(desk, order.items),
    formulaLineDiscounts: new Map(order.items.map((line) => [line.id, line.formulaAmount])),
    baseAmount: loyaltyBase(order),
  };

  let points = redeem.points;
  let reward: { id?: string; productId: string } | undefined;

  if (program.mode === "STAMPS") {
    if (!program.stampsRequired || !program.rewardProductId || points !== program.stampsRequired)
      return refuse("LOYALTY_STAMPS_INVALID");
    reward = { productId: program.rewardProductId };
  } else if (program.mode === "REWARDS") {
    const chosen = program.rewards.find(({ id }) => id === redeem.rewardId);
    if (!chosen || chosen.pointsCost !== points) return refuse("LOYALTY_REWARD_INVALID");
    points = chosen.pointsCost;
    reward = chosen;
  }

  if (!account || account.points < points) return refuse("LOYALTY_INSUFFICIENT_POINTS");

  let value: number;

  if (reward) {
    value = rewardValue(reward.productId, context) ?? 0;
    if (value <= 0) return refuse("LOYALTY_REWARD_NOT_IN_ORDER");
  } else {
    if (points > maxRedeemablePoints(context.baseAmount, program.eurosPer100)) return refuse("LOYALTY_EXCEEDS_TOTAL");
    value = pointsToEuros(points, program.eurosPer100);
  }

  moveLoyaltyPoints(desk, account, "REDEEM", -points, { orderId: order.id });
  const rewardName = reward && desk.catalogue.product(reward.productId)?.name;

  return {
    ...order,
    loyaltyRedeem: {
      phone: redeem.phone,
      points,
      ...(reward?.id ? { rewardId: reward.id } : {}),
      ...(reward ? { rewardProductId: reward.productId } : {}),
    },
    loyaltyDiscountAmount: value,
    loyaltyPointsRedeemed: points,
    ...(rewardName ? { loyaltyRewardName: rewardName } : {}),
  };
}

const ORDER = "json_extract(body, '$.orderId')";
export const LOYALTY_SCHEMA = `CREATE INDEX IF NOT EXISTS loyalty_by_order ON records (restaurant_id, ${ORDER}) WHERE kind = 'loyalty-transaction' AND ${ORDER} IS NOT NULL`;

/** What an order did to balances that still count. The number on the order may be another customer's by now. */
export function movedByOrder(
  { store, restaurantId }: Pick<LoyaltyDesk, "store" | "restaurantId">,
  orderId: string,
): LoyaltyTransactionRecord[] {
  const rows = store
    .withSchema(LOYALTY_SCHEMA)
    .prepare(
      `SELECT body FROM records INDEXED BY loyalty_by_order WHERE restaurant_id = ? AND ${ORDER} = ? AND kind = 'loyalty-transaction' AND ${ORDER} IS NOT NULL ORDER BY at`,
    )
    .all(restaurantId, orderId) as Row[];

  return rows.map(({ body }) => JSON.parse(String(body)) as LoyaltyTransactionRecord);
}

/** Stamps are no points: an order from before the balances were set to zero leaves the new ones alone. */
function countingMoves(
  desk: Pick<Desk, "store" | "kinds" | "restaurantId">,
  orderId: string,
): LoyaltyTransactionRecord[] {
  const { balancesSince = "" } = loyaltyProgram(desk);
  return movedByOrder(desk, orderId).filter(({ createdAt }) => createdAt > balancesSince);
}

interface UsedLoyalty extends LoyaltyLeft {
  /** Account by account, what is left of their points. */
  payers: ReadonlyMap<string, number>;
}

type LoyaltyBooks = Pick<Desk, "store" | "kinds" | "restaurantId">;

/** What the guests of a shared table used on one of its orders, account by account. */
function usedInShares(desk: LoyaltyBooks, order: OrderRecord): Array<[accountId: string, points: number]> {
  if (!order.hasLoyaltyShares) return [];
  const { balancesSince = "" } = loyaltyProgram(desk);

  return settledSharesOf(desk, order).flatMap(({ phone, pointsRedeemed, allocations, createdAt }) => {
    const account = createdAt > balancesSince ? accountOf(desk, phone) : undefined;
    return account ? [[account.id, partOf(pointsRedeemed, new Map(Object.entries(allocations)), order.id)]] : [];
  });
}

/**
 * What was used on an order and has not come back yet. The history of the balances tells: a part may have come back
 * with a refunded dish.
 */
export function usedLoyalty(desk: LoyaltyBooks, order: OrderRecord): UsedLoyalty | undefined {
  const { id, loyaltyRedeem, hasLoyaltyShares, sharedRewards = [] } = order;
  const moves = loyaltyRedeem || hasLoyaltyShares ? countingMoves(desk, id) : [];
  const use = moves.find(({ type }) => type === "REDEEM");
  const returned = moves.find(({ type }) => type === "REDEEM_REFUND");
  const payers = new Map<string, number>();
  const count = (accountId: string, points: number) =>
    void payers.set(accountId, (payers.get(accountId) ?? 0) + points);

  for (const [accountId, points] of usedInShares(desk, order)) count(accountId, points);
  for (const { accountId, type, points } of moves)
    if (type === "REDEEM" || type === "REDEEM_REFUND") count(accountId, -points);

  const points = [...payers.values()].reduce((sum, left) => sum + Math.max(0, left), 0);
  if (points <= 0) return undefined;

  const unit = (use ?? returned)?.unit ?? (loyaltyProgram(desk).mode === "STAMPS" ? "stamps" : "points");
  return { payers, points, unit, isReward: Boolean(loyaltyRedeem?.rewardProductId) || sharedRewards.length > 0 };
}

/**
 * Gives back what was used on an order, or a part of it, and says how much it was. Of several guests each gets their
 * part, but whoever had a dish for their points gets them all.
 */
export function returnPoints(desk: Desk, order: OrderRecord, wanted = Infinity): number {
  const used = usedLoyalty(desk, order);
  if (!used) return 0;

  const points = Math.min(wanted, used.points);
  let left = points;

  for (const [accountId, had] of used.payers) {
    const account = desk.kinds.loyaltyAccounts.find(desk.restaurantId, accountId);
    const back = Math.min(left, had, used.isReward ? had : partOf(points, used.payers, accountId));
    if (!account || back <= 0) continue;

    left -= back;
    moveLoyaltyPoints(desk, account, "REDEEM_REFUND", back, { orderId: order.id });
  }

  return points;
}

/** A dish that a guest of a shared table had for their points is off the order: they have them back, or will have. */
function releaseSharedRewards(desk: Desk, before: OrderRecord, { id, items, status }: OrderRecord): void {
  const lost = (before.sharedRewards ?? []).filter(
    (reward) => status !== "CANCELLED" && !items.some(({ productId }) => productId === reward.productId),
  );

  if (lost.length === 0) return;

  const isLost = ({ rewardProductId, allocations }: LoyaltyShareRecord) =>
    Boolean(allocations[id]) && lost.some(({ productId }) => productId === rewardProductId);

  // Before the table is settled, what took nothing off comes back with the settling.
  for (const share of sharesIn(desk).list(desk.restaurantId, { state: "OPEN" }))
    if (isLost(share))
      sharesIn(desk).put(desk.restaurantId, { ...share, allocations: { ...share.allocations, [id]: 0 } });

  for (const { phone, pointsRedeemed } of settledSharesOf(desk, before).filter(isLost)) {
    const account = accountOf(desk, phone);
    if (account) moveLoyaltyPoints(desk, account, "REDEEM_REFUND", pointsRedeemed, { orderId: id });
  }
}

/**
 * Points that paid for more than the order costs by now go back to the customer, and so does a reward that is no longer
 * in it.
 */
export function releaseUnusedPoints(desk: Desk, before: OrderRecord, after: OrderRecord): OrderRecord {
  releaseSharedRewards(desk, before, after);
  const used = after.loyaltyRedeem;
  const isLess = after.loyaltyDiscountAmount < before.loyaltyDiscountAmount;
  if (!used || !isLess || used.points <= 0 || after.status === "CANCELLED") return after;

  const stillUsed = Math.ceil((used.points * after.loyaltyDiscountAmount) / before.loyaltyDiscountAmount - 0.000000001);
  // A part of a reward cannot be kept for another time.
  const ofReward = after.loyaltyDiscountAmount > 0 ? used.points : 0;
  const kept = used.rewardProductId ? ofReward : stillUsed;
  if (kept === used.points) return after;

  returnPoints(desk, after, used.points - kept);
  return { ...after, loyaltyRedeem: { ...used, points: kept }, loyaltyPointsRedeemed: kept };
}

/** What of some points belongs to one of several things: by their weight, and never more or less than all together. */
function partOf(points: number, weights: ReadonlyMap<string, number>, id: string): number {
  const entries = [...weights];
  const all = entries.reduce((sum, [, weight]) => sum + weight, 0);
  if (all <= 0) return 0;

  const at = entries.findIndex(([other]) => other === id);
  const upTo = (end: number) => entries.slice(0, end).reduce((sum, [, weight]) => sum + weight, 0);
  return Math.round((points * upTo(at + 1)) / all) - Math.round((points * upTo(at)) / all);
}

/** A cancelled or wholly refunded order gives back what it used and takes back what it earned. */
export function undoLoyalty(desk: Desk, order: OrderRecord): void {
  returnPoints(desk, order);
  takeBackEarned(desk, order, 1);
}

/** What each order cost for which points were earned together: guests who share a table earn for all of its orders. */
function earnedTogether(desk: Desk, order: OrderRecord): Map<string, number> {
  if (!order.hasLoyaltyShares) return new Map([[order.id, 1]]);
  const ids = new Set(settledSharesOf(desk, order).flatMap(idsOf));
  const orders = [...ids].flatMap((id) => desk.kinds.orders.find(desk.restaurantId, id) ?? []);

  return new Map(
    orders
      .filter(({ hasLoyaltyShares }) => hasLoyaltyShares)
      .map(({ id, total, soldBefore }) => [id, soldBefore?.[0]?.total ?? total]),
  );
}

/**
 * Takes back a share of the points that the customers still have of an order. A stamp is for the visit: it stays as
 * long as something of it is paid.
 */
export function takeBackEarned(desk: Desk, order: OrderRecord, share: number): void {
  if (!order.paidAt) return;

  const orders = earnedTogether(desk, order);
  const isGivenBack = (id: string) => desk.kinds.orders.find(desk.restaurantId, id)?.paymentStatus === "REFUNDED";
  const isVisitOver = share >= 1 && [...orders.keys()].every((id) => id === order.id || isGivenBack(id));
  const moves = [...orders.keys()].flatMap((id) => countingMoves(desk, id));
  const sum = (entries: readonly LoyaltyTransactionRecord[]) =>
    entries.reduce((total, { points }) => total + points, 0);

  const leftOf = (accountId: string) => {
    const own = moves.filter((move) => move.accountId === accountId);
    if (own.some(({ unit }) => unit === "stamps"))
      return isVisitOver ? sum(own.filter(({ type }) => type === "EARN" || type === "EARN_REVERSAL")) : 0;
    const back = own.filter(({ type, orderId }) => type === "EARN_REVERSAL" && orderId === order.id);
    return partOf(sum(own.filter(({ type }) => type === "EARN")), orders, order.id) + sum(back);
  };

  const owing = [...new Set(moves.map(({ accountId }) => accountId))].filter((accountId) => leftOf(accountId) > 0);

  // An order of one customer may have been another's before, who has given theirs back.
  for (const accountId of order.hasLoyaltyShares ? owing : owing.slice(0, 1)) {
    const account = desk.kinds.loyaltyAccounts.find(desk.restaurantId, accountId);
    if (!account) continue;

    const left = leftOf(accountId);
    const back = Math.min(left, Math.round(left * share), Math.max(0, account.points));
    if (back > 0) moveLoyaltyPoints(desk, account, "EARN_REVERSAL", -back, { orderId: order.id });
  }
}

/**
 * Which share of what is still paid for an order some money is. What was given back before has taken its points along.
 */
export function shareOfKept(
  { total, refundedAmount = 0 }: Pick<OrderRecord, "total" | "refundedAmount">,
  amount: number,
): number {
  const kept = total - refundedAmount;
  return kept > 0 ? Math.min(1, amount / kept) : 0;
}

const pointsFor = (program: LoyaltyProgramSetting, spent: number): number =>
  Math.floor(Math.max(0, spent) * program.pointsPerEuro + 0.000000001);

/** What a paid order is worth to its customer: a stamp for the visit, or points for what was spent. */
export function earnedBy(program: LoyaltyProgramSetting, spent: number): number {
  if (program.mode !== "STAMPS") return pointsFor(program, spent);
  return spent > 0 ? 1 : 0;
}

/** The account of a number, a new one if need be. */
export function openAccount(
  desk: Pick<LoyaltyDesk, "kinds" | "restaurantId" | "now">,
  phone: string,
  name?: string | null,
): LoyaltyAccountRecord {
  const now = desk.now.toISOString();

  return (
    accountOf(desk, phone) ??
    desk.kinds.loyaltyAccounts.create(desk.restaurantId, {
      phone,
      customerName: name ?? null,
      points: 0,
      totalEarned: 0,
      totalRedeemed: 0,
      createdAt: now,
      updatedAt: now,
    })
  );
}

/** A paid order became dearer: the difference earns points too. A stamp is for the visit, whatever it costs. */
export function earnOnTop(desk: Desk, order: OrderRecord, spent: number): void {
  const program = loyaltyProgram(desk);
  const account = accountOf(desk, loyaltyNumberOf(desk, order));
  if (!account || !program.enabled || program.mode === "STAMPS") return;

  const earnings = countingMoves(desk, order.id).filter(
    ({ accountId, type }) => accountId === account.id && ["EARN", "EARN_REVERSAL"].includes(type),
  );
  const earned = earnings.reduce((sum, { points }) => sum + points, 0);
  const ofAll = pointsFor(program, round2(order.total - order.deliveryFee - (order.refundedAmount ?? 0))) - earned;
  // The cents of several payments make a whole point together.
  const points = order.hasLoyaltyShares ? pointsFor(program, spent) : Math.min(pointsFor(program, spent) + 1, ofAll);
  if (points > 0) moveLoyaltyPoints(desk, account, "EARN", points, { orderId: order.id });
}

interface Visit {
  phone: string | undefined;
  name?: string | null | undefined;
  spent: number;
  /** False for a second payment in the same visit, which brings no second stamp. */
  isCounted?: boolean;
  orderId?: string | undefined;
}

/** Credits what somebody spent and says where they stand: what the receipt and the customer display show. */
export function earnForVisit(desk: Desk, { phone, name, spent, isCounted = true, orderId }: Visit) {
  const program = loyaltyProgram(desk);
  const digits = phoneDigits(phone);
  if (!program.enabled || !digits || !phone) return null;

  const earned = program.mode === "STAMPS" && !isCounted ? 0 : earnedBy(program, spent);
  const before = openAccount(desk, phone, name);
  const about = orderId ? { orderId } : {};
  const account =
    earned > 0
      ? moveLoyaltyPoints(desk, before, "EARN", earned, about)
      : desk.kinds.loyaltyAccounts.put(desk.restaurantId, { ...before, updatedAt: desk.now.toISOString() });

  return { pointsEarned: earned, ...loyaltyStanding(desk, program, account) };
}

/** Credits a paid order to its customer. Where several people paid for it, each has a share of their own. */
export const earnLoyalty = (desk: Desk, order: OrderRecord) =>
  order.hasLoyaltyShares
    ? null
    : earnForVisit(desk, {
        phone: loyaltyNumberOf(desk, order),
        name: order.customerName,
        spent: Math.max(0, round2(order.total - order.deliveryFee)),
        orderId: order.id,
      });

function loyaltyStanding(desk: Desk, program: LoyaltyProgramSetting, { points }: LoyaltyAccountRecord) {
  const productName = (id: string | null) => (id ? (desk.catalogue.product(id)?.name ?? null) : null);
  const balance = Math.max(0, points);

  if (program.mode === "STAMPS") {
    const { stampsRequired } = program;

    return {
      mode: program.mode,
      balance,
      stampsRequired,
      rewardName: productName(program.rewardProductId),
      rewardsAvailable: stampsRequired ? Math.floor(balance / stampsRequired) : 0,
    };
  }

  if (program.mode === "REWARDS") {
    const rewards = [...program.rewards].sort((a, b) => a.pointsCost - b.pointsCost);
    const within = rewards.filter((reward) => reward.pointsCost <= balance);
    const next = rewards.find((reward) => reward.pointsCost > balance);

    return {
      mode: program.mode,
      balance,
      rewardsAvailable: within.length,
      rewardName: within.length === 1 ? productName(within[0]?.productId ?? null) : null,
      nextReward: next
        ? { name: productName(next.productId) ?? "", pointsCost: next.pointsCost, missing: next.pointsCost - balance }
        : null,
    };
  }

  return { mode: program.mode, balance, balanceEuros: pointsToEuros(balance, program.eurosPer100) };
}
