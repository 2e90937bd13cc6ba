import { round2 } from "@/core/lib/money";
import { formatDiscountLabel } from "@/core/orders/discount";
import type { Order, OrderItem, OrderItemOption } from "@/core/orders/order";
import { optionsToSay } from "@/core/orders/texts/saidOptions";
import type { LoyaltyResult } from "@/core/payments/loyaltyResult";
import { currencySymbol, tr } from "@/i18n";
import { type VatTotals, vatBreakdownTotals } from "@/pricing/vat";
import { itemBasePrice } from "./itemBasePrice";
import type { PrintItem, PrintOption } from "./printPayload";

/** An order with what only its receipt says. */
export type ReceiptOrder = Order & {
  covers?: number | null;
  loyaltyBalance?: LoyaltyResult;
  /** It is the paper of a table: that has no number of its own, and the one of an order would be looked up. */
  table?: { name: string; orderNumbers: string[] };
  /** Of several orders on one paper: what each of them says, added up. */
  vat?: VatTotals;
  /** It was changed after its payment, and costs more. */
  leftToPay?: number;
};

const positive = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) && value > 0 ? value : 0;

/** What a person chose or took out. */
export const printedOptions = (options: readonly OrderItemOption[] | null | undefined): PrintOption[] =>
  optionsToSay(options ?? []).map(({ name, price, groupName, removed }) => ({
    name,
    price,
    groupName: groupName ?? null,
    ...(removed ? { removed: true } : {}),
  }));

/** Restaurants often begin the name itself with the word. */
const formulaLabel = (name: string) => (/^formule\b/i.test(name) ? name : `Formule ${name}`.trim());

/**
 * An order line as receipts print it. An order keeps the price after the line's discount; here it is the one before,
 * because the discount is printed under it and customers would see it taken off twice.
 */
export function receiptItem(item: OrderItem): PrintItem {
  const { formula, lineDiscount } = item;
  const byFormula =
    formula && formula.amount > 0 ? { label: formulaLabel(formula.name), amount: formula.amount } : undefined;
  const ownDiscount = !byFormula && lineDiscount && lineDiscount.amount > 0 ? lineDiscount : undefined;
  const discount = ownDiscount
    ? { label: formatDiscountLabel(ownDiscount, { currency: currencySymbol() }), amount: ownDiscount.amount }
    : byFormula;
  // The formula follows on a line of its own, and the customer group under all of them: the server's unit price is what
  // it was before both. A sale without the server has the formula in its unit price already, and no group.
  const withFormula = byFormula ? round2((item.totalPrice + byFormula.amount) / item.quantity) : 0;
  const price = ownDiscount?.originalUnitPrice ?? Math.max(item.unitPrice, withFormula);
  const options = printedOptions(item.options);
  const note = item.note?.trim();

  return {
    name: item.name,
    quantity: item.quantity,
    price,
    basePrice: itemBasePrice(price, options),
    ...(item.taxRate === undefined ? {} : { taxRate: item.taxRate }),
    ...(item.taxParts ? { taxParts: item.taxParts } : {}),
    options,
    ...(note ? { note } : {}),
    ...(discount ? { lineDiscount: discount } : {}),
  };
}

export interface OrderLoyaltyDiscount {
  amount: number;
  points: number | null;
  rewardName?: string;
}

export function orderLoyaltyDiscount(
  order: Pick<Order, "loyaltyDiscountAmount" | "loyaltyPointsRedeemed" | "loyaltyRewardName">,
): OrderLoyaltyDiscount | null {
  const amount = positive(order.loyaltyDiscountAmount);
  if (amount === 0) return null;
  const rewardName = order.loyaltyRewardName?.trim();
  return { amount, points: positive(order.loyaltyPointsRedeemed) || null, ...(rewardName ? { rewardName } : {}) };
}

/** Some printers know no accents: payloads take the unaccented form. */
export function loyaltyDiscountLabel({ points, rewardName }: OrderLoyaltyDiscount, unaccented = false): string {
  if (rewardName) return `${unaccented ? tr("Recompense fidelite") : tr("Récompense fidélité")} (${rewardName})`;
  return `${unaccented ? tr("Remise fidelite") : tr("Remise fidélité")}${points ? ` (${points} pts)` : ""}`;
}

type OrderDiscounts = Pick<Order, "discountAmount" | "promoDiscountAmount" | "loyaltyDiscountAmount">;

/** What was taken off the whole order. Line and customer-group discounts are in the lines already. */
export const orderLevelDiscountTotal = (order: OrderDiscounts): number =>
  round2(positive(order.discountAmount) + positive(order.promoDiscountAmount) + positive(order.loyaltyDiscountAmount));

/** The VAT of everything the customer pays, the delivery included. */
export const orderVat = (order: OrderDiscounts & Pick<ReceiptOrder, "items" | "deliveryFee" | "vat">): VatTotals =>
  order.vat ?? vatBreakdownTotals(order.items, orderLevelDiscountTotal(order) - positive(order.deliveryFee));

/** A sale that waits on this device for the server; it has no fiscal number yet. */
export const isOfflineSale = ({ paymentStatus }: Pick<Order, "paymentStatus">): boolean =>
  paymentStatus === "OFFLINE_PENDING_SYNC";

/**
 * The order with its tip beside its total. A sale made offline counts the tip into its total and names it nowhere;
 * whatever its lines do not explain is the tip.
 */
export function withTipApart<T extends Order>(order: T): T {
  if (!isOfflineSale(order)) return order;

  const { subtotal, tax } = orderVat(order);
  const due = round2(subtotal + tax);
  const tip = round2(order.totalAmount - due);
  return tip > 0 ? { ...order, totalAmount: due, tip } : order;
}
