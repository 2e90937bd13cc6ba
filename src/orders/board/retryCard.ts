import { knowsAdditions } from "@/core/http/additions";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { leftToPay } from "@/core/orders/owedFor";
import { amountChangedText } from "@/core/payments/paymentRules";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { isAllPaid } from "@/payments/collect/collection";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { integratedCardStatusLabel, isIntegratedCardReady, refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { collectOrder } from "../money/collectOrder";

/** Charges the card for an order that awaits its payment, and books it. True once both are done. */
export async function retryCard(order: Order): Promise<boolean> {
  if (trainingGuard()) return false;

  const status = await refreshTpeStatus();

  if (!isIntegratedCardReady(status)) {
    toast(integratedCardStatusLabel(status), "error");
    return false;
  }

  const { due: _shown, ...asked } = order;
  // A plain server says of the order itself neither its deposit nor what its guests have paid at their table since.
  const owed = await withDueAndPlace(knowsAdditions() ? order : asked).catch(() => undefined);
  const { deposit = 0, payAt } = owed?.due ?? {};
  // The card would be charged for more than is due, and its payment could not be booked.
  if (!owed) toast(tr("Acompte inconnu : la commande pourra être encaissée dès que le serveur aura répondu."), "error");
  else if (payAt) toast(amountChangedText(), "error");
  else if (deposit > 0) toast(tr("Après un acompte, règle le reste en espèces ou au TPE externe"), "info");
  if (!owed || payAt || deposit > 0) return false;
  return isAllPaid(await collectOrder({ order, method: "CARD", cardAmount: leftToPay(owed) ?? 0 }));
}
