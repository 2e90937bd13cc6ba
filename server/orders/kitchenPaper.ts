import { changePaper, type PaperLine } from "@/core/kitchen/changePaper";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { normalizeOrder } from "@/core/orders/normalizeOrder";
import type { OrderRecord } from "../model";

/**
 * What the kitchen must hear of the difference between two states of an order. Nothing when it has not heard of the
 * order yet.
 */
export function kitchenPaper(before: OrderRecord, after: OrderRecord, reason?: string): PaperLine[] {
  const isSame =
    before.items === after.items &&
    before.refundedItemIds === after.refundedItemIds &&
    before.serviceMode === after.serviceMode;

  if ((isSame && after.status !== "CANCELLED") || !isInKitchen(before)) return [];
  return changePaper(normalizeOrder(before), normalizeOrder(after), () => reason);
}
