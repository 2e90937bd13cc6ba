import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { deferOrder } from "@/core/orders/service/orderService";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { checkServerTotal, orderErrorMessage } from "@/core/payments/paymentRules";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { tellNotShown, withKitchenWord } from "@/kitchen/spoken/kitchenWord";
import type { CartState } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { awaitPrintRun } from "../lazyParts";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { clearSoldCart } from "./earlier/endedSales";
import { createSaleOrder, PaidBefore } from "./earlier/saleOrder";
import { printInBackground } from "./finishSale";
import { buildRegisterOrderPayload, type Sale, takeSale, toldPriceOf } from "./sale";
import { withToldPrice } from "./toldPrice";
import { toldLessText } from "./unpaidOrder";

async function showInKitchen(order: Order): Promise<void> {
  try {
    await updateKdsStatus(order.id, "PREPARING", "PENDING");
  } catch (error) {
    reportError("ManualOrderPage:payLaterKds", error);
    tellNotShown(order.id, `#${getDisplayOrderNumber(order)}`);
  }
}

/** Gives back the order, once the sale has left the register for it. */
async function defer(sale: Sale, request: RegisterOrderInput): Promise<Order | undefined> {
  const { cart } = sale;
  let order: Order;

  try {
    order = await withToldPrice(await createSaleOrder(request, cart.id, { pricedAt: sale.pricedAt }), sale, request);
    // An earlier attempt, to pay it at once, got no answer, but made the order.
    if (!order.paymentDeferred) await deferOrder(order.id, request.deferReason ?? "", cart.customer?.name);
  } catch (error) {
    if (error instanceof PaidBefore) return undefined;
    reportError("ManualOrderPage:payLater", error);
    toast(orderErrorMessage(error), "error");
    return undefined;
  }

  clearSoldCart(sale);
  closeCheckoutDialogs();
  // Where only managers may discount: whoever collects it reads that.
  const check = checkServerTotal({ localTotal: toldPriceOf(sale), serverTotal: order.totalAmount });
  if (!check.ok && order.totalAmount > check.localTotal) toast(toldLessText(check), "warning", aboutOrder(order.id));
  printInBackground(
    order,
    ({ printDeferredOrder }) => printDeferredOrder({ order, cartLines: cart.items, kitchenNote: cart.kitchenNote }),
    (p0) => tr("Bon cuisine non imprime — {{p0}}", { p0 }),
  );
  return order;
}

function tellHandedOver(order: Order, { customer, tip }: CartState): void {
  const who = customer?.name || customer?.phone || tr("le client");
  toast(
    withKitchenWord(
      tr("Commande {{p0}} remise : {{p1}} a regler par {{p2}} (Ventes › Impayés)", {
        p0: getDisplayOrderNumber(order),
        p1: formatMoney(order.totalAmount + tip),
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

  const request = { ...built.orderPayload, paymentDeferred: true, ...(reason ? { deferReason: reason } : {}) };
  checkoutStore.setState({ isProcessing: true });
  let order: Order | undefined;

  try {
    await awaitPrintRun();
    order = await defer(sale, request);
  } finally {
    checkoutStore.setState({ isProcessing: false });
  }

  if (!order) return;

  // The next customer pays meanwhile: on a weak line the kitchen's answer takes its time.
  await showInKitchen(order);
  tellHandedOver(order, sale.cart);
}
