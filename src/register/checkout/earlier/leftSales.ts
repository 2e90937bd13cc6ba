/**
 * Sales that were sent and got no answer, and whose carts were changed or emptied since. The server may have an order
 * of them, with the customer's points in it, that nobody would ever pay or cancel.
 */
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import { stageOf } from "@/core/orders/orderActs";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { rejectCounterPayment } from "@/core/payments/counterPayments";
import { getPermissions } from "@/core/permissions/usePermissions";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { type SaleKey, saleKeys } from "./saleKey";

async function cancel({ signature, key }: SaleKey): Promise<void> {
  // Sent once more, it brings the order that is there already.
  const { order } = await createOrder({ ...(JSON.parse(signature) as RegisterOrderInput), idempotencyKey: key });
  // Somebody may have found it in the list, and collected it.
  if (stageOf(order) !== "unpaid") return;

  const p = { p0: getDisplayOrderNumber(order) };

  try {
    await rejectCounterPayment(order.id);
    toast(tr("Commande #{{p0}} annulée : sa vente a été changée ou abandonnée pendant la coupure", p), "info");
  } catch (error) {
    if (isDoneLater(error)) throw error;
    // Another window may have been quicker.
    if (stageOf(await fetchOrder(order.id)) !== "unpaid") return;
    toast(
      tr("Commande #{{p0}} : sa vente a été changée ou abandonnée pendant la coupure. Annulez-la.", p),
      "warning",
      aboutOrder(order.id),
    );
  }
}

/** They wait for somebody who may cancel: of one that never arrived, anybody else would leave an order behind. */
const leftSales = (): SaleKey[] =>
  getPermissions().can("cancel_order") ? saleKeys.read().filter(({ isLeft }) => isLeft) : [];

async function giveUp(sales: readonly SaleKey[]): Promise<void> {
  for (const sale of sales) {
    try {
      await cancel(sale);
    } catch (error) {
      if (isDoneLater(error)) continue;
      reportError("ManualOrderPage:giveUpSale", error);
    }

    saleKeys.drop(sale.key);
  }
}

/** What the cart was before may hold the points, or the last portion, that it is about to take. */
export const giveUpFormer = (cartId: string): Promise<void> =>
  giveUp(leftSales().filter((sale) => sale.cartId === cartId));

whileOpen(
  () => !trainingModeStore.getState().isTraining && leftSales().length > 0,
  () => giveUp(leftSales()),
);
