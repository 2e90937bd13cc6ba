import { customerTranslate } from "@/customers/i18n";
import type { CustomerOrder } from "@/customers/records";

const DAY_MS = 86_400_000;

export interface CustomerOrderStats {
  averageBasket: number;
  favoriteProduct: string | null;
  daysSinceLastOrder: number | null;
}

export type CustomerOrderState = "paid" | "unpaid" | "refunded" | "cancelled";

/** Null where the server does not say it: the customer may still owe that order. */
export function customerOrderState({ status, paymentStatus }: CustomerOrder): CustomerOrderState | null {
  if (paymentStatus === "REFUNDED") return "refunded";
  if (status === "CANCELLED") return "cancelled";
  if (!paymentStatus) return null;
  return paymentStatus === "SUCCEEDED" ? "paid" : "unpaid";
}

/** Only what was paid and kept says what somebody likes and spends; without a word from the server all of it counts. */
export function computeCustomerOrderStats(all: readonly CustomerOrder[], now: number): CustomerOrderStats {
  const orders = all.filter((order) => (customerOrderState(order) ?? "paid") === "paid");
  const quantities = new Map<string, number>();
  for (const { productName, quantity } of orders.flatMap(({ items = [] }) => items))
    quantities.set(productName, (quantities.get(productName) ?? 0) + quantity);
  let favorite: { name: string | null; quantity: number } = { name: null, quantity: 0 };
  // Of two that are liked as much, the one that was met first.
  for (const [name, quantity] of quantities) if (quantity > favorite.quantity) favorite = { name, quantity };
  const times = orders.map(({ createdAt }) => Date.parse(createdAt)).filter((time) => !Number.isNaN(time));

  return {
    averageBasket:
      orders.length > 0
        ? orders.reduce((sum, { total, refundedAmount = 0 }) => sum + total - refundedAmount, 0) / orders.length
        : 0,
    favoriteProduct: favorite.name,
    daysSinceLastOrder: times.length > 0 ? Math.max(0, Math.floor((now - Math.max(...times)) / DAY_MS)) : null,
  };
}

export function lastVisitText(days: number | null): string {
  if (days === null) return customerTranslate("Jamais commande");
  if (days === 0) return customerTranslate("Aujourd'hui");
  return days === 1 ? customerTranslate("Hier") : customerTranslate("Il y a {{p0}} jours", { p0: days });
}
