import { formatMoney, tr } from "@/i18n";
import { besideCard } from "@/payments/collect/besideCard";
import { keepReceivedParts } from "@/payments/collect/receivedParts";
import { sumOf } from "@/payments/split/splitPayment";
import type { Sale } from "./sale";

/**
 * Adds to the message of a card that was refused what other guests have paid of the same bill: the next payment asks
 * for all of it. Where an order is left to be paid later, the till keeps them for it.
 */
export function withReceivedParts(message: string, { details }: Pick<Sale, "details">, orderId?: string): string {
  if (orderId && details?.payments) keepReceivedParts(orderId, details.payments);
  const received = sumOf(besideCard(details?.payments));

  return received > 0
    ? `${message} ${tr("{{p0}} déjà reçus pour cette commande : comptez-les dans le nouveau paiement.", { p0: formatMoney(received) })}`
    : message;
}
