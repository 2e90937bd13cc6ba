import type { OrderStatus } from "@/core/orders/order";

const COOKED: readonly OrderStatus[] = ["PAID", "PREPARING", "READY", "COMPLETED"];

interface PlacedOrder {
  status: OrderStatus;
  table?: unknown;
  tableName?: string | undefined;
  externalTableBillId?: string | undefined;
  paymentDeferred?: boolean | undefined;
}

/**
 * Whether the kitchen has got the order's ticket, however long ago. Whoever sits at a table, or pays later, is served
 * before the payment.
 */
export function isInKitchen({ status, table, tableName, externalTableBillId, paymentDeferred }: PlacedOrder): boolean {
  if (COOKED.includes(status)) return true;

  return (
    (status === "PENDING" || status === "AWAITING_PAYMENT") &&
    Boolean(table ?? tableName ?? externalTableBillId ?? paymentDeferred)
  );
}
