import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import type { CheckoutMethod, PaymentLine } from "@/core/payments/paymentDetails";
import { addVat } from "@/pricing/vat";
import { bareTableName } from "@/tables/tableName";
import { orderVat, type ReceiptOrder } from "../model/orderAmounts";

interface Leg {
  method: CheckoutMethod;
  amount: number;
}

/** The legs as a receipt lists them. */
export const receiptPaymentLines = (legs: readonly Leg[]): PaymentLine[] =>
  legs.flatMap(({ method, amount }) => (method === "MIXED" || amount <= 0 ? [] : [{ method, amount: round2(amount) }]));

const SUMMED = [
  "totalAmount",
  "tip",
  "discountAmount",
  "promoDiscountAmount",
  "loyaltyDiscountAmount",
  "groupDiscountAmount",
] as const;

/** Who the customer group's discount is for, and percentages as far as they hold for all that stands on the receipt. */
function discountWords(orders: readonly Order[]): Partial<Order> {
  const ofAll = <K extends keyof Order>(field: K) =>
    orders.every((order) => order[field] === orders[0]?.[field]) ? orders[0]?.[field] : null;

  return {
    customerGroupName:
      [...new Set(orders.flatMap(({ customerGroupName }) => customerGroupName || []))].join(", ") || null,
    groupDiscountPercent: ofAll("groupDiscountPercent"),
    discountValue: ofAll("discountValue"),
  };
}

/** All orders of a table as one receipt. It keeps the id of the first, which the print is noted on. */
export function mergeTableOrders(
  orders: readonly Order[],
  tableName: string,
  { legs = [], covers }: { legs?: readonly Leg[]; covers?: number } = {},
): ReceiptOrder | null {
  if (!orders[0]) return null;

  const { paymentLines: _ofOne, ...first } = orders[0];
  const sums = Object.fromEntries(
    SUMMED.map((field) => [field, round2(orders.reduce((sum, order) => sum + (order[field] ?? 0), 0))]),
  );
  const methods = new Set(orders.flatMap(({ paymentMethod }) => paymentMethod || []));
  const paymentLines = receiptPaymentLines(legs);
  const [onlyMethod] = methods;

  return {
    ...first,
    ...sums,
    ...discountWords(orders),
    displayOrderNumber: tableName,
    table: { name: bareTableName(tableName), orderNumbers: [...new Set(orders.map(getDisplayOrderNumber))] },
    items: orders.flatMap(({ items }) => items),
    vat: addVat(orders.map(orderVat)),
    paymentMethod:
      (paymentLines.length === 1 ? paymentLines[0]?.method : undefined) ??
      (methods.size === 1 ? (onlyMethod ?? null) : null),
    fiscalNumber: orders.length === 1 ? first.fiscalNumber : null,
    cashReceived: null,
    cashChange: null,
    ...(covers === undefined ? {} : { covers }),
    ...(paymentLines.length > 0 ? { paymentLines } : {}),
  };
}
