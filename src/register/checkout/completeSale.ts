import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { failedAnswer, mayHaveBeenDone } from "@/core/http/failures";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { isOrderNotReady } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { type TpePaymentResult, transactionOf } from "@/payments/terminal/tpePayment";
import { type CardSale, dropCardSale, keepCardSale } from "./card/cardSales";
import { awaitCharge, chargeCard, findCharge } from "./card/chargeCard";
import { confirmPayment, finishPaidSale, paymentOf, showLoyaltyResultOnDisplay } from "./confirmSale";
import { resetAfterOrder, type Sale } from "./sale";

/** The sale with what the terminal answered, for the books and the receipt. */
function withTransaction<T extends Sale>(sale: T, cardAmount: number, { transactionId, providerPaymentId, cardBrand, cardLast4 }: TpePaymentResult): T {
  const tpeTransactionId = transactionId || providerPaymentId || "";
  const card = { ...(providerPaymentId ? { providerPaymentId } : {}), ...(cardBrand ? { cardBrand } : {}), ...(cardLast4 ? { cardLast4 } : {}) };
  return { ...sale, details: { ...sale.details, cardAmount, tpeTransactionId, ...card } };
}

/**
 * Books the payment of an order that exists, and everything that follows. `end` takes the sale out of the register.
 * Gives back the error when the server did not confirm it: the order then awaits its payment, and the caller says so.
 */
export async function completeSale(sale: Sale, order: Order, end: () => void, isLate = false): Promise<{ error: unknown } | undefined> {
  const payment = paymentOf(sale);
  const confirmation = await confirmPayment(order, payment);
  if (confirmation.state === "unconfirmed") return { error: confirmation.error };
  const p0 = getDisplayOrderNumber(order);
  const problem = confirmation.state === "unsettled" ? confirmation.problem : otherPaymentProblem(sale, confirmation, payment.method);
  if (problem) {
    reportError("ManualOrderPage:confirmedOrderNotSettled", new Error(problem));
    toast(tr("Commande #{{p0}} : {{p1}}", { p0, p1: problem }), "error", { about: order.id });
    end();
    return undefined;
  }
  if (confirmation.state !== "confirmed") return undefined;
  // "Refund the card" must not stand there any more once the sale is booked.
  notifStore.getState().settleNotif(order.id);
  // Set aside earlier and settled from the order list since: that printed its receipt.
  if (isLate && confirmation.isReloaded) end();
  else {
    finishPaidSale(sale, payment, confirmation);
    end();
    showLoyaltyResultOnDisplay(confirmation.loyalty);
    toast(tr("Commande encaissee"), "success");
  }
  return undefined;
}

/** The card was charged for an order that was paid in cash meanwhile: the customer paid twice. "COUNTER" may be this very card. */
function otherPaymentProblem({ details }: Sale, { order, isReloaded }: { order: Order; isReloaded: boolean }, method: string): string | undefined {
  if (!details?.tpeTransactionId || !isReloaded || !order.paymentMethod || [method, "COUNTER"].includes(order.paymentMethod)) return undefined;
  return tr("deja encaissee autrement, alors que la carte a ete debitee (transaction {{p0}}). Remboursez le client depuis le TPE.", { p0: details.tpeTransactionId });
}

const clearCart = (sale: CardSale) => {
  if (!sale.isCartCleared) resetAfterOrder(sale);
};

/** What the terminal's answer means for the sale. */
async function settle(sale: CardSale, result: TpePaymentResult): Promise<void> {
  const { id, order, cardAmount } = sale;
  const p0 = getDisplayOrderNumber(order);
  const transaction = transactionOf(result);
  if (!transaction) {
    dropCardSale(id);
    toast(tr("TPE: {{p0}}. Commande #{{p1}} conservee en attente paiement.", { p0: result.errorMessage || tr("Paiement refuse"), p1: p0 }), "error", { about: order.id, link: "/history" });
    clearCart(sale);
    return;
  }
  keepCardSale({ ...sale, charged: result });
  const failure = await completeSale(withTransaction(sale, cardAmount, result), order, () => {
    dropCardSale(id);
    clearCart(sale);
  }, sale.isCartCleared);
  if (!failure) return;
  reportError("ManualOrderPage:chargedButNotConfirmed", new Error(`order ${order.id}, transaction ${transaction}`));
  toast(
    tr('Commande #{{p0}} : carte DEJA DEBITEE (transaction {{p1}}) mais confirmation impossible. Ne relancez pas la carte : confirmez-la depuis Attente paiement en "paiement comptoir", ou remboursez depuis le TPE.', {
      p0,
      p1: transaction,
    }),
    "error",
    { about: order.id },
  );
  const isLater = mayHaveBeenDone(failure.error) || isOrderNotReady(failure.error) || failedAnswer(failure.error).status === 401;
  // A refusal stays a refusal; after a silence the sale is confirmed as soon as the server can.
  if (isLater) keepCardSale({ ...sale, charged: result, isCartCleared: true });
  else dropCardSale(id);
  clearCart(sale);
}

function setAside(sale: CardSale): void {
  keepCardSale({ ...sale, isCartCleared: true });
  toast(tr("Commande #{{p0}} : resultat du paiement carte inconnu, la carte a peut-etre ete debitee. Verifiez le terminal avant de relancer la carte.", { p0: getDisplayOrderNumber(sale.order) }), "error", { about: sale.order.id });
  clearCart(sale);
}

/** Charges the card and books the sale. */
export async function payByCard(sale: CardSale): Promise<void> {
  keepCardSale(sale);
  const result = await chargeCard(sale);
  if (result) await settle(sale, result);
  else setAside(sale);
}

/** Goes on with a card sale of an earlier page. The cashier waits for it only while its cart is still there. */
export async function resumeCardSale(sale: CardSale): Promise<void> {
  const result = sale.isCartCleared ? await findCharge(sale) : await awaitCharge(sale);
  if (result) await settle(sale, result);
  else if (!sale.isCartCleared) setAside(sale);
}
