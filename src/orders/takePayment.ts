import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { AmountChanged, collectUnpaidOrder } from "./ordersStore";
import { onlyOnce } from "./ordersUnderWay";

function failureText(order: Order, error: unknown): string {
  const { tableName } = tableOfOrder(order);
  const reason =
    error instanceof AmountChanged
      ? error.message
      : apiErrorMessage(error, tr("Encaissement impossible : réessaie ou vérifie la commande"));

  // The panel of the next table may be open by then.
  return tableName ? `${reason} (${tableLabel(tableName)})` : reason;
}

/**
 * What every list does once a way to pay is pressed: each order is paid once at a time, and others meanwhile. True when
 * it is paid; why it is not was told.
 */
export async function takePayment(...payment: Parameters<typeof collectUnpaidOrder>): Promise<boolean> {
  const [order] = payment;

  const isPaid = await onlyOnce(order.id, () =>
    collectUnpaidOrder(...payment).then(
      () => true,
      (error: unknown) => toast(failureText(order, error), "error"),
    ),
  );

  return isPaid === true;
}
