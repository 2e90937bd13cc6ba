import { orderNumberText } from "@/core/business/displayOrderNumber";
import { askAdditions, getClient } from "@/core/http/client";
import { mayHaveBeenDone } from "@/core/http/failures";
import { asRecord } from "@/core/lib/json";
import { getCurrency, tr } from "@/i18n";
import { sumupPaymentSwitch } from "../../terminal/sumupSwitch";
import { fetchSumupSwitchConfig, getTpeConfig } from "../../terminal/tpeConfig";
import {
  parseTpePayment,
  refusedPayment,
  type TpePaymentRequest,
  type TpePaymentResult,
  transactionOf,
} from "../../terminal/tpePayment";
import { type Collection, numbersOf } from "../collection";
import { forgetOpen, type OpenCharge, rememberOpen } from "../openCollections";

/** A customer looks for the card, types the code wrong, tries again. */
export const TPE_PAYMENT_TIMEOUT_MS = 120_000;

/** "Success" without a transaction cannot be believed, nor counted as refused: the card may have been charged. */
export const isKnown = (result: TpePaymentResult): boolean =>
  !result.isUnknown && (!result.success || transactionOf(result) !== undefined);

/**
 * What became of a charge; nothing as long as nobody can say. Never fails. A request that the server has not received
 * by now is void from then on.
 */
export async function lookUpCharge(charge: OpenCharge): Promise<TpePaymentResult | null> {
  if (charge.step === "charged") return charge.result;
  if (charge.isInApp) return null;

  try {
    if (!(await askAdditions())) return null;

    const { data } = await getClient().post<unknown>(`/api/admin/tpe/payment/${encodeURIComponent(charge.id)}/lookup`, {
      orderId: charge.payments[0]?.order.id,
    });
    const { state, result } = asRecord(asRecord(data).data);
    if (state === "NONE") return refusedPayment(tr("Le terminal n'a pas reçu la demande de paiement"));

    const found = state === "DONE" ? parseTpePayment(result) : null;
    return found && isKnown(found) ? found : null;
  } catch {
    return null;
  }
}

async function chargeThroughServer({ requestId, ...request }: TpePaymentRequest): Promise<TpePaymentResult> {
  const body = { ...request, currency: getCurrency(), ours: { requestId } };
  const { data } = await getClient().post<unknown>("/api/admin/tpe/payment", body, { timeout: TPE_PAYMENT_TIMEOUT_MS });
  return parseTpePayment(asRecord(data).data);
}

interface Terminal {
  isInApp?: true;
  pay: (request: TpePaymentRequest) => Promise<TpePaymentResult>;
}

async function findTerminal(): Promise<Terminal> {
  const config = await getTpeConfig().catch(() => null);
  if (config?.provider !== "sumup" || config.sumupMode !== "android_payment_switch")
    return { pay: chargeThroughServer };
  if (!config.hasSumupAffiliateKey) return { pay: async () => refusedPayment("Affiliate Key SumUp manquante") };

  const app = await fetchSumupSwitchConfig();
  return { isInApp: true, pay: (request) => sumupPaymentSwitch(request, app) };
}

/**
 * Charges the card part of a collection on the restaurant's terminal. A call without an answer may have charged it:
 * then the payment is looked up, and as long as nobody knows, it stays among the open ones.
 */
export async function payWithTpe(collection: Collection): Promise<TpePaymentResult> {
  const { id, payments, cardAmount } = collection;
  const charge: OpenCharge = { ...collection, step: "charging" };
  // Before the terminal is asked: a reload in the middle must not forget that a card may have been charged.
  rememberOpen(charge);

  const settled = (result: TpePaymentResult) => {
    // What the card paid for must be booked, whatever happens to this page before.
    if (transactionOf(result)) rememberOpen({ ...collection, step: "charged", result });
    else if (isKnown(result)) forgetOpen(id);
    return result;
  };

  const forgetAndFail = (error: unknown) => {
    forgetOpen(id);
    throw error;
  };

  const { pay, isInApp } = await findTerminal().catch(forgetAndFail);

  if (isInApp) {
    charge.isInApp = isInApp;
    rememberOpen(charge);
  }

  try {
    const result = await pay({
      orderId: payments[0]?.order.id ?? "",
      orderNumber: numbersOf(collection, orderNumberText),
      amount: Math.round(cardAmount * 100),
      requestId: id,
      ...(payments.every(({ balance }) => balance !== undefined) ? { isAdjustment: true } : {}),
    });

    return settled(isKnown(result) ? result : ((await lookUpCharge(charge)) ?? result));
  } catch (error) {
    const found = mayHaveBeenDone(error) ? await lookUpCharge(charge) : forgetAndFail(error);
    if (!found) throw error;
    return settled(found);
  }
}
