import { isLess, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import { CUSTOM_ITEM_PREFIX, type SelectedOption } from "@/core/orders/order";
import type { FormulaResult } from "@/pricing/formulaEngine";
import {
  type CategoryIndex,
  computeCartFormulas,
  computeOrderFormulas,
  eligibleFormulas,
  type FormulaCartLine,
} from "@/pricing/formulas";
import type { GroupRule } from "@/pricing/groupDiscount";
import { findRewardLine } from "@/pricing/loyalty";
import { amountDue, lineAmounts } from "@/pricing/orderTotals";
import { ApiError } from "../../kernel/errors";
import { recordsAt } from "../../menu/formerPrices";
import type { FormulaRecord, OrderLine, OrderRecord } from "../../model";
import type { Desk } from "../rights/desk";

/** An order line as the register's rules know it. */
export const asCartLine = (line: OrderLine): FormulaCartLine => ({
  cartId: line.id,
  menuItemId: line.productId ?? `${CUSTOM_ITEM_PREFIX}${line.id}`,
  price: line.grossUnitPrice,
  quantity: line.quantity,
  ...(line.comboMenuId
    ? { comboMenuId: line.comboMenuId }
    : { selectedOptions: (line.selectedOptions ?? []) as SelectedOption[] }),
  ...(line.lineDiscount ? { lineDiscount: line.lineDiscount } : {}),
});

const index = (
  desk: Desk,
  lines: readonly OrderLine[],
  categoriesOf: "directCategories" | "categoriesWithAncestors",
): CategoryIndex =>
  new Map(
    lines.flatMap(({ productId }) => {
      const product = productId ? desk.catalogue.product(productId) : undefined;
      return product ? [[product.id, desk.catalogue[categoriesOf](product)] as const] : [];
    }),
  );

export const groupIndex = (desk: Desk, lines: readonly OrderLine[]): CategoryIndex =>
  index(desk, lines, "directCategories");

/** The restaurant's deals as they were at that moment; what is older than a sale under way counts as it is now. */
export function formulasAt(desk: Desk, at = desk.now): FormulaRecord[] {
  const { store, kinds, restaurantId, now } = desk;

  return recordsAt(store, restaurantId, "formula", kinds.formulas.list(restaurantId), at, now).toSorted(
    (a, b) => a.order - b.order,
  );
}

/** The moment whose deals an order gets. */
const momentOf = ({ pricedAt, createdAt }: Pick<OrderRecord, "pricedAt" | "createdAt">): Date =>
  new Date(pricedAt ?? createdAt);

/** Gives each line its share of the deals; a line without one loses what it had. */
function withFormulas(lines: readonly OrderLine[], result: FormulaResult): OrderLine[] {
  const names = new Map<string, Set<string>>();

  for (const { name, allocations } of result.applications) {
    for (const { key, discount } of allocations)
      if (discount > 0) names.set(key, (names.get(key) ?? new Set()).add(name));
  }

  return lines.map(({ formulaName: _name, ...line }) => {
    const formulaAmount = result.lineDiscounts.get(line.id) ?? 0;

    return {
      ...line,
      formulaAmount,
      ...(formulaAmount > 0 ? { formulaName: [...(names.get(line.id) ?? [])].join(" + ") } : {}),
    };
  });
}

/**
 * The deals of an order taken at the register: those of its own hour. What is on offer takes no part; `offersAt` says
 * when, and `isBeforeOffer` which dishes were sold before that began.
 */
export function applyCartFormulas(
  desk: Desk,
  order: OrderRecord,
  {
    formulas,
    offersAt = momentOf(order),
    isBeforeOffer = () => false,
  }: {
    formulas: readonly FormulaRecord[];
    offersAt?: Date | undefined;
    isBeforeOffer?: ((line: OrderLine) => boolean) | undefined;
  },
): OrderRecord {
  const eligible = eligibleFormulas(formulas, {
    now: momentOf(order),
    timeZone: desk.catalogue.timeZone,
    orderLevelDiscount: Boolean(order.discountType || order.customerGroupId),
  });
  const onOffer = new Set(
    order.items.flatMap(({ productId }) => {
      const product = productId ? desk.catalogue.product(productId) : undefined;
      return product && desk.catalogue.sold(product, offersAt).originalPrice !== undefined ? [product.id] : [];
    }),
  );
  const result = computeCartFormulas(
    order.items.map((line) => ({ ...asCartLine(line), isBeforeOffer: isBeforeOffer(line) })),
    eligible,
    index(desk, order.items, "categoriesWithAncestors"),
    onOffer,
  );

  return { ...order, items: withFormulas(order.items, result) };
}

/**
 * The deals over all orders of a table: a main from the first send and a dessert from the third make one set. Each dish
 * counts with the moment at which it was ordered, however late the guests pay.
 */
export function applyTableFormulas(
  desk: Desk,
  orders: readonly OrderRecord[],
  orderLevelDiscount: boolean,
): OrderRecord[] {
  const lines = orders.flatMap((order) => order.items);
  const tableLines = orders.flatMap((order) =>
    order.items.map((line) => ({ ...asCartLine(line), id: line.id, orderedAt: momentOf(order).toISOString() })),
  );
  const moment = { now: desk.now, timeZone: desk.catalogue.timeZone, orderLevelDiscount };
  const result = computeOrderFormulas(
    tableLines,
    formulasAt(desk),
    index(desk, lines, "categoriesWithAncestors"),
    moment,
  );

  return orders.map((order) => ({ ...order, items: withFormulas(order.items, result) }));
}

/** The customer group as the order was sold with it: its percentage may have changed since. */
function groupOf(desk: Desk, { customerGroupId, groupDiscountPercent = 0 }: OrderRecord): GroupRule | null {
  const group =
    customerGroupId && groupDiscountPercent > 0
      ? desk.kinds.customerGroups.find(desk.restaurantId, customerGroupId)
      : undefined;

  return group ? { ...group, discountPercent: groupDiscountPercent } : null;
}

/** What the lines come to, each after its own discount, its deals and the customer group. */
function totalLines(desk: Desk, order: OrderRecord): OrderLine[] {
  const group = groupOf(desk, order);
  const categories = group ? groupIndex(desk, order.items) : new Map();

  return order.items.map(({ rewardAmount: _former, ...line }) => {
    const { formula, group: groupAmount, net } = lineAmounts(asCartLine(line), line.formulaAmount, group, categories);
    const unitPrice = applyDiscount(line.grossUnitPrice, line.lineDiscount);

    return {
      ...line,
      unitPrice,
      formulaAmount: formula,
      groupAmount,
      subtotal: net,
      discountAmount: round2(line.grossUnitPrice * line.quantity - net),
    };
  });
}

/** What is left to pay before loyalty. */
export const loyaltyBase = (order: Pick<OrderRecord, "items" | "discountAmount">): number =>
  round2(Math.max(0, order.items.reduce((sum, line) => sum + line.subtotal, 0) - order.discountAmount));

/**
 * The till's sum and this one may differ by a cent of rounding. Whoever is told another sum than they pay must hear of
 * it first.
 */
export function requireShownTotal(
  { total, tip, items }: OrderRecord,
  { shownTotal }: { shownTotal?: number | undefined },
): void {
  const due = round2(total + tip);
  if (shownTotal === undefined || Math.abs(Math.round(due * 100) - Math.round(shownTotal * 100)) <= 1) return;
  throw new ApiError(409, "TOTAL_CHANGED", "Le total a changé : vérifiez-le avant d'encaisser.", {
    total: due,
    unitPrices: items.map(({ grossUnitPrice }) => grossUnitPrice),
  });
}

/** "No other discount on top": of a customer group that does not add up. */
export function requireOneDiscount(
  desk: Desk,
  { customerGroupId, discountAmount, loyaltyDiscountAmount, promoDiscountAmount }: OrderRecord,
): void {
  const group = customerGroupId ? desk.kinds.customerGroups.find(desk.restaurantId, customerGroupId) : undefined;

  if (group && !group.stackable && discountAmount + loyaltyDiscountAmount + promoDiscountAmount > 0) {
    throw new ApiError(
      400,
      "GROUP_NOT_STACKABLE",
      "La remise de ce groupe de clients ne se cumule pas avec une autre.",
    );
  }
}

type Reward = NonNullable<OrderRecord["sharedRewards"]>[number];

/** A reward is one of the dishes, and pays for that one alone. */
function withReward(items: readonly OrderLine[], { productId, value }: Reward): OrderLine[] {
  const hasRoom = ({ subtotal, rewardAmount = 0 }: OrderLine) => !isLess(subtotal - rewardAmount, value);
  const lineIn = (lines: readonly OrderLine[]) => findRewardLine(lines.map(asCartLine), productId)?.cartId;
  // Two guests may each have one of the same dish.
  const rewarded = lineIn(items.filter(hasRoom)) ?? lineIn(items);

  return items.map((line) =>
    line.id === rewarded && value > 0
      ? { ...line, rewardAmount: round2(Math.min((line.rewardAmount ?? 0) + value, line.subtotal)) }
      : line,
  );
}

/** The rewards of an order whose dishes are still in it: without its dish nothing is given. */
function rewardsLeft({ items, loyaltyRedeem, loyaltyDiscountAmount, sharedRewards = [] }: OrderRecord): {
  rewards: readonly Reward[];
  lost: number;
} {
  const own = loyaltyRedeem?.rewardProductId;
  const given = own ? [{ productId: own, value: loyaltyDiscountAmount }] : sharedRewards;
  const unitsOf = (id: string) =>
    items.reduce((sum, { productId, quantity }) => sum + (productId === id ? quantity : 0), 0);
  const rewards = given.filter(
    ({ productId }, index) =>
      given.slice(0, index).filter((other) => other.productId === productId).length < unitsOf(productId),
  );

  return {
    rewards,
    lost: given.filter((reward) => !rewards.includes(reward)).reduce((sum, { value }) => sum + value, 0),
  };
}

/** Adds an order up from its lines. The tip stays outside. */
export function totalOrder(desk: Desk, order: OrderRecord): OrderRecord {
  const items = totalLines(desk, order);
  const nets = items.map((line) => line.subtotal);
  const discount = order.discountType ? { type: order.discountType, value: order.discountValue ?? 0 } : null;
  const { discountAmount, loyaltyBaseAmount } = amountDue(nets, { discount });
  const { rewards, lost } = rewardsLeft(order);
  const loyaltyDiscountAmount = round2(Math.max(0, Math.min(order.loyaltyDiscountAmount - lost, loyaltyBaseAmount)));
  const ofRewards = rewards.map((reward) => ({ ...reward, value: Math.min(reward.value, loyaltyDiscountAmount) }));

  return {
    ...order,
    ...(order.sharedRewards ? { sharedRewards: rewards } : {}),
    items: ofRewards.reduce(withReward, items),
    discountAmount: round2(discountAmount),
    loyaltyDiscountAmount,
    groupDiscountAmount: round2(items.reduce((sum, line) => sum + line.groupAmount, 0)),
    total: round2(
      amountDue(nets, { discount, given: order.promoDiscountAmount + loyaltyDiscountAmount }).total + order.deliveryFee,
    ),
  };
}
