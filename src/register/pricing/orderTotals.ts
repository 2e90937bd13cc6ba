import { round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { OrderDiscount } from "@/core/orders/order";
import { type CartLine, cartLineTotal } from "../cart/cartLine";
import { type CategoryIndex, computeCartFormulas, EMPTY_FORMULA_RESULT, eligibleFormulas, type Formula, type FormulaMoment, type FormulaResult } from "./formulas";
import { customerGroupApplies, customerGroupDiscount, groupDiscountOf, type GroupLine, type GroupRule } from "./groupDiscount";
import type { LoyaltyCartContext } from "./loyalty";

/** What the totals read of a line: a cart line has it all. */
export type OrderTotalsLine = Pick<CartLine, "cartId" | "menuItemId" | "price" | "quantity" | "selectedOptions" | "comboMenuId" | "lineDiscount">;

export interface OrderTotalsInput {
  lines: readonly OrderTotalsLine[];
  discount?: OrderDiscount | null;
  customerGroup?: GroupRule | null;
  loyalty?: { redemptionEuros: number } | null;
  /** The loyalty discount that an order under edit was already given. */
  lockedLoyaltyDiscount?: number;
  tip?: number;
  deliveryFee?: number;
}

/** What the restaurant's deals are at that moment. */
export interface PricingContext extends Omit<FormulaMoment, "orderLevelDiscount"> {
  formulas: readonly Formula[];
  /** Product id → its categories with their ancestors. */
  categoryIndex: CategoryIndex;
  /** Products already on offer: they stay out of formulas. */
  excludedProductIds: ReadonlySet<string>;
  /** Product id → the categories that list it themselves. */
  groupCategoryIndex: CategoryIndex;
  /** A promo code counts like a discount on the order. */
  hasPromoCode?: boolean;
}

export interface OrderTotals {
  /** The lines after their own discounts. */
  subtotal: number;
  formulaResult: FormulaResult;
  formulaDiscountAmount: number;
  groupDiscountAmount: number;
  discountAmount: number;
  /** What remains to pay before loyalty. */
  loyaltyBaseAmount: number;
  loyaltyCartContext: LoyaltyCartContext;
  /** With the tip, without the delivery fee. */
  total: number;
  /** With the tip and the delivery fee: what the customer owes. */
  grandTotal: number;
}

/** A discount of nothing must not switch off the formulas that do not stack: the server never hears of it. */
const hasOrderLevelDiscount = ({ discount, customerGroup }: OrderTotalsInput, { hasPromoCode }: PricingContext): boolean =>
  Boolean(hasPromoCode || customerGroup || (discount && discount.value > 0));

function manualDiscount(discount: OrderDiscount | null | undefined, base: number): number {
  if (!discount) return 0;
  if (discount.type === "percent") return Math.round(base * Math.min(100, Math.max(0, discount.value))) / 100;
  return Math.min(Math.max(discount.value, 0), base);
}

/** A line at its unit price net of its own discount and of its part of the formulas: what a group's percentage is taken on. */
const netLine = (line: OrderTotalsLine, formulaDiscounts: ReadonlyMap<string, number>): GroupLine => ({
  menuItemId: line.menuItemId,
  comboMenuId: line.comboMenuId,
  quantity: line.quantity,
  price: Math.max(0, applyDiscount(line.price, line.lineDiscount) - (formulaDiscounts.get(line.cartId) ?? 0) / Math.max(1, line.quantity)),
});

/**
 * What a whole order costs: lines with their own discounts, formulas, customer group, order discount, loyalty,
 * tip and delivery fee, in this order. The till shows it and the back end charges it, so both call this.
 */
export function computeOrderTotals(order: OrderTotalsInput, context: PricingContext): OrderTotals {
  const { lines, customerGroup = null, loyalty, lockedLoyaltyDiscount = 0, tip = 0, deliveryFee = 0 } = order;
  const subtotal = lines.reduce((sum, line) => sum + cartLineTotal(line), 0);
  const formulas = lines.length > 0 ? eligibleFormulas(context.formulas, { ...context, orderLevelDiscount: hasOrderLevelDiscount(order, context) }) : [];
  const formulaResult = formulas.length > 0 ? computeCartFormulas(lines, formulas, context.categoryIndex, context.excludedProductIds) : EMPTY_FORMULA_RESULT;
  const formulaDiscountAmount = formulaResult.total;
  const groupDiscountAmount = customerGroup
    ? customerGroupDiscount(
        lines.map((line) => netLine(line, formulaResult.lineDiscounts)),
        customerGroup,
        context.groupCategoryIndex,
      )
    : 0;
  const afterDeals = subtotal - formulaDiscountAmount - groupDiscountAmount;
  const discountAmount = manualDiscount(order.discount, afterDeals);
  const loyaltyBaseAmount = Math.max(0, afterDeals - discountAmount);
  const total = round2(Math.max(0, afterDeals - discountAmount - (loyalty?.redemptionEuros ?? 0) - lockedLoyaltyDiscount + tip));
  return {
    subtotal,
    formulaResult,
    formulaDiscountAmount,
    groupDiscountAmount,
    discountAmount,
    loyaltyBaseAmount,
    loyaltyCartContext: {
      items: lines,
      group: customerGroup,
      categoryIndex: context.groupCategoryIndex,
      formulaLineDiscounts: formulaResult.lineDiscounts,
      baseAmount: loyaltyBaseAmount,
    },
    total,
    grandTotal: round2(total + deliveryFee),
  };
}

export interface LineShare {
  /** One unit after the line's own discount. */
  unitPrice: number;
  lineDiscountAmount: number;
  formulaAmount: number;
  /** The formulas that took units of the line, joined by " + ". */
  formulaName?: string;
  groupAmount: number;
  /** The whole line after all three. */
  subtotal: number;
}

/**
 * How the order's deals fall on its lines, in the order of the lines. The group's shares add up to
 * `groupDiscountAmount`, the formulas' to `formulaDiscountAmount`.
 */
export function lineShares(order: Pick<OrderTotalsInput, "lines" | "customerGroup">, totals: OrderTotals, context: Pick<PricingContext, "groupCategoryIndex">): LineShare[] {
  const { formulaResult } = totals;
  const names = new Map<string, Set<string>>();
  for (const { name, allocations } of formulaResult.applications) {
    for (const { key, discount } of allocations) if (discount > 0) names.set(key, (names.get(key) ?? new Set()).add(name));
  }
  return order.lines.map((line) => {
    const unitPrice = applyDiscount(line.price, line.lineDiscount);
    const amount = cartLineTotal(line);
    const formulaAmount = formulaResult.lineDiscounts.get(line.cartId) ?? 0;
    const net = netLine(line, formulaResult.lineDiscounts);
    const group = order.customerGroup;
    const groupAmount = group && customerGroupApplies(group, net, context.groupCategoryIndex) ? groupDiscountOf(net.price * net.quantity, group.discountPercent) : 0;
    const formulaName = [...(names.get(line.cartId) ?? [])].join(" + ");
    return {
      unitPrice,
      lineDiscountAmount: round2(line.price * line.quantity - amount),
      formulaAmount,
      ...(formulaName ? { formulaName } : {}),
      groupAmount,
      subtotal: round2(amount - formulaAmount - groupAmount),
    };
  });
}

/** Splits an amount by weight, to the cent: the shares always add up to it, and none passes its weight unless the amount passes their sum. */
export function spreadAmount(amount: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((total, weight) => total + Math.max(0, weight), 0);
  if (sum <= 0) return weights.map(() => 0);
  // Sharing out what is left at each step, rather than rounding each share alone, leaves no cent over at the end.
  let leftWeight = sum;
  let left = round2(amount);
  return weights.map((weight) => {
    const share = weight > 0 ? round2((left * weight) / leftWeight) : 0;
    leftWeight -= Math.max(0, weight);
    left = round2(left - share);
    return share;
  });
}
