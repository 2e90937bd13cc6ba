import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isFrenchTaxContext } from "@/core/business/taxContext";
import type { GrandTotal } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import type { RestaurantInfo } from "@/core/session/user";
import { type LoyaltyRedemption, loyaltyRewardName } from "@/pricing/loyalty";
import { type VatTotals, vatTotals } from "@/pricing/vat";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import {
  isOfflineSale,
  loyaltyDiscountLabel,
  orderLoyaltyDiscount,
  orderVat,
  type ReceiptOrder,
  receiptItem,
  withTipApart,
} from "../model/orderAmounts";
import type { BillLine, PrintPayload } from "../model/printPayload";
import { printRestaurant } from "../render/reportPayloads";

export interface ReceiptPayloadOptions {
  receiptCustomization: ReceiptCustomization;
  restaurantInfo?: RestaurantInfo | null;
  tip?: number;
  isDuplicate?: boolean;
  isTraining?: boolean;
  /** Paid items at a table that stays open. */
  nonFiscalPaymentSlip?: boolean;
}

type ReceiptMarks = Pick<PrintPayload, "isTraining" | "isOfflineProvisional">;

/** What a receipt must say of itself: that it is no real sale, or that its fiscal number is still to come. */
export const receiptMarks = (order: Order, isTraining: boolean | undefined): ReceiptMarks => ({
  ...(isTraining ? { isTraining } : {}),
  ...(isOfflineSale(order) ? { isOfflineProvisional: true } : {}),
});

/** How an order was paid, as both kinds of receipt print it. */
export function paymentFields({
  paymentMethod,
  paymentLines,
  fiscalNumber,
  cashReceived,
  cashChange,
  totalAmount,
  leftToPay,
}: ReceiptOrder): Partial<PrintPayload> {
  const isTendered = paymentMethod === "CASH" && cashReceived !== null && cashReceived !== undefined;

  return {
    ...(leftToPay ? { alreadyPaid: round2(totalAmount - leftToPay) } : {}),
    ...(paymentMethod ? { paymentMethod } : {}),
    ...(paymentLines?.length ? { paymentLines } : {}),
    fiscalNumber,
    ...(isTendered ? { cashReceived, cashChange: cashChange ?? 0 } : {}),
  };
}

export const tableFields = ({ table }: ReceiptOrder): Pick<PrintPayload, "tableName" | "orderNumbers"> =>
  table ? { tableName: table.name, orderNumbers: table.orderNumbers } : {};

export function loyaltyBalanceField(order: ReceiptOrder): Pick<PrintPayload, "loyaltyBalanceLine"> {
  const loyaltyBalanceLine = formatLoyaltyResult(order.loyaltyBalance, true);
  return loyaltyBalanceLine ? { loyaltyBalanceLine } : {};
}

export const restaurantField = (info: RestaurantInfo | null | undefined): Pick<PrintPayload, "restaurant"> =>
  info ? { restaurant: printRestaurant(info) } : {};

const isPositive = (amount: number | null | undefined): amount is number => typeof amount === "number" && amount > 0;

function discountFields(order: ReceiptOrder): Partial<PrintPayload> {
  const {
    customerGroupName,
    groupDiscountAmount,
    groupDiscountPercent,
    discountAmount,
    discountType,
    discountValue,
    promoCode,
    promoDiscountAmount,
  } = order;
  const loyalty = orderLoyaltyDiscount(order);

  return {
    ...(customerGroupName && isPositive(groupDiscountAmount)
      ? {
          groupDiscount: {
            name: customerGroupName,
            percent: groupDiscountPercent ?? null,
            amount: groupDiscountAmount,
          },
        }
      : {}),
    ...(isPositive(discountAmount) ? { discountAmount, discountType, discountValue } : {}),
    ...(isPositive(promoDiscountAmount)
      ? { promoDiscount: { code: promoCode ?? null, amount: promoDiscountAmount } }
      : {}),
    ...(loyalty ? { loyaltyDiscount: { label: loyaltyDiscountLabel(loyalty, true), amount: loyalty.amount } } : {}),
  };
}

/** The detailed receipt of an order. */
export function buildReceiptPayload(order: ReceiptOrder, options: ReceiptPayloadOptions): PrintPayload {
  const { receiptCustomization, restaurantInfo, tip, isDuplicate, isTraining, nonFiscalPaymentSlip } = options;

  return {
    orderNumber: getDisplayOrderNumber(order),
    ...tableFields(order),
    items: order.items.map(receiptItem),
    ...orderVat(order),
    total: withTipApart(order).totalAmount,
    date: order.createdAt,
    ...paymentFields(order),
    ...(isPositive(tip) ? { tip } : {}),
    ...(isPositive(order.deliveryFee) ? { deliveryFee: order.deliveryFee } : {}),
    ...discountFields(order),
    ...(order.covers ? { covers: order.covers } : {}),
    receiptCustomization,
    // A reprint leaves the loyalty balance out: it has changed since.
    ...(isDuplicate ? { isDuplicate } : loyaltyBalanceField(order)),
    ...receiptMarks(order, isTraining),
    ...(nonFiscalPaymentSlip ? { nonFiscalPaymentSlip } : {}),
    ...restaurantField(restaurantInfo),
  };
}

/** The order with the name of the reward that its customer has just been given. */
export function withLoyaltyRewardName<T extends Order>(order: T, redemption: LoyaltyRedemption | null | undefined): T {
  const name = loyaltyRewardName(redemption);

  return name && !order.loyaltyRewardName && isPositive(order.loyaltyDiscountAmount)
    ? { ...order, loyaltyRewardName: name }
    : order;
}

/** The VAT of a bill whose lines may add up to more than is due. */
export function billVatSummary(
  lines: ReadonlyArray<Pick<BillLine, "price" | "quantity" | "taxRate" | "taxParts" | "worth">>,
  due: number,
): VatTotals & { discountAmount?: number } {
  const full = round2(lines.reduce((sum, { price, quantity }) => sum + round2(price * quantity), 0));
  const taxed = lines.map(({ price, quantity, taxRate, taxParts, worth = price * quantity }) => ({
    taxRate,
    taxParts,
    totalPrice: round2(worth),
  }));

  return { ...vatTotals(taxed, Math.min(due, full)), ...(due < full ? { discountAmount: round2(full - due) } : {}) };
}

/** The totals since the first day, which French fiscal law wants on a Z report; elsewhere there are none. */
export function resolveZGrandTotal(
  report: { grandTotal?: (Omit<GrandTotal, "lastUpdatedAt"> & { at?: string }) | null },
  fallback?: GrandTotal | null,
  isFrench = isFrenchTaxContext(),
): GrandTotal | null {
  if (!isFrench) return null;
  if (!report.grandTotal) return fallback ?? null;
  const { totalRevenue, totalCash, totalCard, totalOrders, totalRefunds, at } = report.grandTotal;
  return { totalRevenue, totalCash, totalCard, totalOrders, totalRefunds, ...(at ? { lastUpdatedAt: at } : {}) };
}
