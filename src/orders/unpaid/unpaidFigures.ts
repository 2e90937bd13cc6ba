import { readDecimal, round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";

const DAY_MS = 86_400_000;

export const customerCount = (orders: readonly Order[]): number =>
  new Set(orders.map(({ customerId, customerName, id }) => customerId || customerName || id)).size;

/** A deposit always leaves a cent to pay: the whole amount is a payment. */
export const maxDepositFor = (due: number): number => Math.max(0, round2(due - 0.01));

export function parseDepositAmount(text: string): number | undefined {
  const amount = readDecimal(text);
  return Number.isFinite(amount) && amount > 0 ? round2(amount) : undefined;
}

export function formatDaysAgo(moment: string, now = new Date()): string {
  const days = Math.floor((now.getTime() - Date.parse(moment)) / DAY_MS);
  if (days <= 0) return tr("Aujourd’hui");
  return days === 1 ? tr("Hier") : tr("Il y a {{p0}} jours", { p0: days });
}
