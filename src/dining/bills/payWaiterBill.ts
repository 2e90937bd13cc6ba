import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { isSameAmount, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { amountToPay } from "@/core/orders/owedFor";
import { fetchOrder } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { ordersStore } from "@/orders/ordersStore";
import { withDue } from "@/payments/credits/withDue";
import { printTableReceipt } from "@/printing/service/tableReceipt";
import { externalLines } from "@/tables/rules/externalLines";
import type { TableBill } from "@/tables/store/billData";
import { confirmExternalBillOrders, type ExternalBillMethod } from "@/tables/sync/externalBills";
import { fetchBillRequestedTableBills, settleTableBill } from "@/tables/sync/tableBills";
import { tableLabel } from "@/tables/tableName";
import { readUnsettled, reapplyTablePricing } from "../settlement/service/tablePricing";

interface PricedBill {
  /** What is still to be paid, with its deals and the discount. */
  orders: Order[];
  due: number;
}

const dueOf = (orders: readonly Order[]): number => round2(orders.reduce((sum, order) => sum + amountToPay(order), 0));

async function pricedBill(shown: TableBill): Promise<PricedBill> {
  // A dish that the waiter has sent since the list was read would be on nobody's bill.
  const bill = (await fetchBillRequestedTableBills()).find(({ id }) => id === shown.id) ?? shown;
  const orders = (await Promise.all(bill.orders.map(({ id }) => fetchOrder(id)))).filter(
    ({ status }) => status !== "CANCELLED",
  );
  const unpaid = orders.filter((order) => !isPaid(order));
  const paidIds = orders.filter(isPaid).map(({ id }) => id);
  const discount = bill.discount ?? null;
  const items = externalLines(
    bill.orders.filter(({ status }) => status !== "CANCELLED"),
    uuid,
  );

  if (unpaid.length > 0)
    await reapplyTablePricing(
      {
        tableId: "",
        items,
        // Nobody knows what was on the bill when they were paid: what has a deal with them keeps it.
        orders: orders.map(({ id }) =>
          paidIds.includes(id) ? { id, paid: "elsewhere" } : { id, paidBeside: paidIds },
        ),
        discount,
        externalBillTerms: { [bill.id]: { discount } },
      },
      unpaid,
    );
  const priced = await Promise.all(unpaid.map(({ id }) => fetchOrder(id).then(withDue)));
  return { orders: priced, due: dueOf(priced) };
}

/**
 * Has the server charge the deals and the discount of the whole bill, as it does for a table of the plan. Null when it
 * could not, which was told.
 */
export async function priceWaiterBill(shown: TableBill): Promise<PricedBill | null> {
  try {
    return await readUnsettled(() => pricedBill(shown));
  } catch (error) {
    reportError("TableBillsPage:price", error);
    toast(apiErrorMessage(error, tr("Serveur injoignable : l’addition ne peut pas être encaissée.")), "error");
    return null;
  }
}

/** Somebody at another till took the money of an order at the same moment. */
class PaidElsewhere extends Error {}

/**
 * Pays a bill of the waiters' app whose table is on no plan. Gives the orders of it when all of them are paid.
 * `onChanged` hears what is left, when that is another sum than was shown.
 */
export async function payWaiterBill(
  bill: TableBill,
  method: ExternalBillMethod,
  onChanged: (due: number) => void = () => undefined,
): Promise<string[] | null> {
  if (trainingGuard()) return null;

  const priced = await priceWaiterBill(bill);
  if (priced === null) return null;

  const { orders, due } = priced;

  if (!isSameAmount(due, bill.remainingAmount)) {
    onChanged(due);
    toast(
      tr("Le montant a changé : {{p0}} au lieu de {{p1}}. Rien n’a été encaissé.", {
        p0: formatMoney(due),
        p1: formatMoney(bill.remainingAmount),
      }),
      "error",
    );
    return null;
  }

  // All of them are paid with the same cash.
  let openDrawer = true;

  const confirm = async (orderId: string, paidWith: ExternalBillMethod) => {
    const order = orders.find(({ id }) => id === orderId);
    // The kitchen had its ticket when the waiter sent the order, and the receipt is one for the whole table.
    const prints = { printReceipt: false, printKitchen: false, openDrawer };
    if (order && !(await ordersStore.getState().confirmOrder(order, paidWith, undefined, prints)))
      throw new PaidElsewhere();
    openDrawer = false;
  };

  const { confirmedIds, failedId, error } = await confirmExternalBillOrders(
    orders,
    { initiate: startCounterPayment, confirm },
    method,
  );

  if (error instanceof PaidElsewhere) {
    const taken = dueOf(orders.filter(({ id }) => confirmedIds.includes(id)));
    toast(
      tr("{{p0}} vient d’être encaissée sur une autre caisse. Pris ici : {{p1}}. Rendez le reste au client.", {
        p0: tableLabel(bill.tableName),
        p1: formatMoney(taken),
      }),
      "error",
    );
    return null;
  }

  if (failedId) {
    onChanged(dueOf(orders.filter(({ id }) => !confirmedIds.includes(id))));
    toast(
      tr("{{p0}} : encaissement interrompu, {{p1}} commande(s) restent à encaisser.", {
        p0: tableLabel(bill.tableName),
        p1: orders.length - confirmedIds.length,
      }),
      "error",
    );
    return null;
  }

  toast(tr("{{p0}} encaissée", { p0: tableLabel(bill.tableName) }), "success");
  settleTableBill(bill.id).catch((failure: unknown) => reportError("TableBillsPage:settle", failure));
  Promise.all(bill.orders.filter(({ status }) => status !== "CANCELLED").map(({ id }) => fetchOrder(id)))
    .then((paid) => printTableReceipt(paid, bill.tableName))
    .catch((failure: unknown) => reportError("TableBillsPage:receipt", failure));
  return confirmedIds;
}
