import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";

/**
 * Says what the customer gets back in cash when more was paid in advance than the order costs. `order` is the one of
 * before the payment: afterwards it owes nothing either way.
 */
export function tellReturn(order: Order): void {
  const { toReturn } = owedFor(order);
  if (toReturn > 0) toast(tr("{{p0}} à rendre en espèces", { p0: formatMoney(toReturn) }), "warning");
}
