import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { fetchOrder, setOrderDiscount } from "@/core/orders/orderService";
import { tr } from "@/i18n";
import { spreadAmountDiscount } from "@/pricing/spreadDiscount";
import { isExternalLine } from "@/tables/rules/lines";
import { owedOrderIds } from "@/tables/rules/totals";
import type { TableDiscount } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { postTableBillEvent } from "@/tables/sync/tableBills";

/** Puts the discount of a whole table on its orders, an amount by their worth. Fails with the first call that does. */
export async function spreadTableDiscount(orderIds: readonly string[], discount: TableDiscount): Promise<void> {
  const orders = await Promise.all(orderIds.map(fetchOrder));
  const bases = orders.map(({ id, items }) => ({ id, base: items.reduce((sum, { totalPrice }) => sum + totalPrice, 0) }));
  const { grantedBy } = discount;
  // An order whose share is nothing gets a discount of 0 in the name of who granted it. To take its discount off instead, whoever collects would need the right to.
  for (const share of spreadAmountDiscount(bases, discount)) await setOrderDiscount(share.id, { ...(share.discount ?? { type: "amount", value: 0 }), ...(grantedBy ? { grantedBy } : {}) });
}

function discountText(discount: TableDiscount | null): string {
  if (!discount) return tr("retirée");
  return discount.type === "percent" ? `-${discount.value} %` : `-${discount.value.toFixed(2)}`;
}

/** Tells the waiters' app of the discount of a table that it shares. Others get it when they are settled. Never fails. */
export async function pushTableDiscount(tableId: string, discount: TableDiscount | null): Promise<void> {
  const session = tableStore.getState().sessions[tableId];
  if (!session || (!session.externalBillIds?.length && !session.items.some(isExternalLine))) return;
  const orderIds = owedOrderIds(session);
  if (orderIds.length === 0) return;
  try {
    if (discount) await spreadTableDiscount(orderIds, discount);
    else for (const id of orderIds) await setOrderDiscount(id, null);
  } catch (error) {
    reportError("tableItemActions:pushTableDiscount", error);
    toast(tr("Remise non transmise à l’app serveurs : elle sera appliquée à l’encaissement"), "error");
    return;
  }
  for (const billId of session.externalBillIds ?? []) {
    await postTableBillEvent(billId, { eventId: uuid(), type: "DISCOUNT", toName: discountText(discount) }).catch((error: unknown) => reportError("tableItemActions:discountEvent", error));
  }
}
