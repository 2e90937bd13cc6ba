import { isSameAmount } from "@/core/lib/money";
import { savingOf, savingsOf } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { dealsNow } from "@/pricing/dealsNow";
import { catalogStore } from "@/register/catalog/catalogStore";
import { unpaidOrderIds } from "@/tables/rules/money";
import { visitOf } from "@/tables/rules/sessions";
import { isTableChanging } from "@/tables/server/lineChange";
import { dealtTogether, isAnyBeingCollected } from "@/tables/server/tableDeals";
import { ownDiscount } from "@/tables/server/tableDiscount";
import type { TableSession } from "@/tables/store/tableData";
import { currentTableDeals, totalsWith } from "../../shared/tableFormulas";
import { priceTable } from "./priceTable";
import { chargedOrdersOf, tableBillStore } from "./tableBillStore";

/** By their guests: what stood on the orders when their deals were last worked out anew. */
const renewed = new Map<string, string>();

/** What stands on each order for the table's deals, where that is not what they take off the table. */
function wrongDeals(session: TableSession, unpaid: readonly Order[]): string | undefined {
  if (unpaid.length < unpaidOrderIds(session).length) return undefined;

  const deals = currentTableDeals(session);
  const isDiscounted = Boolean(deals.discount);
  const ids = dealtTogether(session, isDiscounted);
  const orders = unpaid.filter(({ id }) => ids.includes(id));
  const items = session.items.filter(({ backendOrderId = "" }) => ids.includes(backendOrderId));
  const { keptSaving } = totalsWith(session, deals);
  const given = unpaid.reduce((sum, order) => sum + (order.discountAmount ?? 0) - ownDiscount(order, session), 0);
  const isKept = isDiscounted || isSameAmount(given, keptSaving);
  if (isKept && isSameAmount(savingsOf(orders), dealsNow(items, isDiscounted).total)) return undefined;

  return JSON.stringify([
    orders.map((order) => [order.id, savingOf(order)]),
    session.items.map(({ id, quantity, price }) => [id, quantity, price]),
    keptSaving,
  ]);
}

/** Once an order is paid, only the server knows which share of the deals the others keep. */
const hasUnknownShares = (session: TableSession): boolean =>
  session.orders.some(({ paid }) => paid) && chargedOrdersOf(tableBillStore.getState().bills, session) === undefined;

/**
 * Whoever changes an order at another till has it priced with its own dishes alone, and the counter would ask for
 * another sum than the table. So the deals of such a table are worked out anew, over all that it has ordered.
 */
export async function renewWrongDeals(tables: readonly TableSession[]): Promise<void> {
  // Without the menu no dish would be in a deal.
  if (catalogStore.getState().categories.length === 0) await catalogStore.getState().loadMenu({ silent: true });
  const known = new Map(readUnpaidOrders().map((order) => [order.id, order]));

  for (const session of tables) {
    const unpaid = unpaidOrderIds(session).flatMap((id) => known.get(id) ?? []);
    if (isAnyBeingCollected(unpaid) || isTableChanging(session.tableId)) continue;

    const wrong = wrongDeals(session, unpaid);
    const guests = visitOf(session);

    // Once for each state of them: two tills that know other dishes of the same guests would go on for ever.
    const isNews = wrong !== undefined && renewed.get(guests) !== wrong;
    if ((isNews || hasUnknownShares(session)) && (await priceTable(session.tableId)) && wrong)
      renewed.set(guests, wrong);
  }
}
