import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { tableKey } from "@/core/orders/texts/tableNote";
import { currentTime } from "@/core/time/clock";
import { trPlural } from "@/i18n";
import { orderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";

/** Guests who ordered twice think that they have paid everything. */
export function tellTableRest(paid: Order): void {
  const { tableName = "" } = tableOfOrder(paid);
  const floor = tableStore.getState();
  const rest = orderedElsewhere(readUnpaidOrders(), floor, currentTime())
    .filter((table) => tableKey(table.tableName) === tableKey(tableName))
    .flatMap(({ orders }) => orders.filter(({ id }) => id !== paid.id).map(({ id }) => aboutOrder(id).link));
  const own = floor.tables.find(({ id, name }) => {
    const session = floor.sessions[id];
    return session && tableKey(name) === tableKey(tableName) && tableDue(session) > 0;
  });
  const links = own ? [...rest, `/tables/${own.id}`] : rest;

  if (links[0])
    notifStore.getState().addNotif(
      trPlural(links.length, "{{p0}} : encore {{n}} commande à régler", "{{p0}} : encore {{n}} commandes à régler", {
        p0: tableLabel(tableName),
      }),
      "info",
      { link: links[0] },
    );
}
