import { orderNumberText } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { GivenBack } from "@/core/orders/orderService";
import { formatMoney, tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";

const TEXTS: Readonly<Record<string, (amount: string) => string>> = {
  CASH: (p0) => tr("{{p0}} à rendre en espèces", { p0 }),
  CARD: (p0) => tr("{{p0}} à rendre sur la carte depuis le TPE", { p0 }),
  COUNTER: (p0) => tr("{{p0}} à rendre depuis le TPE externe", { p0 }),
  MEAL_VOUCHER: (p0) => tr("{{p0}} à rendre en titres-restaurant", { p0 }),
  CREDIT_NOTE: (p0) => tr("{{p0}} remis sur l'avoir du client", { p0 }),
};

/** A refund is written down by the till and given by people: says by whom and how, and opens the drawer for cash. */
export function tellRefund(order: Order, returned: readonly GivenBack[]): void {
  const text = returned.map(({ method, amount }) => (TEXTS[method] ?? TEXTS.COUNTER)?.(formatMoney(amount))).join(" · ");
  const isOnTerminal = returned.some(({ method }) => method === "CARD" || method === "COUNTER");
  // It had cost nothing.
  if (!text) return toast(tr("Commande annulée"), "info");
  // Nobody has given that money yet: the message stays until somebody closes it.
  toast(text, isOnTerminal ? "warning" : "success", isOnTerminal ? { about: `refund:${order.id}` } : undefined);
  if (returned.some(({ method }) => method === "CASH")) {
    openDrawerForCash({ method: "CASH", orderId: order.id, reason: `Remboursement commande ${orderNumberText(order)}`, context: "orderRefund:openCashDrawer" });
  }
}
