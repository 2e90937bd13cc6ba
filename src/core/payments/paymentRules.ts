import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord, asText } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { readablePrinterText } from "@/core/platform/printerText";
import { currencySymbol, formatMoney, tr } from "@/i18n";
import type { CheckoutMethod, PaymentDetails } from "./paymentDetails";

/** What these rules read of the card terminal's state. */
export interface TerminalStatus {
  /** "manual": the amount is typed on a terminal that the till does not drive. */
  provider: string;
  connected: boolean;
  message?: string | null;
}

export const isTpeConnected = (status?: TerminalStatus | null): boolean =>
  Boolean(status && status.provider !== "manual" && status.connected);

export function tpeUnavailableMessage(status?: TerminalStatus | null): string {
  if (status?.provider === "manual")
    return tr("TPE integre non configure. Utilisez TPE externe ou configurez un terminal.");
  return `${tr("TPE indisponible")}${status?.message ? ` : ${status.message}` : ""}`;
}

const cardParts = (details?: PaymentDetails) => (details?.payments ?? []).filter((part) => part.method === "CARD");

/** What the card terminal must take of this payment. */
export function cardAmountToCharge(method: CheckoutMethod, details: PaymentDetails | undefined, total: number): number {
  if (method === "CARD") return total;
  if (method === "MIXED") return round2(cardParts(details).reduce((sum, part) => sum + part.amount, 0));
  if (method === "MEAL_VOUCHER" && details?.complementMethod === "CARD") return round2(details.cardAmount ?? 0);
  return 0;
}

export function mixedCardRuleError(method: CheckoutMethod, details?: PaymentDetails): string | undefined {
  if (method !== "MIXED" || cardParts(details).length <= 1) return undefined;

  return tr(
    "Une seule part carte par encaissement : regroupez les parts carte ou encaissez chaque carte en TPE autonome (paiement comptoir)",
  );
}

export type ServerTotalCheck = { ok: true } | TotalMismatch;
export interface TotalMismatch {
  ok: false;
  localTotal: number;
  serverTotal: number;
}

/** Both totals are compared in cents: 10.01 − 10.00 is a little more than 0.01 in floating point. */
export function checkServerTotal({
  localTotal,
  serverTotal,
}: {
  localTotal: number;
  serverTotal: number;
}): ServerTotalCheck {
  return Math.abs(Math.round(localTotal * 100) - Math.round(serverTotal * 100)) <= 1
    ? { ok: true }
    : { ok: false, localTotal, serverTotal };
}

export const totalMismatchMessage = (
  orderNumber: string | number,
  { localTotal, serverTotal }: Pick<TotalMismatch, "localTotal" | "serverTotal">,
): string =>
  tr(
    "Total recalcule par le serveur : {{p0}} {{p1}} au lieu de {{p2}} {{p3}} affiches. Rien n'a ete encaisse. Commande #{{p4}} conservee en attente de paiement : encaissez-la depuis la liste des commandes.",
    {
      p0: serverTotal.toFixed(2),
      p1: currencySymbol(),
      p2: localTotal.toFixed(2),
      p3: currencySymbol(),
      p4: orderNumber,
    },
  );

/** For an order that exists, also when its guests have paid a part elsewhere since. */
export const amountChangedText = (): string =>
  tr("Le montant de cette commande a changé entre-temps : rien n'a été encaissé.");

/** The same before there is an order: the cart has the new prices. */
export const totalChangedMessage = ({
  localTotal,
  serverTotal,
}: Pick<TotalMismatch, "localTotal" | "serverTotal">): string =>
  tr(
    "Le total est maintenant de {{p0}} au lieu de {{p1}}. Rien n'a été encaissé : annoncez-le au client, puis encaissez.",
    { p0: formatMoney(serverTotal), p1: formatMoney(localTotal) },
  );

function isRefusal(error: unknown, code: string): boolean {
  const { status, body } = failedAnswer(error);
  return status === 400 && body.code === code;
}

/** The server holds the order as paid already: reload it rather than pay again. */
export const isOrderAlreadyConfirmed = (error: unknown): boolean => isRefusal(error, "ORDER_ALREADY_CONFIRMED");
/** The server cannot confirm yet: wait and try again. */
export const isOrderNotReady = (error: unknown): boolean => isRefusal(error, "ORDER_NOT_READY");

/**
 * What the customer pays with is not worth it: a credit note that another till has taken meanwhile, too much in
 * vouchers. Asking again changes nothing.
 */
export const isMeansRefused = (error: unknown): boolean =>
  ["CREDIT_NOTE_INVALID", "CREDIT_NOTE_TOO_SMALL", "MEAL_VOUCHER_CAP"].some((code) => isRefusal(error, code));

export function orderErrorMessage(error: unknown): string {
  return (
    asText(failedAnswer(error).body.error) ||
    apiErrorMessage(error, tr("Erreur lors de la commande, veuillez reessayer"))
  );
}

export const printerErrorMessage = (error: unknown): string =>
  readablePrinterText(
    (error instanceof Error && error.message) ||
      asText(asRecord(error).error) ||
      asText(asRecord(error).message) ||
      tr("verifiez l imprimante configuree"),
  );
