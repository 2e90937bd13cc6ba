import { randomUUID } from "node:crypto";
import { z } from "zod";
import { round2, ROUNDING } from "@/core/lib/money";
import { isPaid, isUnpaid } from "@/core/orders/orderActs";
import { maxRedeemablePoints, pointsToEuros } from "@/pricing/loyalty";
import { ApiError } from "../../kernel/errors";
import { type OrderLine, type OrderRecord, phoneDigits } from "../../model";
import { changeOrder } from "../change";
import { loyaltyBase, totalOrder } from "../prices/totals";
import type { Desk } from "../rights/desk";
import { accountOf, earnForVisit, loyaltyProgram, moveLoyaltyPoints, refuse } from "./loyalty";
import { idsOf, type LoyaltyShareRecord, sharesIn } from "./shareRecords";

const id = z.string().min(1).max(200);
const orderIds = z.array(id).max(500);
export const newShare = z.object({
  shareKey: z.string().min(1).max(100),
  orderIds,
  phone: z.string().trim().min(1).max(40),
  customerName: z.string().trim().max(200).nullish(),
  tableName: z.string().max(200).nullish(),
  amountPaid: z.number().min(0).max(1_000_000),
  redeem: z
    .object({ points: z.number().int().positive(), maxValue: z.number().min(0).max(1_000_000), rewardId: id.nullish() })
    .nullish(),
});
export type NewShareRequest = z.infer<typeof newShare>;

/** `shareKeys` names the table's shares, by key or id, whatever has become of its orders since. */
export const sharesOfTable = z.object({ orderIds, shareKeys: z.array(z.string().max(100)).max(200).nullish() });
export type TableSharesRequest = z.infer<typeof sharesOfTable>;

/** Without a number: those of people who were forgotten. */
export const sharesPaidBy = (desk: Pick<Desk, "store" | "restaurantId">, digits: string | null): LoyaltyShareRecord[] =>
  sharesIn(desk)
    .list(desk.restaurantId)
    .filter((share) => phoneDigits(share.phone) === digits);

/**
 * Takes a person out of a share that they paid. Its key holds their number: from now on it is known by its id and its
 * orders.
 */
export function forgetInShare(desk: Pick<Desk, "store" | "restaurantId">, shareId: string): void {
  const shares = sharesIn(desk);
  const share = shares.find(desk.restaurantId, shareId);
  if (share)
    shares.put(desk.restaurantId, { ...share, shareKey: share.id, phone: "", customerName: null, loyalty: null });
}

/** A guest of a table that is not paid yet got another number: their points come and go there. */
export function renumberShares(desk: Pick<Desk, "store" | "restaurantId">, digits: string, phone: string): void {
  const shares = sharesIn(desk);
  for (const share of shares.list(desk.restaurantId, { state: "OPEN" }))
    if (phoneDigits(share.phone) === digits) shares.put(desk.restaurantId, { ...share, phone });
}

/** One unit of a product without its paid options. */
function unitValue({ unitPrice, selectedOptions = [] }: OrderLine): number {
  const options = selectedOptions.reduce(
    (sum, option) => sum + ("stepId" in option || option.removed ? 0 : Math.max(0, option.price)),
    0,
  );

  return round2(Math.max(0, unitPrice - options));
}

function redeemed(
  desk: Desk,
  request: NewShareRequest,
): Pick<LoyaltyShareRecord, "pointsRedeemed" | "redeemValue" | "rewardName" | "rewardProductId"> {
  const { redeem } = request;
  if (!redeem) return { pointsRedeemed: 0, redeemValue: 0, rewardName: null };

  const program = loyaltyProgram(desk);
  const account = accountOf(desk, request.phone);
  const { points, maxValue } = redeem;

  if (program.mode === "POINTS") {
    if (!account || account.points < points) return refuse("LOYALTY_INSUFFICIENT_POINTS");
    if (points > maxRedeemablePoints(maxValue, program.eurosPer100)) return refuse("LOYALTY_EXCEEDS_TOTAL");
    return { pointsRedeemed: points, redeemValue: pointsToEuros(points, program.eurosPer100), rewardName: null };
  }

  const reward =
    program.mode === "STAMPS"
      ? { productId: program.rewardProductId, pointsCost: program.stampsRequired }
      : program.rewards.find((entry) => entry.id === redeem.rewardId);

  if (!reward?.productId || reward.pointsCost !== points)
    return refuse(program.mode === "STAMPS" ? "LOYALTY_STAMPS_INVALID" : "LOYALTY_REWARD_INVALID");
  if (!account || account.points < points) return refuse("LOYALTY_INSUFFICIENT_POINTS");

  const lines = request.orderIds.flatMap((orderId) => desk.kinds.orders.find(desk.restaurantId, orderId)?.items ?? []);
  const line = lines.find((item) => item.productId === reward.productId && !item.comboMenuId);
  const redeemValue = line ? Math.min(unitValue(line), round2(maxValue)) : 0;
  if (!line || redeemValue <= 0) return refuse("LOYALTY_REWARD_NOT_IN_ORDER");
  return { pointsRedeemed: points, redeemValue, rewardName: line.productName, rewardProductId: reward.productId };
}

