import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { ConnectionStore, isServerSilent, probeServerReachable } from "@/core/connection/connectionStore";
import { untilAnswered, whileServerAnswers } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { isAnswerAwaited, isNetworkError } from "@/core/http/failures";
import { isLess, round2 } from "@/core/lib/money";
import { wait } from "@/core/lib/wait";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { startCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import {
  amountChangedText,
  cardAmountToCharge,
  checkServerTotal,
  isOrderAlreadyConfirmed,
  isTpeConnected,
  mixedCardRuleError,
  orderErrorMessage,
  totalChangedMessage,
  totalMismatchMessage,
  tpeUnavailableMessage,
} from "@/core/payments/paymentRules";
import { withWhoMay } from "@/core/permissions/withWhoMay";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { tellChange } from "@/payments/collect/messages/tellReturn";
import { resumeSetAside } from "@/payments/collect/resumeCollections";
import { besideDeposit } from "@/payments/credits/besideDeposit";
import { validateCreditNote } from "@/payments/credits/creditNotes";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { formulasStore } from "@/pricing/formulasStore";
import { loyaltyErrorMessage } from "@/pricing/loyalty";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { aboutCartPrices } from "../catalog/followPrices";
import { awaitPrintRun } from "../lazyParts";
import { checkoutStore } from "./checkoutStore";
import { collectSale } from "./collectSale";
import { clearSoldCart } from "./earlier/endedSales";
import { createSaleOrder, PaidBefore } from "./earlier/saleOrder";
import { followColleague } from "./edits/followColleague";
import { withTableDeals } from "./edits/tableDealsOf";
import { writeEdit } from "./edits/writeEdit";
import { changedPrices, followNewPrices, hasNewPrices, TotalChanged } from "./newPrices";
import { offlineBlocker, recordOfflineSale } from "./offlineSale";
import { buildRegisterOrderPayload, type Sale, type SentSale, takeSale } from "./sale";
import { withToldPrice } from "./toldPrice";
import { afterUnbookedPayment, goOnAtNewPrice, isSessionOver, leaveUnpaid, toldLessText } from "./unpaidOrder";

const TRAINING_MS = 500;

const fail = (message: string) => toast(message, "error");

/** Why this card may not be charged now; nothing when it may. */
async function cardBlocker({ cart, amounts }: Sale): Promise<string | undefined> {
  const status = await refreshTpeStatus();
  if (!isTpeConnected(status)) return tpeUnavailableMessage(status);

  const { creditNote } = cart;
  if (!creditNote || amounts.creditNoteApplied <= 0) return undefined;

  const check = await validateCreditNote(creditNote.code).catch(() => null);
  // The rest would be on the card already when the server refused the credit note.
  if (check?.valid && check.creditNote && !isLess(check.creditNote.remainingAmount, amounts.creditNoteApplied))
    return undefined;

  return tr("Avoir {{p0}} plus disponible pour {{p1}} : retirez-le du panier avant d'encaisser.", {
    p0: creditNote.code,
    p1: formatMoney(amounts.creditNoteApplied),
  });
}

async function placeOrder(sale: SentSale): Promise<Order> {
  const { cart, editedOrder, pricedAt, amounts, request } = sale;
  const shown = { pricedAt, shownTotal: amounts.grandTotal };

  const write = () =>
    editedOrder
      ? withTableDeals(editedOrder, () => writeEdit(cart, editedOrder, request))
      : whileServerAnswers((signal) => createSaleOrder(request, cart.id, shown, signal));

  try {
    return await write().catch(async (error: unknown) => {
      // A slow server may have it. What cannot wait for it would stay in the cart, among the next customer's dishes.
      const isUrgent = isAnswerAwaited(error) && offlineBlocker(sale);
      if (!isUrgent || !(await probeServerReachable())) throw error;
      return write();
    });
  } catch (error) {
    const newPrices = editedOrder ? null : changedPrices(error);
    if (!newPrices) throw error;
    if (await followNewPrices(sale, newPrices)) throw new TotalChanged(newPrices.total);
    // Cart and server do not agree on what it costs: the order is kept, and collected from the list at the server's
    // price.
    return createSaleOrder(request, cart.id, { pricedAt });
  }
}

/** Opens the payment. Nothing when the order is paid already, by an attempt whose answer was lost. */
async function openPaymentOf(order: Order): Promise<Order | null> {
  try {
    return (await untilAnswered(() => startCounterPayment(order.id))).order;
  } catch (error) {
    if (isOrderAlreadyConfirmed(error)) return null;
    throw error;
  }
}

async function payOrder(sale: SentSale, order: Order, cardAmount: number): Promise<unknown> {
  const started = await openPaymentOf(order);
  if (!started) return collectSale(sale, order, 0);

  // A plain server need not repeat the tip.
  const tipped = started.due ? started : { ...started, tip: sale.cart.tip };
  // While the order was edited, its deposit may have changed, or its guests have paid a part at their table.
  const opened = sale.editedOrder ? await withDueAndPlace(tipped) : tipped;
  if (opened.due?.payAt) return leaveUnpaid(sale, opened, amountChangedText());

  const check = checkServerTotal({
    localTotal: round2(sale.amounts.grandTotal - sale.amounts.deposit),
    serverTotal: amountToPay(opened),
  });

  if (check.ok) {
    const { details: parts, ...sold } = sale;
    const {
      order: owed,
      method,
      details,
    } = await besideDeposit({ order: opened, method: sale.method, details: parts });

    // Cash that stands on the order by now is no longer among what was handed over for it.
    const amounts = owed === opened ? sold.amounts : { ...sold.amounts, restToPay: amountToPay(owed) };
    return collectSale({ ...sold, amounts, method, ...(details ? { details } : {}) }, owed, cardAmount);
  }

  if ((await hasNewPrices(opened, sale)) && goOnAtNewPrice(sale, opened, check)) return undefined;

  const toldLess = isLess(check.localTotal, check.serverTotal) ? [toldLessText(check)] : [];
  leaveUnpaid(sale, opened, totalMismatchMessage(getDisplayOrderNumber(opened), check), toldLess);
  // Rung up again from the same tiles, the sale would stop here again.
  void catalogStore.getState().loadMenu({ silent: true });
  void formulasStore.getState().load();
  return undefined;
}

/** The server has no order of it: the lines stay in the cart, unless they are sold without the server. */
function afterRefusedOrder(sale: SentSale, error: unknown): void {
  if (error instanceof PaidBefore) return;

  reportError("ManualOrderPage:processOrder", error);
  if (followColleague(error, sale)) return;
  if (error instanceof TotalChanged)
    return toast(totalChangedMessage({ localTotal: sale.amounts.grandTotal, serverTotal: error.total }), "error", {
      topic: aboutCartPrices(sale.cart),
    });

  const loyaltyProblem = loyaltyErrorMessage(error);
  if (loyaltyProblem) {
    CartStore.getState().setLoyalty(null);
    fail(loyaltyProblem);
  } else if (isNetworkError(error) || !ConnectionStore.getState().isServerReachable || isSessionOver(error))
    recordOfflineSale(sale);
  else fail(withWhoMay(error, orderErrorMessage(error)));
}

async function submit(taken: Sale): Promise<void> {
  const { method, details, amounts } = taken;

  if (trainingModeStore.getState().isTraining) {
    await wait(TRAINING_MS);
    clearSoldCart(taken);
    toast(tr("[FORMATION] Commande simulee"), "info");
    return;
  }

  const legs = details?.payments ?? [];

  if (method === "MIXED" && Math.abs(legs.reduce((sum, leg) => sum + leg.amount, 0) - amounts.restToPay) > 0.01) {
    return fail(tr("Le total a changé pendant le paiement séparé : recommencez-le. Rien n'a été encaissé."));
  }

  const ruleError = mixedCardRuleError(method, details);
  if (ruleError) return fail(ruleError);

  const built = buildRegisterOrderPayload(taken);
  if ("error" in built) return fail(built.error);

  const sale: SentSale = { ...taken, request: built.orderPayload };

  // In a dead network each customer would wait for seconds.
  if (isServerSilent() && !offlineBlocker(sale)) return recordOfflineSale(sale);
  if (!ConnectionStore.getState().isServerReachable && !(await probeServerReachable())) return recordOfflineSale(sale);

  const cardAmount = cardAmountToCharge(method, details, amounts.restToPay);

  if (cardAmount > 0) {
    await resumeSetAside();
    const blocker = await cardBlocker(sale);
    if (blocker) return fail(blocker);
  }

  let order: Order;

  try {
    order = await withToldPrice(await placeOrder(sale), sale, sale.request);
  } catch (error) {
    return afterRefusedOrder(sale, error);
  }

  await payOrder(sale, order, cardAmount).catch((error: unknown) => afterUnbookedPayment(sale, order, error));
}

/** Turns the cart into a paid order. Every outcome is shown as a toast; a payment under way keeps a second one out. */
export async function processOrder(method: CheckoutMethod, details?: PaymentDetails): Promise<void> {
  if (checkoutStore.getState().isProcessing || CartStore.getState().items.length === 0) return;
  checkoutStore.setState({ isProcessing: true });
  // What the customer before got back must not be taken for this one's while the server books.
  tellChange(0);

  try {
    const sale = takeSale(method, details);
    await awaitPrintRun();
    await submit(sale);
  } finally {
    checkoutStore.setState({ isProcessing: false });
  }
}
