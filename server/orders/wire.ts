import { round2 } from "@/core/lib/money";
import { isPaid } from "@/core/orders/orderActs";
import type { Kinds, OrderLine, OrderRecord, TraceRecord } from "../model";
import { shownOfLine, shownOfOrder } from "../model/orderFields";
import { dueOf } from "./money/due";
import { usedLoyalty } from "./money/loyalty";

function discountAnswer({ grossUnitPrice, unitPrice, quantity, lineDiscount, formulaAmount, formulaName }: OrderLine) {
  if (lineDiscount) {
    return {
      lineDiscountType: lineDiscount.type,
      lineDiscountValue: lineDiscount.value,
      lineDiscountAmount: round2((grossUnitPrice - unitPrice) * quantity),
      originalUnitPrice: grossUnitPrice,
    };
  }

  return formulaAmount > 0
    ? { lineDiscountType: "formula", lineDiscountAmount: formulaAmount, formulaName: formulaName ?? "" }
    : {};
}

const lineAnswer = (line: OrderLine) => ({ ...shownOfLine(line), ...discountAnswer(line) });

/** What comes back to the customer's balance when dishes are refunded. */
function loyaltyAnswer(scope: Parameters<typeof dueOf>[0], order: OrderRecord) {
  const used = isPaid(order) ? usedLoyalty(scope, order) : undefined;
  return used ? { loyaltyLeft: { points: used.points, unit: used.unit, isReward: used.isReward } } : {};
}

/** An order as tills get it. What is not set is left out: they refuse a null in many places. */
export function orderAnswer(scope: Parameters<typeof dueOf>[0], order: OrderRecord) {
  const { total, edition = 0, items, table } = order;

  return {
    ...shownOfOrder(order),
    totalAmount: total,
    edition,
    due: dueOf(scope, order),
    ...loyaltyAnswer(scope, order),
    ...(table?.covers ? { covers: table.covers } : {}),
    items: items.map(lineAnswer),
  };
}

export type OrderAnswer = ReturnType<typeof orderAnswer>;

/**
 * A list of them. The tables that tills have open are read once for all of it, as long as each order gets the same
 * scope.
 */
export const orderAnswers = (scope: Parameters<typeof dueOf>[0], orders: readonly OrderRecord[]): OrderAnswer[] =>
  orders.map((order) => orderAnswer(scope, order));

/**
 * The same for who may not see customers: the name, by which an order is called out, but nothing that reaches the
 * person. Where an order still has to be brought is part of the work.
 */
export function withoutContact(answer: OrderAnswer): OrderAnswer {
  const { customerId: _id, customerPhone: _phone, customerEmail: _email, ...shown } = answer;
  if (!answer.isFinalized && answer.status !== "CANCELLED") return shown;
  const {
    deliveryAddress: _address,
    deliveryAddressComplement: _complement,
    deliveryInstructions: _instructions,
    ...done
  } = shown;

  return done;
}

/**
 * An entry of the history, as screens get it. It keeps no customer's name, but reads it: whoever was forgotten is
 * forgotten here too.
 */
export function traceAnswer(
  { customers }: Pick<Kinds, "customers">,
  restaurantId: string,
  entry: TraceRecord,
): TraceRecord {
  const { customerId } = entry.detail ?? {};
  const customer = typeof customerId === "string" ? customers.find(restaurantId, customerId) : undefined;
  return customer ? { ...entry, label: customer.name } : entry;
}
