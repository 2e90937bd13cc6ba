import { frenchAmount } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { currencySymbol, tr } from "@/i18n";

const URGENT_MINUTES = 5;
const CRITICAL_MINUTES = 10;

export const minutesSince = (moment: string, now: Date): number =>
  Math.floor((now.getTime() - Date.parse(moment)) / 60_000);

/** Nothing in the first minute. */
export function formatElapsedMinutes(minutes: number): string | undefined {
  if (minutes < 1) return undefined;
  if (minutes < 60) return `${minutes}min`;
  return `${Math.floor(minutes / 60)}h${minutes % 60 || ""}`;
}

/** How long a customer has been waiting to pay. */
export function paymentUrgency(
  status: Order["status"],
  minutes: number,
): { isAwaitingPayment: boolean; isUrgent: boolean; isCritical: boolean } {
  const isAwaitingPayment = status === "AWAITING_PAYMENT";

  return {
    isAwaitingPayment,
    isUrgent: isAwaitingPayment && minutes >= URGENT_MINUTES,
    isCritical: isAwaitingPayment && minutes >= CRITICAL_MINUTES,
  };
}

export const formatBoardAmount = (amount: number): string => `${frenchAmount(amount)}\u00a0${currencySymbol()}`;

export const moreItemsLabel = (count: number): string | undefined =>
  count > 0 ? tr("+{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" }) : undefined;
