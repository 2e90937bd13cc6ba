import { round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { OrderDiscount } from "@/core/orders/order";
import { type SavingsAlone, sharedDeals } from "./billParts";
import { cartLineTotal } from "./cartLine";
import { betterBill, type Charge, heldDiscounts } from "./discountOrFormula";
import { EMPTY_FORMULA_RESULT, type Formula, type FormulaResult } from "./formulaEngine";
import {
  type CategoryIndex,
  computeCartFormulas,
  eligibleFormulas,
  type FormulaCartLine,
  type FormulaMoment,
} from "./formulas";
import { customerGroupDiscount, type GroupRule } from "./groupDiscount";
import type { LoyaltyCartContext } from "./loyalty";

/** What the totals read of a line: a cart line has it all. */
export type OrderTotalsLine = FormulaCartLine;

/** What the same table has on the orders before this one, and on those after it. */
export interface TableLines {
  before: readonly OrderTotalsLine[];
  after: readonly OrderTotalsLine[];
}

export interface OrderTotalsInput<Line extends OrderTotalsLine = OrderTotalsLine> {
  lines: readonly Line[];
  /** Formulas hold over all that a table has ordered, and each order has its part of them. */
  ofTable?: TableLines | undefined;
  discount?: OrderDiscount | null;
  customerGroup?: GroupRule | null;
  /** An order that exists keeps its group, whatever becomes of it. */
  keepsGroup?: boolean;
  loyalty?: { redemptionEuros: number } | null;
  /** The loyalty discount that an order under edit was already given. */
  lockedLoyaltyDiscount?: number;
  tip?: number;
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

export interface OrderTotals<Line extends OrderTotalsLine = OrderTotalsLine> {
  /** What is charged: without the discounts that would make it dearer. The order that is sent has these lines. */
  lines: readonly Line[];
  hasGroup: boolean;
  /** The lines after their own discounts. */
  subtotal: number;
  formulaResult: FormulaResult;
  savingsAlone: SavingsAlone;
  formulaDiscountAmount: number;
  groupDiscountAmount: number;
  /** Line → what the customer group takes off it. */
  groupDiscounts: ReadonlyMap<string, number>;
  discountAmount: number;
  /** A discount is not given: with the formulas that do not go together with it the customer pays less. */
  isFormulaBetter: boolean;
  /** A discount is given and takes nothing off: the formulas that do not go together with it save as much. */
  isFormulaEqual: boolean;
  /** What remains to pay before loyalty. */
  loyaltyBaseAmount: number;
  loyaltyCartContext: LoyaltyCartContext;
  /** With the tip, without the delivery fee. */
  total: number;
}

/** What a discount on the whole order takes off this amount. */
function manualDiscount(discount: OrderDiscount | null | undefined, base: number): number {
  if (!discount) return 0;
  if (discount.type === "percent") return Math.round(base * Math.min(100, Math.max(0, discount.value))) / 100;
  return Math.min(Math.max(discount.value, 0), base);
}

export interface LineAmounts {
  /** After the line's own discount. */
  own: number;
  formula: number;
  group: number;
  /** What remains of it. */
  net: number;
}

/** What a line costs, and what the formulas and the customer group take off it: the group's percentage comes last. */
export function lineAmounts(
  line: OrderTotalsLine,
  formulaDiscount: number,
  group: GroupRule | null,
  groupCategoryIndex: CategoryIndex,
): LineAmounts {
  const own = cartLineTotal(line);
  const formula = Math.min(own, formulaDiscount);
  const price = Math.max(0, applyDiscount(line.price, line.lineDiscount) - formula / Math.max(1, line.quantity));
  const groupAmount = customerGroupDiscount([{ ...line, price }], group, groupCategoryIndex);
  return { own, formula, group: groupAmount, net: round2(Math.max(0, own - formula - groupAmount)) };
}

/**
 * The end of the sum, from what the lines come to: the discount on the whole order, what was `given` besides (loyalty),
 * the tip.
 */
export function amountDue(
  nets: readonly number[],
  { discount, given = 0, tip = 0 }: { discount?: OrderDiscount | null | undefined; given?: number; tip?: number },
) {
  // A hair above or below the cent would decide which way half a cent of a percentage falls.
  const lines = round2(nets.reduce((sum, amount) => sum + amount, 0));
  const discountAmount = manualDiscount(discount, lines);

  return {
    discountAmount,
    loyaltyBaseAmount: Math.max(0, lines - discountAmount),
    total: round2(Math.max(0, lines - discountAmount - given + tip)),
  };
}

const chargeOf = ({ loyaltyBaseAmount, formulaDiscountAmount }: OrderTotals): Charge => ({
  due: loyaltyBaseAmount,
  formulas: formulaDiscountAmount,
});

const withoutDiscount = <Line extends OrderTotalsLine>({ lineDiscount: _discount, ...line }: Line) => line as Line;

/** Without the discounts on dishes that cost the customer more than they save. */
function withBestLines<Line extends OrderTotalsLine>(
  order: OrderTotalsInput<Line>,
  context: PricingContext,
): OrderTotals<Line> {
  const given = totalsAsGiven(order, context);
  const discounted = order.lines.filter((line) => line.lineDiscount).map(({ cartId }) => cartId);
  if (discounted.length === 0 || context.formulas.length === 0) return given;

  const totalsWithout = (ids: ReadonlySet<string>) =>
    totalsAsGiven(
      { ...order, lines: order.lines.map((line) => (ids.has(line.cartId) ? withoutDiscount(line) : line)) },
      context,
    );
  const { applications } = totalsWithout(new Set(discounted)).formulaResult;
  const inFormulas = new Set(applications.flatMap(({ allocations }) => allocations.map(({ key }) => key)));
  const wanted = discounted.filter((id) => inFormulas.has(id));
  if (wanted.length === 0) return given;

  const { givenUp, hasIdle } = heldDiscounts(wanted, (ids) => chargeOf(totalsWithout(ids)));
  return { ...totalsWithout(givenUp), isFormulaBetter: givenUp.size > 0, isFormulaEqual: hasIdle };
}

/** What a whole order costs: with its discount, or with the formulas where those are better. */
export function computeOrderTotals<Line extends OrderTotalsLine>(
  order: OrderTotalsInput<Line>,
  context: PricingContext,
): OrderTotals<Line> {
  const isGiven = order.customerGroup ? !order.keepsGroup : Boolean(order.discount);
  if (!isGiven) return withBestLines(order, context);
  const { bill, isFormulaBetter, isFormulaEqual } = betterBill(
    (hasDiscount) => withBestLines(hasDiscount ? order : { ...order, discount: null, customerGroup: null }, context),
    context.formulas,
    chargeOf,
  );

  return {
    ...bill,
    isFormulaBetter: isFormulaBetter || bill.isFormulaBetter,
    isFormulaEqual: isFormulaEqual || bill.isFormulaEqual,
  };
}

/** What of these formulas belongs to the dishes of one order. */
function partOf({ applications }: FormulaResult, lines: readonly OrderTotalsLine[]): FormulaResult {
  const own = new Set(lines.map(({ cartId }) => cartId));
  const sumOf = (allocations: ReadonlyArray<{ discount: number }>) =>
    round2(allocations.reduce((sum, { discount }) => sum + discount, 0));
  const parts = applications.flatMap((application) => {
    const allocations = application.allocations.filter(({ key }) => own.has(key));
    return allocations.length > 0 ? [{ ...application, allocations, saving: sumOf(allocations) }] : [];
  });
  const allocated = parts.flatMap(({ allocations }) => allocations);

  return {
    applications: parts,
    lineDiscounts: new Map([...own].map((id) => [id, sumOf(allocated.filter(({ key }) => key === id))])),
    total: sumOf(allocated),
  };
}

/**
 * What it costs with its discount and group: lines with their own discounts, formulas, customer group, order discount,
 * loyalty and tip, in this order. The back end adds its orders up with the same `lineAmounts` and `amountDue`.
 */
function totalsAsGiven<Line extends OrderTotalsLine>(
  order: OrderTotalsInput<Line>,
  context: PricingContext,
): OrderTotals<Line> {
  const { lines, ofTable, customerGroup = null, loyalty, lockedLoyaltyDiscount = 0, tip = 0 } = order;
  const formulas =
    lines.length > 0
      ? eligibleFormulas(context.formulas, { ...context, orderLevelDiscount: Boolean(order.discount || customerGroup) })
      : [];
  const formulasOn = (some: readonly OrderTotalsLine[]) =>
    formulas.length > 0
      ? computeCartFormulas(some, formulas, context.categoryIndex, context.excludedProductIds)
      : EMPTY_FORMULA_RESULT;
  const formulaResult = ofTable
    ? partOf(formulasOn([...ofTable.before, ...lines, ...ofTable.after]), lines)
    : formulasOn(lines);
  const amounts = lines.map((line) =>
    lineAmounts(line, formulaResult.lineDiscounts.get(line.cartId) ?? 0, customerGroup, context.groupCategoryIndex),
  );
  const sumOf = (part: keyof LineAmounts) => amounts.reduce((sum, line) => sum + line[part], 0);
  const { discountAmount, loyaltyBaseAmount, total } = amountDue(
    amounts.map(({ net }) => net),
    { discount: order.discount, given: (loyalty?.redemptionEuros ?? 0) + lockedLoyaltyDiscount, tip },
  );

  // A discount that comes to nothing is not sent, so it must not switch off the formulas that stand alone either.
  if (order.discount && discountAmount === 0) return totalsAsGiven({ ...order, discount: null }, context);

  return {
    lines,
    hasGroup: customerGroup !== null,
    subtotal: sumOf("own"),
    formulaResult,
    savingsAlone: (part) => {
      const some = lines.flatMap((line) => (part[line.cartId] ? [{ ...line, quantity: part[line.cartId] ?? 0 }] : []));
      return sharedDeals(formulasOn(some).applications, formulas);
    },
    formulaDiscountAmount: formulaResult.total,
    groupDiscountAmount: round2(sumOf("group")),
    groupDiscounts: new Map(lines.map(({ cartId }, index) => [cartId, amounts[index]?.group ?? 0])),
    discountAmount,
    isFormulaBetter: false,
    isFormulaEqual: false,
    loyaltyBaseAmount,
    loyaltyCartContext: {
      items: lines,
      group: customerGroup,
      categoryIndex: context.groupCategoryIndex,
      formulaLineDiscounts: formulaResult.lineDiscounts,
      baseAmount: loyaltyBaseAmount,
    },
    total,
  };
}
