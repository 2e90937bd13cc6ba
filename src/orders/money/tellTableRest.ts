import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { leftToPay } from "@/core/orders/owedFor";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { currentTime } from "@/core/time/clock";
import { trPlural } from "@/i18n";
import { owedBy } from "@/payments/credits/useOwedElsewhere";
import { askDues } from "@/payments/credits/withDue";
import { type OrderedElsewhere, orderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel, tableNameOf } from "@/tables/tableName";

const tell = (text: string, link: string) => notifStore.getState().addNotif(text, "info", { link });

/** It says where the first of them is paid. */
function tellApart(tableName: string, links: readonly string[]): void {
  if (!links[0]) return;

  const text = trPlural(
    links.length,
    "{{n}} commande reste au nom de {{p0}}, peut-être d’autres clients",
    "{{n}} commandes restent au nom de {{p0}}, peut-être d’autres clients",
    { p0: tableLabel(tableName) },
  );

  tell(text, links[0]);
}

/**
 * Guests who ordered several times think that they have paid everything. What may be somebody else's is told as such.
 * Their last order says where they sit by now.
 */
export async function tellTableRest(paid: readonly Order[]): Promise<void> {
  const isPaidNow = ({ id }: Order) => paid.some((order) => order.id === id);
  const floor = tableStore.getState();
  const before = [...paid, ...readUnpaidOrders().filter((order) => !isPaidNow(order))];
  const open = orderedElsewhere(before, floor, currentTime());
  const theirTable = open.find(({ orders }) => orders.some(isPaidNow))?.tableName;
  await askDues(open.flatMap(({ tableName, orders }) => (tableName === theirTable ? orders : []))).catch(
    () => undefined,
  );
  const owed = owedBy(open);
  const table = owed.find(({ orders }) => orders.some(isPaidNow));
  if (!table) return;

  const { tableId, tableName } = table;
  // The table itself settles what costs nothing, as a free beer.
  const restOf = ({ orders }: OrderedElsewhere) =>
    orders.flatMap((order) => (isPaidNow(order) || leftToPay(order) === 0 ? [] : [aboutOrder(order.id).link]));
  const theirs = restOf(table);
  const apart = owed.filter((other) => other !== table && other.tableName === tableName).flatMap(restOf);
  const here = tableId === undefined ? undefined : floor.sessions[tableId];
  if (here && tableDue(here) > 0) apart.push(`/tables/${tableId}`);

  if (theirs[0])
    tell(
      trPlural(theirs.length, "{{p0}} : encore {{n}} commande à régler", "{{p0}} : encore {{n}} commandes à régler", {
        p0: tableLabel(tableName),
      }),
      theirs[0],
    );
  else tellApart(tableName, apart);
}

/** A colleague may have taken an order to a table that is served here, whose bill has not asked for it. */
export function tellOrderedElsewhere(tableId: string): void {
  const open = orderedElsewhere(readUnpaidOrders(), tableStore.getState(), currentTime());
  const owed = owedBy(open.filter((table) => table.tableId === tableId));
  const links = owed.flatMap(({ orders }) => orders.map(({ id }) => aboutOrder(id).link));
  tellApart(tableNameOf(tableId) ?? "", links);
}
