import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { onLogout } from "@/core/session/restaurantSession";
import { tr } from "@/i18n";
import { type ChargeOutcome, forgetCharge, lookUpCharge, type OpenCharge, openChargeOf } from "@/payments/terminal/openCharges";
import { payWithTpe } from "@/payments/terminal/payWithTpe";
import { refusedPayment, type TpePaymentResult, transactionOf } from "@/payments/terminal/tpePayment";
import type { CardSale } from "./cardSales";
import { checkoutStore } from "../checkoutStore";

const LOOKUP_INTERVAL_MS = 3000;

let isSetAside = false;
let wake: (() => void) | undefined;

/** Asks at once what became of the charge that nobody knows the end of. */
export const checkUnknownCharge = (): void => wake?.();

/** Leaves the order awaiting its payment. The charge stays on record, and is looked up before any new one. */
export function setAsideUnknownCharge(): void {
  isSetAside = true;
  wake?.();
}

// Whoever signs in next has another cart, and no customer who waits for this answer.
onLogout(setAsideUnknownCharge);

const pause = (): Promise<void> =>
  new Promise((resolve) => {
    const timer = setTimeout(resolve, LOOKUP_INTERVAL_MS);
    wake = () => {
      clearTimeout(timer);
      resolve();
    };
  });

const isSettled = (outcome: ChargeOutcome): outcome is TpePaymentResult | "none" => outcome !== "unknown" && (outcome === "none" || !outcome.success || transactionOf(outcome) !== undefined);

const resultOf = (outcome: TpePaymentResult | "none"): TpePaymentResult => (outcome === "none" ? refusedPayment(tr("Le terminal n'a pas reçu la demande de paiement")) : outcome);

const chargeOf = ({ id, order, cardAmount }: CardSale): OpenCharge => openChargeOf(order.id) ?? { requestId: id, orderId: order.id, amount: Math.round(cardAmount * 100) };

/** Asks once. Nothing as long as nobody knows. */
export async function findCharge(sale: CardSale): Promise<TpePaymentResult | null> {
  if (sale.charged) return sale.charged;
  const charge = chargeOf(sale);
  const outcome = await lookUpCharge(charge);
  if (!isSettled(outcome)) return null;
  forgetCharge(charge.requestId);
  return resultOf(outcome);
}

/** Says that the result is unknown and asks until it is known, or until the cashier sets the order aside (nothing). */
export async function awaitCharge(sale: CardSale): Promise<TpePaymentResult | null> {
  const show = (isChecking: boolean) => checkoutStore.setState({ unknownCharge: { orderNumber: getDisplayOrderNumber(sale.order), amount: sale.cardAmount, isChecking } });
  isSetAside = false;
  try {
    for (;;) {
      show(true);
      const result = await findCharge(sale);
      if (result || isSetAside) return result;
      show(false);
      await pause();
      if (isSetAside) return null;
    }
  } finally {
    wake = undefined;
    checkoutStore.setState({ unknownCharge: null });
  }
}

/** Charges the card part of a sale, once. Nothing when the cashier set the order aside before the result was known. */
export async function chargeCard(sale: CardSale): Promise<TpePaymentResult | null> {
  const { id, order, cardAmount } = sale;
  try {
    const result = await payWithTpe({ orderId: order.id, orderNumber: orderNumberText(order), amount: Math.round(cardAmount * 100), requestId: id });
    if (!openChargeOf(order.id)) return result;
  } catch (error) {
    reportError("ManualOrderPage:cardPayment", error);
    if (!openChargeOf(order.id)) return refusedPayment(apiErrorMessage(error, tr("Paiement refuse")));
  }
  return awaitCharge(sale);
}