/** What the history of the balance says of it. */
const SHARED = "Addition partagée";

function giveBack(desk: Desk, share: LoyaltyShareRecord, points = share.pointsRedeemed): void {
  const isOfThisProgram = share.createdAt > (loyaltyProgram(desk).balancesSince ?? "");
  const account = points > 0 && isOfThisProgram ? accountOf(desk, share.phone) : undefined;
  if (account) moveLoyaltyPoints(desk, account, "REDEEM_REFUND", points, { note: SHARED });
}

/**
 * The points that took nothing off: the table has become cheaper since they were used. A part of a reward cannot be
 * given back.
 */
function unusedPoints({ pointsRedeemed, redeemValue, rewardName, allocations }: LoyaltyShareRecord): number {
  const used = Math.min(
    redeemValue,
    Object.values(allocations).reduce((sum, amount) => sum + amount, 0),
  );

  if (redeemValue <= 0 || (rewardName && used > 0)) return 0;
  return Math.floor((pointsRedeemed * (redeemValue - used)) / redeemValue + 0.000000001);
}

/** What a share has taken off orders that are paid by now. */
const spentOf = (desk: Desk, { allocations }: LoyaltyShareRecord) =>
  Object.entries(allocations).filter(([orderId, amount]) => amount > 0 && isPaidOrder(desk, orderId));

/** Takes a share on. Asked again with the same key, it is the same share, as it is asked for last. */
export function createShare(desk: Desk, request: NewShareRequest): LoyaltyShareRecord {
  if (!loyaltyProgram(desk).enabled) return refuse("LOYALTY_DISABLED");

  const shares = sharesIn(desk);
  const known = shares.findByRef(request.shareKey, desk.restaurantId)?.record;
  if (known && (known.state === "SETTLED" || spentOf(desk, known).length > 0)) return known;

  // The answer to the first request was lost: its points are back before others are taken.
  if (known) cancelShare(desk, known.id);
  const use = redeemed(desk, request);
  const account = use.pointsRedeemed > 0 ? accountOf(desk, request.phone) : undefined;
  if (account) moveLoyaltyPoints(desk, account, "REDEEM", -use.pointsRedeemed, { note: SHARED });

  return shares.put(desk.restaurantId, {
    id: known?.id ?? randomUUID(),
    shareKey: request.shareKey,
    orderIds: request.orderIds,
    phone: request.phone,
    customerName: request.customerName || null,
    amountPaid: round2(request.amountPaid),
    ...use,
    allocations: {},
    state: "OPEN",
    loyalty: null,
    createdAt: known?.createdAt ?? desk.now.toISOString(),
  });
}

const unpaidOrders = (desk: Desk, ids: readonly string[]): OrderRecord[] =>
  [...new Set(ids)].flatMap((orderId) => desk.kinds.orders.find(desk.restaurantId, orderId) ?? []).filter(isUnpaid);

const dishesIn = ({ items }: OrderRecord, id: string | undefined): number =>
  items.reduce((sum, { productId, quantity }) => (id !== undefined && productId === id ? sum + quantity : sum), 0);

/** Gives an order what the shares take off it now. */
function reprice(desk: Desk, order: OrderRecord, off: number, shares: readonly LoyaltyShareRecord[]): void {
  const { hasLoyaltyShares: _had, sharedRewards: _former, ...rest } = order;
  const hasShares = shares.length > 0;
  const sharedRewards = shares.flatMap(({ rewardProductId: productId, allocations }) => {
    const value = allocations[order.id] ?? 0;
    return productId && value > 0 && dishesIn(order, productId) > 0 ? [{ productId, value }] : [];
  });
  const after = totalOrder(desk, {
    ...rest,
    loyaltyDiscountAmount: off,
    ...(hasShares ? { hasLoyaltyShares: true } : {}),
    ...(sharedRewards.length > 0 ? { sharedRewards } : {}),
  });

  if (
    after.total !== order.total ||
    after.loyaltyDiscountAmount !== order.loyaltyDiscountAmount ||
    Boolean(order.hasLoyaltyShares) !== hasShares
  )
    changeOrder(desk, order.id, { act: "reprice" }, () => after);
}

