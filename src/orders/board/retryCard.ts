import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { openChargeOf } from "@/payments/terminal/openCharges";
import { payWithTpe } from "@/payments/terminal/payWithTpe";
import { refusedPayment, type TpePaymentResult, transactionOf } from "@/payments/terminal/tpePayment";
import { integratedCardStatusLabel, isIntegratedCardReady, refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { remainingDue } from "../detail/orderMoney";
import { ordersStore } from "../ordersStore";
import { chargedCardOf, dropChargedCard, keepChargedCard } from "./chargedCards";

const fail = (message: string, about?: string) => toast(message, "error", about ? { about } : undefined);

/** The terminal's answer; nothing, and the reason on screen, when no card was charged or nobody knows. */
async function charge(order: Order, amount: number): Promise<TpePaymentResult | undefined> {
  const status = await refreshTpeStatus();
  if (!isIntegratedCardReady(status)) {
    fail(integratedCardStatusLabel(status));
    return undefined;
  }
  let result: TpePaymentResult;
  try {
    result = await payWithTpe({ orderId: order.id, orderNumber: orderNumberText(order), amount });
  } catch (error) {
    reportError("useCardRetry:payment", error);
    result = refusedPayment(apiErrorMessage(error, tr("Paiement refuse")));
  }
  if (result.success && transactionOf(result)) return result;
  if (openChargeOf(order.id)) {
    const p0 = getDisplayOrderNumber(order);
    fail(tr("Commande #{{p0}} : resultat du paiement carte inconnu, la carte a peut-etre ete debitee. Verifiez le terminal avant de relancer la carte.", { p0 }), order.id);
  } else if (result.success) fail(tr("TPE: paiement sans identifiant transaction. Commande conservee en attente paiement."));
  else fail(tr("TPE: {{p0}}. Commande conservee en attente paiement.", { p0: result.errorMessage || tr("Paiement refuse") }));
  return undefined;
}

/** Charges the card for an order that awaits its payment, and books it. True once both are done. */
export async function retryCard(order: Order): Promise<boolean> {
  if (trainingGuard()) return false;
  const due = remainingDue(order, 0);
  const amount = Math.round(due * 100);
  const earlier = chargedCardOf(order.id);
  const result = earlier?.result ?? (await charge(order, amount));
  if (!result) return false;
  const { transactionId, providerPaymentId, cardBrand, cardLast4 } = result;
  const tpeTransactionId = transactionId || providerPaymentId || "";
  keepChargedCard({ orderId: order.id, amount: earlier?.amount ?? amount, result });
  try {
    if (earlier && earlier.amount !== amount) throw new Error("The order has changed since its card was charged");
    const card = { ...(providerPaymentId ? { providerPaymentId } : {}), ...(cardBrand ? { cardBrand } : {}), ...(cardLast4 ? { cardLast4 } : {}) };
    await ordersStore.getState().confirmOrder(order.id, "CARD", { cardAmount: due, tpeTransactionId, ...card });
  } catch (error) {
    reportError("useCardRetry:chargedButNotConfirmed", error);
    fail(
      tr('Commande #{{p0}} : carte DEJA DEBITEE (transaction {{p1}}) mais confirmation impossible. Ne relancez pas la carte : confirmez-la depuis Attente paiement en "paiement comptoir", ou remboursez depuis le TPE.', {
        p0: getDisplayOrderNumber(order),
        p1: tpeTransactionId,
      }),
      order.id,
    );
    return false;
  }
  dropChargedCard(order.id);
  notifStore.getState().settleNotif(order.id);
  return true;
}
