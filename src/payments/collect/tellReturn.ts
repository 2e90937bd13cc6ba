import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";

/** More was paid in advance than the order came to: the drawer opens, and the customer gets the rest. `order`: as it was paid. */
export function tellReturn(order: Order): void {
  const { toReturn } = owedFor(order);
  if (toReturn > 0) toast(tr("{{p0}} à rendre en espèces", { p0: formatMoney(toReturn) }), "warning");
}
