import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { refundOrder } from "@/core/orders/orderService";
import { usePermissions } from "@/core/permissions/usePermissions";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { tableStore } from "@/tables/store/tableStore";
import { useCardRetry } from "../board/useCardRetry";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";
import { awaitsPayment, isCancellable, isRefundable } from "../detail/orderCapabilities";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import { useOrderDeposit } from "../detail/useOrderDeposit";
import { collectUnpaidOrder, ordersStore } from "../ordersStore";
import { readTableNote } from "@/tables/tableNote";

const tableSessionOf = ({ id }: Order) => Object.values(tableStore.getState().sessions).find(({ backendOrderIds }) => backendOrderIds?.includes(id));

/** Where the customer sits who is about to pay. */
function tableNameOf(order: Order): string | undefined {
  const tableId = tableSessionOf(order)?.tableId;
  return tableStore.getState().tables.find(({ id }) => id === tableId)?.name;
}

/** Sales that stopped before their payment, what was handed over to be paid later, and what tables have been served. */
function isCollectable(order: Order): boolean {
  if (!awaitsPayment(order)) return false;
  if (order.paymentDeferred || order.status === "AWAITING_PAYMENT") return true;
  // A discount on the whole table is not in its orders: they would be collected at their full price.
  if (isUnpaidKitchenOrder(order)) return !tableSessionOf(order)?.discount;
  return order.status === "PENDING" && order.source === "POS" && !readTableNote(order.kitchenNote).tableName;
}

/** The message that led here has nothing more to say. One about a card that was charged stays: it leads nowhere. */
function settleLinkedNotice({ id }: Order) {
  const { notifs, settleNotif } = notifStore.getState();
  if (notifs.some(({ about, link }) => about === id && link)) settleNotif(id);
}

/** Orders with an action on its way. The cash keypad closes the panel at once, and the order may be opened again meanwhile. */
const underWay = new Set<string>();

interface HistoryOrderPanelProps {
  order: Order;
  onClose: () => void;
  /** The order is no longer what the list shows. */
  onChanged: () => void;
}

/** An order of the list, with what can still be done about its money. */
export function HistoryOrderPanel({ order, onClose, onChanged }: HistoryOrderPanelProps) {
  const { can } = usePermissions();
  const run = async (action: () => Promise<void>, failure: string) => {
    if (underWay.has(order.id)) return;
    underWay.add(order.id);
    try {
      await action();
      onClose();
      onChanged();
    } catch {
      toast(failure, "error");
    } finally {
      underWay.delete(order.id);
    }
  };

  const collect = (method: CheckoutMethod, details?: PaymentDetails) =>
    run(async () => {
      await collectUnpaidOrder(order.id, method, details);
      settleLinkedNotice(order);
    }, tr("Encaissement impossible : réessaie ou vérifie la commande"));
  const cancel = () => {
    if (trainingGuard()) return;
    void run(async () => {
      await ordersStore.getState().cancelOrder(order.id);
      settleLinkedNotice(order);
      toast(tr("Commande annulee"), "info");
    }, tr("Erreur annulation"));
  };
  const refund = (itemIds?: string[]) => {
    if (trainingGuard()) return;
    void run(async () => {
      const { refundAmount } = await refundOrder(order.id, undefined, itemIds);
      toast(tr("Remboursement de {{p0}} effectue", { p0: formatMoney(refundAmount) }), "success");
    }, tr("Echec du remboursement (deja rembourse ?)"));
  };

  const card = useCardRetry(order, underWay, () => {
    onClose();
    onChanged();
  });
  const cardRetry = {
    onRetryCard: () => void card.retrySelected(),
    isRetryingCard: card.retryingId === order.id,
    integratedCardReady: card.integratedCardReady,
    integratedCardLabel: card.integratedCardLabel,
  };

  const table = tableNameOf(order);
  const payment = useOrderDeposit(order, isCollectable(order), collect, table && <p className="font-semibold">{`${tr("Table")} ${table}`}</p>);
  return (
    <OrderDetailModal
      variant="inline"
      order={order}
      onClose={onClose}
      onCancel={can("cancel_order") && isCancellable(order) ? cancel : undefined}
      onRefund={can("refund") && isRefundable(order) ? refund : undefined}
      onCreditNote={onChanged}
      {...payment}
      {...(order.status === "AWAITING_PAYMENT" ? cardRetry : {})}
    />
  );
}
