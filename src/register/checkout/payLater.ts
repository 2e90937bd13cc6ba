import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { deferOrder } from "@/core/orders/service/orderService";
import { orderErrorMessage } from "@/core/payments/paymentRules";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { CartStore } from "../cart/CartStore";
import { awaitPrintRun } from "../lazyParts";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { clearSoldCart } from "./earlier/endedSales";
import { createSaleOrder, PaidBefore } from "./earlier/saleKey";
import { printInBackground } from "./finishSale";
import { withKitchenWord } from "./kitchenWord";
import { buildRegisterOrderPayload, type Sale, takeSale } from "./sale";
import { withToldDiscount } from "./toldDiscount";

async function sendToKitchen(order: Order, { cart }: Sale): Promise<void> {
  printInBackground(
    order,
    ({ printDeferredOrder }) => printDeferredOrder({ order, cartLines: cart.items, kitchenNote: cart.kitchenNote }),
    (p0) => tr("Bon cuisine non imprime — {{p0}}", { p0 }),
  );

  try {
    await updateKdsStatus(order.id, "PREPARING", "PENDING");
  } catch (error) {
    reportError("ManualOrderPage:payLaterKds", error);
    toast(tr("Commande creee mais pas encore affichee en cuisine : verifiez l'ecran cuisine"), "error");
  }
}

async function defer(sale: Sale, request: RegisterOrderInput): Promise<void> {
  let order: Order;

  try {
    order = await withToldDiscount(await createSaleOrder(request, sale.cart.id, { pricedAt: sale.pricedAt }), sale);
    // An earlier attempt, to pay it at once, got no answer, but made the order.
    if (!order.paymentDeferred) await deferOrder(order.id, request.deferReason ?? "", sale.cart.customer?.name);
  } catch (error) {
    if (error instanceof PaidBefore) return;
    reportError("ManualOrderPage:payLater", error);
    return toast(orderErrorMessage(error), "error");
  }

  clearSoldCart(sale);
  closeCheckoutDialogs();
  await sendToKitchen(order, sale);
  const { customer } = sale.cart;
  const who = customer?.name || customer?.phone || tr("le client");
  toast(
    withKitchenWord(
      tr("Commande {{p0}} remise : {{p1}} a regler par {{p2}} (Ventes › Impayés)", {
        p0: getDisplayOrderNumber(order),
        p1: formatMoney(order.totalAmount + sale.cart.tip),
        p2: who,
      }),
    ),
    "success",
  );
}

/** Sends the order to the kitchen; the customer, who must be known, pays it another time. */
export async function payLater(reason?: string): Promise<void> {
  if (checkoutStore.getState().isProcessing || CartStore.getState().items.length === 0) return;

  const sale = takeSale("COUNTER");
  if (!sale.cart.customer) return toast(tr("Payer plus tard nécessite un client"), "error");
  if (trainingModeStore.getState().isTraining || sale.editedOrder)
    return toast(tr("Indisponible en formation ou pendant la modification d'une commande"), "error");

  const built = buildRegisterOrderPayload(sale);
  if ("error" in built) return toast(built.error, "error");

  checkoutStore.setState({ isProcessing: true });

  try {
    await awaitPrintRun();
    await defer(sale, { ...built.orderPayload, paymentDeferred: true, ...(reason ? { deferReason: reason } : {}) });
  } finally {
    checkoutStore.setState({ isProcessing: false });
  }
}
