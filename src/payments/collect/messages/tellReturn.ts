import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";

const TOPIC = "change";

/**
 * Says what a customer gets back, to be called where the drawer opens: the pad that showed it has gone by then. It
 * stays while a hand counts the coins. The next table's cash may be counted by then, so the message has its `table`.
 */
export function tellChange(change: number, table?: string): void {
  const text = tr("{{p0}} à rendre en espèces", { p0: formatMoney(change) });
  if (change > 0) toast(table ? `${text} (${table})` : text, "info", { topic: TOPIC, untilPressed: true });
  // What the customer before got back must not be taken for this one's.
  else notifStore.getState().settleNotif(TOPIC);
}

/**
 * Ends a sale in one message, which begins with the change: on a phone a second one would cover what the next
 * customer's order begins with.
 */
export function tellSold(message: string, change: number): void {
  const text = change > 0 ? `${tr("{{p0}} à rendre", { p0: formatMoney(change) })} · ${message}` : message;
  toast(text, "success", { topic: TOPIC, untilPressed: change > 0 });
}

/** Says the same where more was paid in advance than the order costs. `order` is the one of before the payment. */
export function tellReturn(order: Order): void {
  const { toReturn } = owedFor(order);
  if (toReturn > 0) tellChange(toReturn);
}