/**
 * Takes back a share that nobody pays with after all: what a paid order has had of it stays spent. A till that got no
 * answer knows it by its key only.
 */
export function cancelShare(desk: Desk, idOrKey: string): void {
  const shares = sharesIn(desk);
  const share = shares.find(desk.restaurantId, idOrKey) ?? shares.findByRef(idOrKey, desk.restaurantId)?.record;
  if (!share) return;
  if (share.state === "SETTLED")
    throw new ApiError(400, "LOYALTY_SHARE_SETTLED", "Les points de cette part sont déjà crédités.");

  const spent = spentOf(desk, share);
  giveBack(
    desk,
    share,
    spent.length > 0 ? unusedPoints({ ...share, allocations: Object.fromEntries(spent) }) : share.pointsRedeemed,
  );
  shares.remove(desk.restaurantId, share.id);
  const others = shares.list(desk.restaurantId, { state: "OPEN" });

  for (const order of unpaidOrders(desk, Object.keys(share.allocations))) {
    const left = others.filter((other) => order.id in other.allocations);
    reprice(desk, order, round2(order.loyaltyDiscountAmount - (share.allocations[order.id] ?? 0)), left);
  }
}

const belongs =
  ({ orderIds: ids, shareKeys }: TableSharesRequest) =>
  (share: LoyaltyShareRecord) =>
    Boolean(shareKeys?.some((key) => key === share.shareKey || key === share.id)) ||
    ids.some((orderId) => share.orderIds.includes(orderId) || orderId in share.allocations);

/** Takes what the table's guests use off its unpaid orders, each as far as it goes. Done again, it starts anew. */
export function allocateShares(desk: Desk, request: TableSharesRequest): void {
  const shares = sharesIn(desk);
  const open = shares.list(desk.restaurantId, { state: "OPEN" }).filter(belongs(request));
  if (open.length === 0) return;

  const orders = unpaidOrders(desk, request.orderIds);
  const room = new Map(
    orders.map((order) => [order.id, loyaltyBase(totalOrder(desk, { ...order, loyaltyDiscountAmount: 0 }))]),
  );
  const off = new Map<string, number>();
  const allocated: LoyaltyShareRecord[] = [];

  for (const share of open) {
    const kept = Object.entries(share.allocations).filter(
      ([orderId]) => !room.has(orderId) && isPaidOrder(desk, orderId),
    );

    let left = round2(kept.reduce((sum, [, amount]) => sum - amount, share.redeemValue));
    const allocations: Record<string, number> = Object.fromEntries(kept);

    // A reward comes off an order that has its dish: given back, that one brings no money. Of two guests each has their
    // own, and may have ordered it later.
    const others = allocated.filter(({ rewardProductId }) => rewardProductId === share.rewardProductId);
    const takenIn = ({ id: orderId }: OrderRecord) =>
      others.filter(({ allocations: own }) => (own[orderId] ?? 0) > 0).length;
    const isElsewhere = (order: OrderRecord) => Number(dishesIn(order, share.rewardProductId) <= takenIn(order));

    for (const order of orders.toSorted((a, b) => isElsewhere(a) - isElsewhere(b))) {
      const amount = round2(Math.min(left, room.get(order.id) ?? 0));
      // An order stays the share's although nothing is taken off it: the points wait until it is paid.
      allocations[order.id] = amount;
      room.set(order.id, round2((room.get(order.id) ?? 0) - amount));
      off.set(order.id, round2((off.get(order.id) ?? 0) + amount));
      left = round2(left - amount);
    }

    allocated.push(shares.put(desk.restaurantId, { ...share, allocations }));
  }

  for (const order of orders) reprice(desk, order, off.get(order.id) ?? 0, allocated);
}

const isPaidOrder = (desk: Desk, orderId: string): boolean => {
  const order = desk.kinds.orders.find(desk.restaurantId, orderId);
  return order !== undefined && isPaid(order);
};

/**
 * What was paid for the dishes of an order whose guests each have a share. One that was credited to its own customer
 * has none to give.
 */
function paidFor(desk: Desk, orderId: string): number {
  const order = desk.kinds.orders.find(desk.restaurantId, orderId);
  return order && isPaid(order) && order.hasLoyaltyShares ? order.total : 0;
}

const DAY_MS = 86_400_000;

