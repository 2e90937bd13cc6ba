import { round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { OrderDiscount } from "@/core/orders/order";
import { type CartLine, cartLineTotal } from "../cart/cartLine";
import { type CategoryIndex, computeCartFormulas, EMPTY_FORMULA_RESULT, eligibleFormulas, type Formula, type FormulaMoment, type FormulaResult } from "./formulas";
import { customerGroupDiscount, type GroupLine, type GroupRule } from "./groupDiscount";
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

/** What a discount on the whole order takes off this amount. */
export function manualDiscount(discount: OrderDiscount | null | undefined, base: number): number {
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
  const formulas = lines.length > 0 ? eligibleFormulas(context.formulas, { ...context, orderLevelDiscount: Boolean(order.discount || customerGroup) }) : [];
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
  // Sums of cents may end a hair below zero.
  const discountAmount = manualDiscount(order.discount, Math.max(0, afterDeals));
  // A discount that comes to nothing is not sent, so it must not switch off the formulas that stand alone either.
  if (order.discount && discountAmount === 0) return computeOrderTotals({ ...order, discount: null }, context);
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
