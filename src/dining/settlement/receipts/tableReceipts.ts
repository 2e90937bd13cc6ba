import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isMoney, round2 } from "@/core/lib/money";
import type { Order, OrderItem } from "@/core/orders/order";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { currentTime } from "@/core/time/clock";
import { addVat } from "@/pricing/vat";
import { orderVat, type ReceiptOrder } from "@/printing/model/orderAmounts";
import type { PaymentLeg, PaymentSelectionEntry, TableLine, TablePaymentRecord } from "@/tables/store/tableData";
import { bareTableName } from "@/tables/tableName";

/** The legs as a receipt lists them. */
export const receiptPaymentLines = (legs: readonly PaymentLeg[]): PaymentLine[] =>
  legs.flatMap(({ method, amount }) => (method === "MIXED" || amount <= 0 ? [] : [{ method, amount: round2(amount) }]));

export type VatRateOf = (productId: string) => number | null | undefined;

export interface PaidItemsReceipt {
  tableName: string;
  lines: readonly TableLine[];
  selection: readonly PaymentSelectionEntry[];
  /** The whole payment. */
  leg: PaymentLeg;
  /** Its means, when there are several. */
  legs?: readonly PaymentLeg[] | undefined;
  tip?: number;
  vatRateOf: VatRateOf;
  servedBy?: string | undefined;
  loyalty?: TablePaymentRecord["loyalty"];
  /** Now, unless it is said. */
  time?: Date;
}

function paidItem(line: TableLine, quantity: number, vatRateOf: VatRateOf): OrderItem {
  const menuItemId = line.productId ?? line.menuItemId;
  const taxRate = vatRateOf(menuItemId);

  return {
    id: line.id,
    menuItemId,
    name: line.name,
    quantity,
    unitPrice: line.price,
    totalPrice: round2(line.price * quantity),
    ...(typeof taxRate === "number" ? { taxRate } : {}),
    options: (line.selectedOptions ?? []).map(({ name, price, removed, isDefault }) => ({
      name,
      price,
      removed: removed ?? null,
      isDefault: isDefault ?? null,
    })),
    ...(line.note ? { note: line.note } : {}),
    isHeld: false,
    firedAt: null,
    courseNumber: null,
  };
}

/** What one guest of a table had and paid, in the shape of an order. Null when none of it is on the table. */
export function buildPaidItemsReceipt(payment: PaidItemsReceipt): ReceiptOrder | null {
  const { tableName, lines, selection, leg, legs = [], vatRateOf, servedBy, loyalty, time = currentTime() } = payment;
  const items = selection.flatMap(({ itemId, quantity }) => {
    const line = lines.find(({ id }) => id === itemId);
    return line && quantity > 0 ? [paidItem(line, quantity, vatRateOf)] : [];
  });

  if (items.length === 0) return null;

  const at = time.toISOString();
  const tip = round2(Math.max(0, payment.tip ?? 0));
  const totalAmount = round2(leg.amount - tip);
  const loyaltyValue = round2(Math.max(0, loyalty?.redeemValue ?? 0));
  // Whatever made the guest pay less than their items cost: the table's discount, its credit note, a deal.
  const discount = round2(items.reduce((sum, item) => sum + item.totalPrice, 0) - totalAmount - loyaltyValue);

  return {
    id: `table-payment-${at}`,
    orderNumber: tableName,
    displayOrderNumber: tableName,
    table: { name: bareTableName(tableName), orderNumbers: [] },
    status: "COMPLETED",
    totalAmount,
    tip,
    ...(isMoney(discount) ? { discountType: "amount", discountValue: discount, discountAmount: discount } : {}),
    ...(loyaltyValue > 0
      ? {
          loyaltyDiscountAmount: loyaltyValue,
          loyaltyPointsRedeemed: loyalty?.pointsRedeemed ?? null,
          loyaltyRewardName: loyalty?.rewardName ?? null,
        }
      : {}),
    paymentMethod: leg.method,
    ...(legs.length > 1 ? { paymentLines: receiptPaymentLines(legs) } : {}),
    kioskId: null,
    kioskName: null,
    kitchenNote: null,
    fiscalNumber: null,
    isFinalized: false,
    source: "POS",
    customerName: null,
    customerPhone: null,
    customerEmail: null,
    createdAt: at,
    updatedAt: at,
    items,
    ...(servedBy ? { user: { name: servedBy } } : {}),
  };
}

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
  { legs = [], covers }: { legs?: readonly PaymentLeg[]; covers?: number } = {},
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
