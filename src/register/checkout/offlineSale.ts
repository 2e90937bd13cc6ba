import { getTaxContext } from "@/core/business/taxContext";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { toast } from "@/core/notify/notifStore";
import {
  buildOfflinePriceLines,
  getOfflinePaymentBlocker,
  toOfflinePaymentMethod,
} from "@/core/payments/offlineSaleRules";
import { cardAmountToCharge } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { withKitchenWord } from "@/kitchen/spoken/kitchenWord";
import { tellSold } from "@/payments/collect/messages/tellReturn";
import { forgetBookingsOf } from "@/payments/collect/openCollections";
import { normalizeCheckoutPayment } from "@/payments/collect/paymentDetails";
import { findVatCountry, owesNoVat } from "@/pricing/vatCountries";
import { totalsOf } from "../cart/cartTotals";
import { catalogStore } from "../catalog/catalogStore";
import { comboLineTaxes } from "../combos/comboSteps";
import { clearSoldCart } from "./earlier/endedSales";
import { idempotencyKeyFor, orderIdOf } from "./earlier/saleKey";
import { openDrawerFor, printInBackground } from "./finishSale";
import { changeOf, type SentSale } from "./sale";

/** Why the sale cannot be made without the server; nothing when it can. */
export function offlineBlocker({ method, details, amounts, editedOrder, request }: SentSale): string | undefined {
  return getOfflinePaymentBlocker({
    method,
    ...(details ? { details } : {}),
    payload: request,
    cardAmountToCharge: cardAmountToCharge(method, details, amounts.restToPay),
    creditNoteApplied: amounts.creditNoteApplied,
    isEditing: editedOrder !== null,
  });
}

/**
 * Makes the sale while the server is out of reach. It is written down with the key of every earlier attempt, so that
 * the server counts it once whatever it received before.
 */
export function recordOfflineSale(sale: SentSale): void {
  const blocker = offlineBlocker(sale);
  if (blocker) return toast(blocker, "error");

  const { method, details, cart, amounts, request } = sale;
  const payment = normalizeCheckoutPayment({ method, ...(details ? { details } : {}), restToPay: amounts.restToPay });
  const totals = totalsOf(cart);
  const { menuItemById, combos } = catalogStore.getState();
  const { defaultRate } = findVatCountry(getTaxContext().taxCountry ?? undefined);
  const vatRates = [...menuItemById.values()].map(({ vatRate }) => vatRate ?? defaultRate);
  // What was typed in by hand is at the country's usual rate. Whoever writes VAT on a receipt owes it.
  const usualRate = owesNoVat({ vatRates }) ? 0 : defaultRate;
  const priced = buildOfflinePriceLines({
    items: totals.lines,
    formula: totals.formulaResult,
    discountAmount: totals.discountAmount,
    total: totals.total - cart.tip,
    vatRateOf: (productId) => menuItemById.get(productId)?.vatRate ?? usualRate,
  });
  const lines = priced.lines.map((line, index) => {
    const taxParts = comboLineTaxes(cart.items[index] ?? {}, combos);
    return taxParts[0] ? { ...line, taxRate: taxParts[0].rate, taxParts } : line;
  });
  const local = ConnectionStore.getState().addToOfflineQueue(
    { ...request, idempotencyKey: idempotencyKeyFor(request, cart.id) },
    toOfflinePaymentMethod(payment.method),
    payment.details,
    { ...priced, lines },
  );
  // The queue books it now, whatever an earlier page had begun.
  const sent = orderIdOf(request, cart.id);
  if (sent) forgetBookingsOf(sent);
  const order = cart.tip > 0 ? { ...local, tip: cart.tip } : local;
  openDrawerFor(order, method, payment, true);
  printInBackground(order, ({ printOfflineSale }) =>
    printOfflineSale({ order, payment, cartLines: cart.items, kitchenNote: cart.kitchenNote }),
  );
  clearSoldCart(sale);
  const change = changeOf(sale);
  // Whoever has read it once knows it. On a phone all of it covers the categories, where the next sale begins, and with
  // the change, which stays until the next press, the first line of the next order too: such a sale leaves it to the
  // next one.
  const earlier = ConnectionStore.getState().offlineQueue.slice(0, -1);
  const isToldInFull =
    change === 0 && earlier.every(({ paymentDetails, total = 0 }) => (paymentDetails?.cashAmount ?? 0) > total);
  const message = isToldInFull
    ? tr("Vente {{p0}} enregistree hors-ligne : transmise automatiquement au retour du reseau", {
        p0: order.orderNumber,
      })
    : tr("Vente enregistrée");

  tellSold(withKitchenWord(message), change);
}
