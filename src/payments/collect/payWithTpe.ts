import { getClient } from "@/core/http/client";
import { mayHaveBeenDone } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { formatMoney, getCurrency, tr } from "@/i18n";
import { sumupPaymentSwitch } from "../terminal/sumupSwitch";
import { fetchSumupSwitchConfig, getTpeConfig } from "../terminal/tpeConfig";
import {
  parseTpePayment,
  refusedPayment,
  type TpePaymentRequest,
  type TpePaymentResult,
  transactionOf,
} from "../terminal/tpePayment";
import {
  forgetCharge,
  lookUpCharge,
  openChargeById,
  type OpenCharge,
  openChargeOf,
  rememberCharge,
} from "./openCharges";

/** A customer looks for the card, types the code wrong, tries again. */
export const TPE_PAYMENT_TIMEOUT_MS = 120_000;

/** What is known of an earlier charge of the same order; nothing when a new one may start. */
async function settleEarlier(earlier: OpenCharge, request: TpePaymentRequest): Promise<TpePaymentResult | undefined> {
  const outcome = await lookUpCharge(earlier);
  const p0 = formatMoney(earlier.amount / 100);
  const missing = (request.amount - earlier.amount) / 100;
  // Somebody added a dish since: at the counter all of it would be booked as paid.
  const withRest = (text: string) =>
    missing > 0
      ? `${text}. ${tr("La commande coûte maintenant {{p0}} de plus : prenez-les d'abord au client.", { p0: formatMoney(missing) })}`
      : text;

  if (outcome === "unknown") {
    throw new Error(
      earlier.isInApp
        ? withRest(
            tr(
              "Paiement carte de {{p0}} au résultat inconnu : vérifiez-le dans l'application de paiement, puis encaissez en paiement comptoir",
              { p0 },
            ),
          )
        : tr("Paiement carte de {{p0}} au résultat inconnu : vérifiez le terminal avant de relancer la carte", { p0 }),
    );
  }

  const transaction = outcome === "none" ? undefined : transactionOf(outcome);

  if (transaction && earlier.collection) {
    throw new Error(
      withRest(
        tr(
          "La carte a déjà été débitée de {{p0}} pour cette commande (transaction {{p1}}) : encaissez-la en paiement comptoir, ou remboursez depuis le TPE",
          { p0, p1: transaction },
        ),
      ),
    );
  }

  forgetCharge(earlier.requestId);
  return outcome !== "none" && transaction && earlier.amount === request.amount ? outcome : undefined;
}

/** "Success" without a transaction cannot be believed, nor counted as refused: the card may have been charged. */
export const isKnown = (result: TpePaymentResult): boolean =>
  !result.isUnknown && (!result.success || transactionOf(result) !== undefined);

async function chargeThroughServer(request: TpePaymentRequest, requestId: string): Promise<TpePaymentResult> {
  const body = { ...request, requestId, currency: request.currency ?? getCurrency() };
  const { data } = await getClient().post<unknown>("/api/admin/tpe/payment", body, { timeout: TPE_PAYMENT_TIMEOUT_MS });
  return parseTpePayment(asRecord(data).data);
}

/**
 * Charges a card on the restaurant's terminal. A call without an answer may have charged it: then the payment is
 * looked up, and as long as nobody knows, `openChargeOf(orderId)` holds it and no second charge of the order starts.
 * Whoever sells goes through `collect`, which also books what the card paid.
 */
export async function payWithTpe(request: TpePaymentRequest): Promise<TpePaymentResult> {
  const requestId = request.requestId ?? uuid();
  const own = openChargeById(requestId);
  const earlier = own ? undefined : openChargeOf(request.orderId);
  const known = earlier && (await settleEarlier(earlier, request));
  if (known) return known;

  const config = await getTpeConfig().catch(() => null);
  const isInApp = config?.provider === "sumup" && config.sumupMode === "android_payment_switch";
  if (isInApp && !config.hasSumupAffiliateKey) return refusedPayment("Affiliate Key SumUp manquante");

  // Before the charge is written down: without this answer nothing was asked of any terminal.
  const paymentApp = isInApp ? await fetchSumupSwitchConfig() : undefined;

  const open: OpenCharge = {
    orderIds: [request.orderId],
    ...own,
    requestId,
    amount: request.amount,
    ...(isInApp ? { isInApp } : {}),
  };

  rememberCharge(open);

  const settled = (result: TpePaymentResult) => {
    // What the card paid for must be booked, whatever happens to this page before.
    if (open.collection && transactionOf(result)) rememberCharge({ ...open, result });
    else if (isKnown(result)) forgetCharge(requestId);
    return result;
  };

  try {
    const result = await (paymentApp
      ? sumupPaymentSwitch(request, paymentApp)
      : chargeThroughServer(request, requestId));

    if (isKnown(result)) return settled(result);
    const found = await lookUpCharge(open);
    return typeof found === "string" ? result : settled(found);
  } catch (error) {
    if (!mayHaveBeenDone(error)) {
      forgetCharge(requestId);
      throw error;
    }

    const outcome = await lookUpCharge(open);
    if (outcome === "unknown") throw error;

    return settled(
      outcome === "none" ? refusedPayment(tr("Le terminal n'a pas reçu la demande de paiement")) : outcome,
    );
  }
}
