import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { isAllPaid } from "@/payments/collect/collection";
import { getDeposits } from "@/payments/credits/deposits";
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

  const deposits = await getDeposits([order.id]).catch(() => undefined);
  // The card would be charged for more than is due, and its payment could not be booked.
  if (!deposits)
    toast(tr("Acompte inconnu : la commande pourra être encaissée dès que le serveur aura répondu."), "error");
  else if (deposits[order.id]) toast(tr("Après un acompte, règle le reste en espèces ou au TPE externe"), "info");
  if (!deposits || deposits[order.id]) return false;
  return isAllPaid(await collectOrder({ order, method: "CARD", cardAmount: remainingDue(order, 0) }));
}
