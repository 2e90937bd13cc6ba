import { isMoney, round2 } from "@/core/lib/money";
import type { OrderItem } from "@/core/orders/order";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { currentTime } from "@/core/time/clock";
import { vatTotals } from "@/pricing/vat";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import { receiptPaymentLines } from "@/printing/service/tableReceipt";
import type { PaymentLeg, PaymentSelectionEntry, TableLine, TablePaymentRecord } from "@/tables/store/tableData";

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
  // A deal belongs to the VAT of its dishes alone.
  const taxed = items.map((item) => ({
    ...item,
    totalPrice: selection.find(({ itemId }) => itemId === item.id)?.worth ?? item.totalPrice,
  }));

  return {
    id: `table-payment-${at}`,
    orderNumber: tableName,
    displayOrderNumber: tableName,
    table: { name: bareTableName(tableName), orderNumbers: [] },
    status: "COMPLETED",
    totalAmount,
    vat: vatTotals(taxed, totalAmount),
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
