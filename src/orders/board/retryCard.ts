import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { trainingGuard } from "@/core/training/trainingMode";
import { isAllPaid } from "@/payments/collect/collection";
import { integratedCardStatusLabel, isIntegratedCardReady, refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { collectOrder } from "../collectOrder";
import { remainingDue } from "../detail/orderMoney";

/** Charges the card for an order that awaits its payment, and books it. True once both are done. */
export async function retryCard(order: Order): Promise<boolean> {
  if (trainingGuard()) return false;
  const status = await refreshTpeStatus();
  if (!isIntegratedCardReady(status)) {
    toast(integratedCardStatusLabel(status), "error");
    return false;
  }
  return isAllPaid(await collectOrder({ order, method: "CARD", cardAmount: remainingDue(order, 0) }));
}
