import { apiErrorMessage } from "@/core/http/serverMessages";
import { isSameAmount } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay, owedFor } from "@/core/orders/owedFor";
import { fetchOrder } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { amountChangedText, isOrderAlreadyConfirmed } from "@/core/payments/paymentRules";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { besideDeposit } from "@/payments/credits/besideDeposit";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { sumOf } from "@/payments/split/splitPayment";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { followRefusal, ordersStore } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";
import { takeMoney } from "./collectOrder";

/** The order no longer costs what the person saw. */
class AmountChanged extends Error {
  constructor() {
    super(amountChangedText());
  }
}

/** Our back end refuses another sum than the one on the screen. A plain server would book it, so the till compares. */
async function openAsShown(shown: Order): Promise<Order> {
  const expected = amountToPay(shown);
  const { order: answered } = await startCounterPayment(shown.id, { expected });
  // This answer need not repeat the tip. The order itself does, unless a colleague has taken it off.
  const opened = shown.tip && !answered.tip ? await fetchOrder(shown.id) : answered;
  const order = await withDueAndPlace(opened);
  // Its guests may have paid a part at their table since.
  if (!order.due?.payAt && isSameAmount(amountToPay(order), expected)) return order;

  ordersStore.getState().onOrderUpdated(opened);
  throw new AmountChanged();
}

/** Nothing where it is paid already. */
const openUnlessPaid = (shown: Order): Promise<Order | undefined> =>
  openAsShown(shown).catch((error: unknown) => {
    // Maybe by this till, and only the answer was lost: its booking, made again, says so, and then comes what follows
    // the money.
    if (isOrderAlreadyConfirmed(error)) return undefined;
    throw error;
  });

/**
 * Collects an order that was left unpaid, with the `others` of its table where guests pay all at once, in cash or at
 * the counter. One that was handed over to be paid later had its kitchen ticket then; a sale that stopped at its
 * payment has none yet.
 */
export async function collectUnpaidOrder(
  shown: Order,
  method: CheckoutMethod,
  details?: PaymentDetails,
  others: readonly Order[] = [],
): Promise<void> {
  if (trainingGuard()) return;

  try {
    const [opened, ...rest] = await Promise.all([
      openUnlessPaid(shown),
      ...others.map(async (other) => (await openUnlessPaid(other)) ?? other),
    ]);
    const { status, paymentDeferred } = opened ?? shown;
    const printKitchen =
      (status === "PENDING" || status === "AWAITING_PAYMENT") && !paymentDeferred && others.length === 0;

    // A payment beside a deposit names no sums, which the server could compare.
    if (opened && details?.payments && owedFor(opened).deposit > 0 && sumOf(details.payments) !== owedFor(opened).left)
      throw new AmountChanged();

    // Where somebody else has paid it, nothing of what was received here stands on the order.
    const given = { order: opened ?? shown, method, details };
    const payment = opened ? await besideDeposit(given) : given;
    // What stands on it by now is asked for no more, whatever becomes of the rest.
    if (opened && payment.order !== opened) ordersStore.getState().onOrderUpdated(payment.order);
    await takeMoney(payment.order, payment.method, payment.details, { printKitchen }, rest);
  } catch (error) {
    followRefusal(error);
    throw error;
  }
}

function failureText(order: Order, error: unknown): string {
  const { tableName } = tableOfOrder(order);
  const reason =
    error instanceof AmountChanged
      ? error.message
      : apiErrorMessage(error, tr("Encaissement impossible : réessaie ou vérifie la commande"));

  // The panel of the next table may be open by then.
  return tableName ? `${reason} (${tableLabel(tableName)})` : reason;
}

/**
 * What every list does once a way to pay is pressed: each order is paid once at a time, and others meanwhile. True when
 * it is paid; why it is not was told.
 */
export async function takePayment(...payment: Parameters<typeof collectUnpaidOrder>): Promise<boolean> {
  const [order] = payment;

  const isPaid = await onlyOnce(order.id, () =>
    collectUnpaidOrder(...payment).then(
      () => true,
      (error: unknown) => toast(failureText(order, error), "error"),
    ),
  );

  return isPaid === true;
}