/** The shares that have earned on these orders already, however long ago. */
function settledFor(desk: Desk, ids: readonly string[]): LoyaltyShareRecord[] {
  const first = Math.min(
    ...ids.map((orderId) =>
      Date.parse(desk.kinds.orders.find(desk.restaurantId, orderId)?.createdAt ?? desk.now.toISOString()),
    ),
  );

  return sharesIn(desk)
    .list(desk.restaurantId, { state: "SETTLED", from: new Date(first - DAY_MS).toISOString(), holding: ids })
    .filter((share) => idsOf(share).some((orderId) => ids.includes(orderId)));
}

/**
 * Credits the shares once, those whose orders are all paid. One visit is one stamp, however often somebody paid in it.
 */
function settle(desk: Desk, open: readonly LoyaltyShareRecord[], orderId: string | undefined): void {
  const stamped = new Set<string | null>();
  const done = open.filter(
    (share) => unpaidOrders(desk, idsOf(share)).length === 0 && idsOf(share).some((id) => isPaidOrder(desk, id)),
  );

  if (done.length === 0) return;

  const ids = new Set(done.flatMap(idsOf));
  // Nobody earns points on more than was paid: the amount of a share is only what the till says.
  let left = [...ids].reduce((sum, id) => sum + paidFor(desk, id), ROUNDING);

  for (const share of settledFor(desk, [...ids])) {
    left -= share.amountPaid;
    stamped.add(phoneDigits(share.phone));
  }

  for (const share of done) {
    const digits = phoneDigits(share.phone);
    const spent = round2(Math.max(0, Math.min(share.amountPaid, left)));
    left -= spent;
    const unused = unusedPoints(share);
    giveBack(desk, share, unused);
    const loyalty = earnForVisit(desk, {
      phone: share.phone,
      name: share.customerName,
      spent,
      isCounted: !stamped.has(digits),
      orderId,
    });

    stamped.add(digits);
    sharesIn(desk).put(desk.restaurantId, {
      ...share,
      amountPaid: spent,
      pointsRedeemed: share.pointsRedeemed - unused,
      state: "SETTLED",
      settledAt: desk.now.toISOString(),
      loyalty,
    });
  }
}

/** The guests' points, now that the table is paid. Asked again, the same answer. */
export function settleShares(desk: Desk, request: TableSharesRequest) {
  const shares = sharesIn(desk);
  const isOfTable = belongs(request);
  settle(desk, shares.list(desk.restaurantId, { state: "OPEN" }).filter(isOfTable), request.orderIds.at(-1));
  const named = (request.shareKeys ?? []).flatMap(
    (key) => shares.findByRef(key, desk.restaurantId)?.record ?? shares.find(desk.restaurantId, key) ?? [],
  );
  const known =
    named.length > 0
      ? named
      : shares.list(desk.restaurantId, { state: "SETTLED", order: "newest", limit: 200 }).filter(isOfTable);

  return known.map(({ shareKey, customerName, loyalty }) => ({ shareKey, customerName, loyalty }));
}

/** The table was paid without the points that somebody wanted to use: their till never heard that it had them. */
function returnUnspent(desk: Desk, order: OrderRecord): void {
  const isUnspent = ({ pointsRedeemed, allocations, orderIds: ids }: LoyaltyShareRecord) =>
    pointsRedeemed > 0 &&
    Object.keys(allocations).length === 0 &&
    ids.includes(order.id) &&
    unpaidOrders(desk, ids).length === 0;

  for (const share of sharesIn(desk).list(desk.restaurantId, { state: "OPEN" }))
    if (isUnspent(share)) cancelShare(desk, share.id);
}

/** An order of a table was paid. With the last of them the points come, also when the table was put aside as unpaid. */
export function settleSharesWith(desk: Desk, order: OrderRecord): void {
  returnUnspent(desk, order);
  if (!order.hasLoyaltyShares) return;

  const ofOrder = sharesIn(desk)
    .list(desk.restaurantId, { state: "OPEN" })
    .filter(({ allocations }) => order.id in allocations);
  const isOpen = (orderId: string) => unpaidOrders(desk, [orderId]).length > 0;
  if (!ofOrder.some(({ allocations }) => Object.keys(allocations).some(isOpen))) settle(desk, ofOrder, order.id);
}

/** The table was cancelled: once none of its orders is left, nobody has used anything. */
export function releaseSharesOf(desk: Desk, order: OrderRecord): void {
  const isCancelled = (orderId: string) =>
    (desk.kinds.orders.find(desk.restaurantId, orderId)?.status ?? "CANCELLED") === "CANCELLED";

  for (const share of sharesIn(desk).list(desk.restaurantId, { state: "OPEN" })) {
    const ids = [...new Set([...share.orderIds, ...Object.keys(share.allocations)])];
    if (ids.includes(order.id) && ids.every(isCancelled)) cancelShare(desk, share.id);
  }
}
