import { cachedOrder } from "@/core/orders/service/orderCaches";
import { dealsNow } from "@/pricing/dealsNow";
import { isOrderPaid } from "@/tables/rules/money";
import type { DiscountedPart } from "@/tables/rules/sessionDiscounts";
import type { TableSession } from "@/tables/store/tableData";

/** A table as far as its discount counts when others join it: what is paid has had its share. */
export function discountedPart(
  session: Pick<TableSession, "items" | "discount"> & Partial<Pick<TableSession, "orders" | "creditNote">>,
): DiscountedPart {
  const { orders = [], discount } = session;
  const items = session.items.filter(({ backendOrderId }) => !isOrderPaid({ orders }, backendOrderId));
  const { total } = dealsNow(items, Boolean(discount));
  const given = orders.reduce((sum, { id, paid }) => sum + ((paid && cachedOrder(id)?.discountAmount) || 0), 0);
  return { ...session, items, formulaDiscount: total, given };
}
