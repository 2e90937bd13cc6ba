import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isServerSilent, probeServerReachable } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { isDoneLater, mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { orderEditMode } from "@/core/orders/orderCapabilities";
import { fetchOrder } from "@/core/orders/service/orderService";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { isMeansRefused, totalChangedMessage, type TotalMismatch } from "@/core/payments/paymentRules";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { formatMoney, tr } from "@/i18n";
import { noteTimes } from "@/kitchen/tickets/cooksOfOrder";
import { besideCard, receivedText } from "@/payments/collect/inHand/besideCard";
import { giveBackReceived } from "@/payments/collect/inHand/endMoneyInHand";
import { keepReceived, moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { tellChange } from "@/payments/collect/messages/tellReturn";
import { paymentLinesFor } from "@/payments/collect/paymentDetails";
import { sumOf } from "@/payments/split/splitPayment";
import { CartStore } from "../cart/CartStore";
import { isNextServed } from "../cart/serving";
import { aboutCartPrices } from "../catalog/followPrices";
import { editingOrderStore } from "../editing/editingOrderStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { buildKitchenOrder } from "../printing/saleOrders";
import { clearSoldCart, isCartHere } from "./earlier/endedSales";
import { openDrawerFor, paymentOf } from "./finishSale";
import { offlineBlocker, recordOfflineSale } from "./offlineSale";
import { changeOf, type Sale, type SentSale } from "./sale";

/** Adds what was received of the same bill. */
export function withReceivedParts(message: string, parts: readonly PaymentLine[] = []): string {
  const received = sumOf(besideCard(parts));
  return received > 0 ? `${message} ${receivedText(received)}` : message;
}

/** An order that is not paid uses no credit note: whoever collects it asks for all of it. */
export const unusedCreditNoteText = (p0: string): string =>
  tr("L'avoir {{p0}} n'est pas utilisé : pour le compter, rouvrez la commande en caisse avant de l'encaisser.", { p0 });

/** The server keeps to a higher price: whoever collects the order must not ask for more than the customer heard. */
export function toldLessText({ localTotal, serverTotal }: Pick<TotalMismatch, "localTotal" | "serverTotal">): string {
  const p = { p0: formatMoney(localTotal), p1: formatMoney(round2(serverTotal - localTotal)) };
  return tr("Le client a entendu {{p0}} : demandez d'abord à un responsable la remise de {{p1}}.", p);
}

/** No order says when a dish is wanted, and the cook would never hear of it. */
const noteWhenWanted = ({ cart }: Sale, order: Order): void =>
  noteTimes(buildKitchenOrder(order, cart.items), order.createdAt);

/**
 * The order stands on the server, and is collected from the list: what guests have given is kept for that. `beside` is
 * read again there.
 */
export function leaveUnpaid(sale: Sale, order: Order, why: string, beside: readonly string[] = []): void {
  noteWhenWanted(sale, order);
  if (sale.details?.payments) keepReceived(order.id, sale.details.payments);
  const { creditNote } = sale.cart;
  const isUnused = creditNote && sale.amounts.creditNoteApplied > 0;
  const told = isUnused ? [...beside, unusedCreditNoteText(creditNote.code)] : beside;
  toast([withReceivedParts(why, moneyInHandOf(order.id).parts), ...told].join(" "), "error", {
    ...aboutOrder(order.id),
    // That it awaits its payment, and what was received for it, stands beside the ways to pay.
    concerns: told.length > 0 ? order.id : undefined,
  });
  clearSoldCart(sale);
}

/**
 * The price that was told cannot be kept, as where only managers may discount. The customer still stands there and has
 * given nothing: the order goes on in the register, as if somebody had taken it up from the list. False when it cannot.
 */
export function goOnAtNewPrice(sale: Sale, order: Order, check: TotalMismatch): boolean {
  const isGiven = sale.details?.payments !== undefined;
  const isServed = isCartHere(sale) && !isNextServed(CartStore.getState());
  if (isGiven || !isServed || orderEditMode(order) !== "FULL_EDIT") return false;

  noteWhenWanted(sale, order);
  clearSoldCart(sale);
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  CartStore.getState().setCreditNote(sale.cart.creditNote);
  const p = { p0: formatMoney(sale.amounts.restToPay) };
  // Many take the card first, and press then: the new total would be booked as if it had paid that.
  const perhapsPaid = tr('Si {{p0}} ont déjà été payés au TPE externe, comptez-les par "Paiement séparé".', p);
  toast([totalChangedMessage(check), ...(sale.method === "COUNTER" ? [perhapsPaid] : [])].join(" "), "error", {
    topic: aboutCartPrices(CartStore.getState()),
  });
  return true;
}

/**
 * The customer stands there with the money: a sale made under an expired session waits for the next one, like one
 * without the server.
 */
export const isSessionOver = (error: unknown): boolean => readFailure(error).kind === "session";

const isServerGone = async (error: unknown): Promise<boolean> =>
  mayHaveBeenDone(error) && (isServerSilent() || !(await probeServerReachable()));

function whyUnpaid(order: Order, error: unknown): string {
  const { status } = readFailure(error);

  // The right was taken away while this member was at work: another card would not help.
  if (status === 403) {
    void permissionsStore.getState().load();
    return tr("Vous n'avez plus le droit d'encaisser. La commande reste en attente de paiement.");
  }

  const message = tr(
    "Commande #{{p0}} conservee en attente paiement. Relancez carte ou changez le moyen de paiement.",
    { p0: getDisplayOrderNumber(order) },
  );
  const told = apiErrorMessage(error, message);
  if (isMeansRefused(error)) return `${told.replace(/\.$/, "")}. ${message}`;
  // Somebody else has it at a table, or is charging a card: another way to pay would not help either.
  return status === 409 ? told : message;
}

/** The server is silent, and only it can make this sale. What was handed over goes into the drawer all the same. */
function leaveGiven(sale: SentSale, order: Order, payments: PaymentLine[]): void {
  const p = { p0: getDisplayOrderNumber(order) };
  openDrawerFor(order, sale.method, paymentOf(sale));
  tellChange(changeOf(sale));
  leaveUnpaid(
    { ...sale, details: { ...sale.details, payments } },
    order,
    tr("Commande #{{p0}} : le serveur n'a pas répondu, elle reste en attente de paiement.", p),
  );
}

/** The server has the order, and maybe its payment. What was handed over is booked when it answers. */
export async function afterUnbookedPayment(sale: SentSale, order: Order, error: unknown): Promise<void> {
  reportError("ManualOrderPage:confirmPayment", error);
  const { method, details, amounts } = sale;
  const isSilent = mayHaveBeenDone(error);
  if (!offlineBlocker(sale) && ((await isServerGone(error)) || isDoneLater(error))) return recordOfflineSale(sale);

  const given = paymentLinesFor(method, details, amounts.restToPay).filter(({ amount }) => amount > 0);
  const now = isSilent ? order : await fetchOrder(order.id).catch(() => order);

  if (stageOf(now) === "cancelled") {
    giveBackReceived(now, besideCard(given));
    return clearSoldCart(sale);
  }

  if (isSilent && besideCard(given).length > 0) leaveGiven(sale, order, given);
  else leaveUnpaid(sale, order, whyUnpaid(order, error));
}
