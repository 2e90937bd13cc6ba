import { orderNumberText } from "@/core/business/displayOrderNumber";
import { thankOnDisplay } from "@/core/display/cartDisplay";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { type LoyaltyResult, withLoyaltyBalance } from "@/core/payments/loyaltyResult";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import type { PaidBooking } from "@/payments/collect/collection";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { type CheckoutPayment, normalizeCheckoutPayment } from "@/payments/collect/paymentDetails";
import { retryPrint } from "@/printing/service/printResult";
import { CartStore } from "../cart/CartStore";
import { loadedPrintRun, loadPrintRun } from "../lazyParts";
import type { Sale } from "./sale";

/** The payment as the server takes it: a credit note and a meal voucher's complement are legs of it. */
export const paymentOf = ({ method, details, cart, amounts }: Sale): CheckoutPayment =>
  normalizeCheckoutPayment({
    method,
    ...(details ? { details } : {}),
    creditNote:
      cart.creditNote && amounts.creditNoteApplied > 0
        ? { code: cart.creditNote.code, applied: amounts.creditNoteApplied }
        : null,
    restToPay: amounts.restToPay,
  });

/** The customer sees what the purchase did for their card, unless the next one is being rung up already. */
export function showLoyaltyResultOnDisplay(result?: LoyaltyResult | null): void {
  const loyaltyMessage = formatLoyaltyResult(result);
  if (loyaltyMessage && CartStore.getState().items.length === 0) thankOnDisplay(loyaltyMessage);
}

/** Opens the drawer while the sale goes on. */
export function openDrawerFor(order: Order, chosenMethod: string, payment: CheckoutPayment, isOffline = false): void {
  const means = chosenMethod === "MIXED" ? tr("mixte avec especes") : "especes";
  openDrawerForCash({
    ...payment,
    orderId: order.id,
    reason: `Paiement ${means} ${isOffline ? "hors-ligne" : "commande"} ${orderNumberText(order)}`,
    context: isOffline ? "ManualOrderPage:openCashDrawerOffline" : "ManualOrderPage:openCashDrawer",
    isQuiet: isOffline,
  });
}

const paidButNotPrinted = (p0: string): string =>
  tr("Paiement encaisse, mais impression non declenchee — {{p0}}. Reimprimez depuis l'historique.", { p0 });

/** Prints while the next sale begins. The print service is only fetched by tills that get here. */
export function printInBackground(
  order: Order,
  print: (service: Awaited<ReturnType<typeof loadPrintRun>>) => Promise<void>,
  failureText = paidButNotPrinted,
): void {
  const ready = loadedPrintRun();
  // At once where possible: the kitchen's ticket is then written down before the sale leaves the cart, and outlives a
  // reload.
  void (ready ? print(ready) : retryPrint(loadPrintRun).then(print)).catch((error: unknown) => {
    reportError("ManualOrderPage:printSetup", error);
    toast(failureText(`#${orderNumberText(order)} : ${printerErrorMessage(error)}`), "error");
  });
}

/** What follows a payment that the server has booked: the prints, and the drawer while the customer stands there. */
export function finishPaidSale(
  { method, cart }: Sale,
  { paid, loyalty, taken, ...booked }: PaidBooking,
  { isCustomerHere = true, isInKitchen }: { isCustomerHere?: boolean; isInKitchen: boolean },
): void {
  const withLoyalty = withLoyaltyBalance(paid, loyalty);
  const order = !withLoyalty.tip && cart.tip > 0 ? { ...withLoyalty, tip: cart.tip } : withLoyalty;
  const payment: CheckoutPayment = { method: booked.method, ...(booked.details ? { details: booked.details } : {}) };
  if (isCustomerHere) openDrawerFor(order, method, payment);
  printInBackground(order, ({ printPaidSale }) =>
    printPaidSale({
      order,
      payment,
      cartLines: cart.items,
      kitchenNote: cart.kitchenNote,
      loyalty: cart.loyalty,
      isInKitchen,
      isUnread: taken === "here, unread",
    }),
  );
}
