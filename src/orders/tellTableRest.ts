import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { currentTime } from "@/core/time/clock";
import { trPlural } from "@/i18n";
import { orderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";

/** Guests who ordered twice think that they have paid everything. */
export function tellTableRest(paid: Order): void {
  const floor = tableStore.getState();
  const before = [paid, ...readUnpaidOrders().filter(({ id }) => id !== paid.id)];
  const table = orderedElsewhere(before, floor, currentTime()).find(({ orders }) => orders.includes(paid));
  if (!table) return;
  const { tableId, tableName, orders } = table;
  const rest = orders.flatMap(({ id }) => (id === paid.id ? [] : [aboutOrder(id).link]));
  // Its guests may have ordered here too.
  const own = tableId === undefined ? undefined : floor.sessions[tableId];
  const links = own && tableDue(own) > 0 ? [...rest, `/tables/${tableId}`] : rest;

  if (links[0])
    notifStore.getState().addNotif(
      trPlural(links.length, "{{p0}} : encore {{n}} commande à régler", "{{p0}} : encore {{n}} commandes à régler", {
        p0: tableLabel(tableName),
      }),
      "info",
      { link: links[0] },
    );
}
