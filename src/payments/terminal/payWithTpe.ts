import { getClient } from "@/core/http/client";
import { mayHaveBeenDone } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { formatMoney, getCurrency, tr } from "@/i18n";
import { forgetCharge, lookUpCharge, type OpenCharge, openChargeOf, rememberCharge } from "./openCharges";
import { sumupPaymentSwitch } from "./sumupSwitch";
import { fetchSumupSwitchConfig, getTpeConfig } from "./tpeConfig";
import { parseTpePayment, refusedPayment, type TpePaymentRequest, type TpePaymentResult, transactionOf } from "./tpePayment";

/** A customer looks for the card, types the code wrong, tries again. */
export const TPE_PAYMENT_TIMEOUT_MS = 120_000;

/** What is known of an earlier charge of the same order; nothing when a new one may start. */
async function settleEarlier(earlier: OpenCharge, request: TpePaymentRequest): Promise<TpePaymentResult | undefined> {
  const outcome = await lookUpCharge(earlier);
  if (outcome === "unknown") {
    const p0 = formatMoney(earlier.amount / 100);
    throw new Error(
      earlier.isInApp
        ? tr("Paiement carte de {{p0}} au résultat inconnu : vérifiez-le dans l'application de paiement, puis encaissez en paiement comptoir", { p0 })
        : tr("Paiement carte de {{p0}} au résultat inconnu : vérifiez le terminal avant de relancer la carte", { p0 }),
    );
  }
  forgetCharge(earlier.requestId);
  return outcome !== "none" && transactionOf(outcome) && earlier.amount === request.amount ? outcome : undefined;
}

async function chargeThroughServer(request: TpePaymentRequest, requestId: string): Promise<TpePaymentResult> {
  const body = { ...request, requestId, currency: request.currency ?? getCurrency() };
  const { data } = await getClient().post<unknown>("/api/admin/tpe/payment", body, { timeout: TPE_PAYMENT_TIMEOUT_MS });
  return parseTpePayment(asRecord(data).data);
}

/**
 * Charges a card on the restaurant's terminal. A call without an answer may have charged it: then the payment is
 * looked up, and as long as nobody knows, `openChargeOf(orderId)` holds it and no second charge of the order starts.
 */
export async function payWithTpe(request: TpePaymentRequest): Promise<TpePaymentResult> {
  const earlier = openChargeOf(request.orderId);
  const known = earlier && (await settleEarlier(earlier, request));
  if (known) return known;

  const config = await getTpeConfig().catch(() => null);
  const isInApp = config?.provider === "sumup" && config.sumupMode === "android_payment_switch";
  if (isInApp && !config.hasSumupAffiliateKey) return refusedPayment("Affiliate Key SumUp manquante");

  // Before the charge is written down: without this answer nothing was asked of any terminal.
  const paymentApp = isInApp ? await fetchSumupSwitchConfig() : undefined;

  const open: OpenCharge = { requestId: request.requestId ?? uuid(), orderId: request.orderId, amount: request.amount, ...(isInApp ? { isInApp } : {}) };
  rememberCharge(open);
  const settled = (result: TpePaymentResult) => {
    if (!result.isUnknown && (!result.success || transactionOf(result))) forgetCharge(open.requestId);
    return result;
  };
  try {
    const result = settled(await (paymentApp ? sumupPaymentSwitch(request, paymentApp) : chargeThroughServer(request, open.requestId)));
    if (openChargeOf(request.orderId)?.requestId !== open.requestId) return result;
    const found = await lookUpCharge(open);
    return typeof found === "string" ? result : settled(found);
  } catch (error) {
    if (!mayHaveBeenDone(error)) {
      forgetCharge(open.requestId);
      throw error;
    }
    const outcome = await lookUpCharge(open);
    if (outcome === "unknown") throw error;
    return settled(outcome === "none" ? refusedPayment(tr("Le terminal n'a pas reçu la demande de paiement")) : outcome);
  }
}
