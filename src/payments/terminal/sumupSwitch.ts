import { nativePlugin, requireNativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";
import { getCurrency, tr } from "@/i18n";
import { refusedPayment, type TpePaymentRequest, type TpePaymentResult } from "./tpePayment";

/** Under which id the payment app knows this one, unless the restaurant has an id of its own. */
export const APP_ID: string = import.meta.env.VITE_APP_ID ?? "app.varno.till";

export async function isSumupAvailable(): Promise<boolean> {
  const plugin = nativePlugin("KeloTpe");
  return plugin ? (await plugin.sumupAvailable()).available : false;
}

/** Hands the payment over to the SumUp app of the tablet, and reads its outcome back. */
export async function sumupPaymentSwitch(
  request: TpePaymentRequest,
  { affiliateKey, appId }: { affiliateKey: string; appId: string },
): Promise<TpePaymentResult> {
  if (!isNativePlatform()) return refusedPayment(tr("SumUp Bluetooth disponible uniquement sur tablette Android"));
  if (!(await isSumupAvailable())) return refusedPayment(tr("Application SumUp introuvable sur cette tablette"));

  const answer = await requireNativePlugin("KeloTpe").sumupPaymentSwitch({
    amountCents: request.amount,
    currency: request.currency ?? getCurrency(),
    affiliateKey,
    appId: appId || APP_ID,
    title: tr("Commande {{p0}}", { p0: request.orderNumber }),
    foreignTransactionId: request.orderId,
  });
  const { transactionId, providerPaymentId, cardBrand, cardLast4 } = answer;
  const success = answer.success && Boolean(transactionId);
  const problem = answer.success
    ? tr("Retour SumUp sans code de transaction : vérifiez le paiement dans l’app SumUp")
    : answer.errorMessage || `SumUp: statut ${answer.status || "refuse"}`;

  return {
    success,
    transactionId: transactionId || null,
    providerPaymentId: providerPaymentId ?? null,
    ...(cardBrand ? { cardBrand } : {}),
    ...(cardLast4 ? { cardLast4 } : {}),
    ...(success ? {} : { errorMessage: problem }),
    // The app says that the card was charged: without its code nobody may take that for a refusal.
    ...(answer.success && !success ? { isUnknown: true } : {}),
  };
}
