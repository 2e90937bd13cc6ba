import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { wait } from "@/core/lib/wait";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { isUnpaid } from "@/core/orders/orderActs";
import { fetchOrder } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import { followedOrder } from "@/tables/rules/orderLines";
import { isTableChanging } from "@/tables/server/lineChange";
import { ownDiscount } from "@/tables/server/tableDiscount";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";
import { labelOfTable } from "@/tables/tableName";

/**
 * The server announces this till's own changes too, often before it answers them. So a table is only compared once
 * nobody has touched it for this long.
 */
const QUIET_MS = 1000;
const MOST_LOOKS = 30;

const looking = new Set<string>();

/**
 * What changes no dish of the order: the time of one has come, or somebody has called for it; another till has given a
 * discount.
 */
function followTerms(order: Order): void {
  const { endKeptBack, noteDiscountElsewhere } = tableStore.getState();
  for (const { id, isHeld } of order.items) if (!isHeld) endKeptBack(id);
  const session = sessionOfOrder(order.id);
  if (session && !knowsAdditions()) noteDiscountElsewhere(order.id, ownDiscount(order, session));
}

/** Takes over what others have changed on an order that a table here has, from an answer of just now. */
export function followTableOrder(order: Order): void {
  const session = sessionOfOrder(order.id);
  if (!session || isTableChanging(session.tableId) || !isUnpaid(order)) return;

  followTerms(order);
  const tableId = tableStore.getState().followOrder(order);
  if (tableId)
    toast(tr("{{p0}} : commande modifiée depuis une autre caisse", { p0: labelOfTable(tableId) }), "info", {
      link: `/tables/${tableId}`,
    });
}

/** An order was changed, here or elsewhere. */
export async function onTableOrderChanged(order: Order): Promise<void> {
  const { id } = order;
  followTerms(order);
  const session = sessionOfOrder(id);
  if (!session || looking.has(id) || !isUnpaid(order)) return;
  if (!followedOrder(session, order, () => "")) return;

  looking.add(id);

  try {
    for (let look = 0; look < MOST_LOOKS; look += 1) {
      const before = sessionOfOrder(id);
      await wait(QUIET_MS);
      const now = await fetchOrder(id);
      if (!before || sessionOfOrder(id) !== before || isTableChanging(before.tableId)) continue;

      followTableOrder(now);
      return;
    }
  } catch (error) {
    // The bill reads the order again before anybody pays.
    reportError("tables:followOrder", error);
  } finally {
    looking.delete(id);
  }
}
