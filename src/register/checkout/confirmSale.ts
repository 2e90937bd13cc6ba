import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { thankOnDisplay } from "@/core/display/cartDisplay";
import { reportError } from "@/core/errors/reportError";
import { wait } from "@/core/lib/wait";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { confirmCounterPayment } from "@/core/payments/counterPayments";
import { formatLoyaltyResult, type LoyaltyResult, withLoyaltyBalance } from "@/core/payments/loyaltyResult";
import { isOrderAlreadyConfirmed, isOrderNotReady, printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { openCashDrawer } from "@/printing/service/cashDrawer";
import { retryPrint } from "@/printing/service/printResult";
import { CartStore } from "../cart/CartStore";
import { loadPrintRun } from "../laterParts";
import { type CheckoutPayment, isCashInvolved, normalizeCheckoutPayment } from "@/payments/paymentDetails";
import type { Sale } from "./sale";

const CONFIRM_ATTEMPTS = 6;

/** Why an order that the server calls confirmed is not simply paid; nothing when it is. */
export function settlementProblemText({ status, paymentStatus, isFinalized }: Pick<Order, "status" | "isFinalized" | "paymentStatus">): string | undefined {
  if (status === "CANCELLED") return tr("annulee pendant l'encaissement. Si la carte a ete debitee, remboursez le client depuis le TPE.");
  if (paymentStatus && paymentStatus !== "SUCCEEDED") return tr("paiement non confirme par le serveur. Verifiez-la dans Attente paiement.");
  return isFinalized === false ? tr("encaissee mais finalisation fiscale en echec : contactez le support avant de reimprimer.") : undefined;
}

/** The payment as the server takes it: a credit note and a meal voucher's complement are legs of it. */
export const paymentOf = ({ method, details, cart, amounts }: Sale): CheckoutPayment =>
  normalizeCheckoutPayment({
    method,
    ...(details ? { details } : {}),
    creditNote: cart.creditNote && amounts.creditNoteApplied > 0 ? { code: cart.creditNote.code, applied: amounts.creditNoteApplied } : null,
    restToPay: amounts.restToPay,
  });

type Confirmation =
  | { state: "confirmed"; order: Order; loyalty?: LoyaltyResult | undefined; isReloaded: boolean; canPrint: boolean }
  /** The server answered, or not; the order still awaits its payment. */
  | { state: "unconfirmed"; error: unknown }
  | { state: "unsettled"; problem: string };

/** The order was paid before: by an attempt whose answer was lost, or by somebody else. */
async function reloadConfirmed(order: Order): Promise<Confirmation> {
  try {
    const reloaded = await fetchOrder(order.id);
    const problem = settlementProblemText(reloaded);
    return problem ? { state: "unsettled", problem } : { state: "confirmed", order: reloaded, isReloaded: true, canPrint: true };
  } catch (error) {
    reportError("ManualOrderPage:confirmedOrderReload", error);
    toast(tr("Commande #{{p0}} confirmee mais ticket non imprime automatiquement. Reimprimez depuis l'historique.", { p0: getDisplayOrderNumber(order) }), "error");
    return { state: "confirmed", order, isReloaded: false, canPrint: false };
  }
}

export async function confirmPayment(order: Order, { method, details }: CheckoutPayment): Promise<Confirmation> {
  for (let attempt = 0; ; attempt += 1) {
    try {
      const confirmed = await confirmCounterPayment(order.id, method, details);
      return { state: "confirmed", ...confirmed, isReloaded: false, canPrint: true };
    } catch (error) {
      if (isOrderAlreadyConfirmed(error)) return reloadConfirmed(order);
      if (attempt === CONFIRM_ATTEMPTS - 1) return { state: "unconfirmed", error };
      await wait((isOrderNotReady(error) ? 1500 : 1000) * (attempt + 1));
    }
  }
}

/** The customer sees what the purchase did for their card, unless the next one is being rung up already. */
export function showLoyaltyResultOnDisplay(result?: LoyaltyResult | null): void {
  const loyaltyMessage = formatLoyaltyResult(result);
  if (loyaltyMessage && CartStore.getState().items.length === 0) thankOnDisplay(loyaltyMessage);
}

/** Opens the drawer while the sale goes on. */
export function openDrawerFor(order: Order, method: string, payment: CheckoutPayment, isOffline = false): void {
  if (!isCashInvolved(payment.method, payment.details)) return;
  const means = method === "MIXED" ? tr("mixte avec especes") : "especes";
  const reason = `Paiement ${means} ${isOffline ? "hors-ligne" : "commande"} ${orderNumberText(order)}`;
  void openCashDrawer(undefined, { source: "CASH_PAYMENT", orderId: order.id, reason }).catch((error: unknown) => {
    reportError(isOffline ? "ManualOrderPage:openCashDrawerOffline" : "ManualOrderPage:openCashDrawer", error);
    if (!isOffline) toast(tr("Tiroir caisse : ouverture echouee, ouvrir manuellement"), "error");
  });
}

const paidButNotPrinted = (p0: string): string => tr("Paiement encaisse, mais impression non declenchee — {{p0}}. Reimprimez depuis l'historique.", { p0 });

/** Prints while the next sale begins. The print service is only fetched by tills that get here. */
export function printInBackground(order: Order, print: (service: Awaited<ReturnType<typeof loadPrintRun>>) => Promise<void>, failureText = paidButNotPrinted): void {
  void retryPrint(loadPrintRun).then(print).catch((error: unknown) => {
    reportError("ManualOrderPage:printSetup", error);
    toast(failureText(`#${orderNumberText(order)} : ${printerErrorMessage(error)}`), "error");
  });
}

/** What follows a payment that the server has booked: the drawer and the prints. */
export function finishPaidSale(sale: Sale, payment: CheckoutPayment, confirmation: Extract<Confirmation, { state: "confirmed" }>): void {
  const { cart } = sale;
  const withLoyalty = withLoyaltyBalance(confirmation.order, confirmation.loyalty);
  const order = !withLoyalty.tip && cart.tip > 0 ? { ...withLoyalty, tip: cart.tip } : withLoyalty;
  openDrawerFor(order, sale.method, payment);
  if (confirmation.canPrint) printInBackground(order, ({ printPaidSale }) => printPaidSale({ order, payment, cartLines: cart.items, kitchenNote: cart.kitchenNote, loyalty: cart.loyalty }));
}
