import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { amountToPay } from "@/core/orders/owedFor";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { ordersStore } from "@/orders/ordersStore";
import { confirmExternalBillOrders, type ExternalBillMethod, unpaidBillOrders } from "@/tables/sync/externalBills";
import { registerTableBillPayments, settleTableBill } from "@/tables/sync/tableBills";
import type { TableBill } from "@/tables/store/billData";
import { printTableReceipt } from "../settlement/receipts/printTableReceipt";
import { reapplyTablePricing } from "../settlement/service/tablePricing";

/** Has the server charge the deals and the discount of the whole bill, as it does for a table of the plan. Gives what is to be paid; null when it could not, which was told. */
export async function priceWaiterBill(bill: TableBill): Promise<number | null> {
  try {
    const orders = await Promise.all(bill.orders.filter(({ status }) => status !== "CANCELLED").map(({ id }) => fetchOrder(id)));
    const isPaid = ({ paymentStatus }: Order) => paymentStatus === "SUCCEEDED";
    const unpaid = orders.filter((order) => !isPaid(order));
    if (unpaid.length > 0) await reapplyTablePricing({ tableId: "", discount: bill.discount ?? null }, unpaid.map(({ id }) => id), orders.filter(isPaid));
    const priced = await Promise.all(unpaid.map(({ id }) => fetchOrder(id)));
    return round2(priced.reduce((sum, order) => sum + amountToPay(order), 0));
  } catch (error) {
    reportError("TableBillsPage:price", error);
    toast(apiErrorMessage(error, tr("Serveur injoignable : l’addition ne peut pas être encaissée.")), "error");
    return null;
  }
}

/** Pays a bill of the waiters' app whose table is on no plan. True when all of it is paid. */
export async function payWaiterBill(bill: TableBill, method: ExternalBillMethod): Promise<boolean> {
  if (trainingGuard()) return false;
  const due = await priceWaiterBill(bill);
  if (due === null) return false;
  if (Math.abs(due - bill.remainingAmount) > 0.005) {
    // What a till had taken is no longer there once it has closed the table, and nobody would ever pay the rest.
    if (!bill.orders.some(({ openAt }) => openAt)) await registerTableBillPayments(bill.id, 0).catch((error: unknown) => reportError("TableBillsPage:registered", error));
    toast(tr("Le montant a changé : {{p0}} au lieu de {{p1}}. Rien n’a été encaissé.", { p0: formatMoney(due), p1: formatMoney(bill.remainingAmount) }), "error");
    return false;
  }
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
