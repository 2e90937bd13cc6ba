import { round2 } from "@/core/lib/money";
import type { OrderLine, OrderRecord } from "../model";

function lineAnswer(line: OrderLine) {
  const { grossUnitPrice, discountAmount: _all, lineDiscount, formulaAmount, groupAmount: _group, formulaName, holdDelayMinutes: _delay, ...shown } = line;
  const discount = lineDiscount
    ? {
        lineDiscountType: lineDiscount.type,
        lineDiscountValue: lineDiscount.value,
        lineDiscountAmount: round2((grossUnitPrice - line.unitPrice) * line.quantity),
        originalUnitPrice: grossUnitPrice,
      }
    : formulaAmount > 0
      ? { lineDiscountType: "formula", lineDiscountAmount: formulaAmount, formulaName: formulaName ?? "" }
      : {};
  return { ...shown, ...discount };
}

/** An order as tills get it. What is not set is left out: they refuse a null in many places. */
export function orderAnswer(order: OrderRecord) {
  const { items, idempotencyKey: _key, loyaltyRedeem: _redeem, receivedAt: _received, table, ...shown } = order;
  return { ...shown, totalAmount: order.total, ...(table?.covers ? { covers: table.covers } : {}), items: items.map(lineAnswer) };
}
