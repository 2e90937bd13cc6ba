import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { ordersStore } from "@/orders/ordersStore";
import { confirmExternalBillOrders, type ExternalBillMethod, unpaidBillOrders } from "@/tables/sync/externalBills";
import { settleTableBill, type TableBill } from "@/tables/sync/tableBills";
import { printTableReceipt } from "../settlement/receipts/printTableReceipt";

/** Pays a bill of the waiters' app whose table is on no plan. True when all of it is paid. */
export async function payWaiterBill(bill: TableBill, method: ExternalBillMethod): Promise<boolean> {
  if (trainingGuard()) return false;
  const unpaid = unpaidBillOrders(bill);
  const confirm = async (orderId: string, paidWith: ExternalBillMethod) =>
    // The kitchen had its ticket when the waiter sent the order, and the receipt is one for the whole table.
    ordersStore.getState().confirmOrder(await fetchOrder(orderId), paidWith, undefined, { printReceipt: false, printKitchen: false });
  const { confirmedIds, failedId } = await confirmExternalBillOrders(unpaid, { initiate: startCounterPayment, confirm }, method);
  if (failedId) {
    toast(tr("{{p0}} : encaissement interrompu, {{p1}} commande(s) restent à encaisser.", { p0: bill.tableName, p1: unpaid.length - confirmedIds.length }), "error");
    return false;
  }
  toast(tr("{{p0}} encaissée", { p0: bill.tableName }), "success");
  settleTableBill(bill.id).catch((error: unknown) => reportError("TableBillsPage:settle", error));
  Promise.all(bill.orders.filter(({ status }) => status !== "CANCELLED").map(({ id }) => fetchOrder(id)))
    .then((orders) => printTableReceipt(orders, bill.tableName))
    .catch((error: unknown) => reportError("TableBillsPage:receipt", error));
  return true;
}
