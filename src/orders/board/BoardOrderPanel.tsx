import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { KeepPanel } from "../detail/keepPanel";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import type { ConfirmPayment } from "../detail/usePayment";
import { collectFailureText, collectUnpaidOrder, ordersStore } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";
import type { useCardRetry } from "./useCardRetry";

interface BoardOrderPanelProps {
  order: Order;
  card: ReturnType<typeof useCardRetry>;
  keepPanel: KeepPanel;
  onClose: () => void;
  onShow: (order: Order) => void;
}

/** An order of the board beside its columns, with all that can be done with it. */
export function BoardOrderPanel({ order, card, keepPanel, onClose, onShow }: BoardOrderPanelProps) {
  const { rejectOrder, cancelOrder } = ordersStore.getState();
  const run = (action: () => Promise<unknown>, tell?: (error: unknown) => void) =>
    onlyOnce(order.id, async () => {
      try {
        await action();
        onClose();
      } catch (error) {
        // The store says by itself why its own actions failed. The panel stays for another try.
        tell?.(error);
      }
    });
  const isAwaiting = order.status === "AWAITING_PAYMENT";
  const collect: ConfirmPayment = (...payment) =>
    run(
      () => collectUnpaidOrder(...payment),
      (error) => toast(collectFailureText(error), "error"),
    );
  const cardRetry = {
    onRetryCard: () => void card.retrySelected(),
    isRetryingCard: card.retryingId === order.id,
    integratedCardReady: card.integratedCardReady,
    integratedCardLabel: card.integratedCardLabel,
  };

  return (
    <OrderDetailModal
      variant="inline"
      order={order}
      keepPanel={keepPanel}
      onClose={onClose}
      onShow={onShow}
      onReject={isAwaiting ? () => void run(() => rejectOrder(order.id)) : undefined}
      onCancel={isAwaiting ? undefined : () => void run(() => cancelOrder(order.id))}
      onConfirm={collect}
      {...(isAwaiting ? cardRetry : {})}
    />
  );
}
