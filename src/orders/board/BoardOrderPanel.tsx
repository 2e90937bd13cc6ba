import type { Order } from "@/core/orders/order";
import type { KeepPanel } from "../detail/keepPanel";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import type { ConfirmPayment } from "../detail/usePayment";
import { takePayment } from "../money/takePayment";
import { ordersStore } from "../ordersStore";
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
  const run = (action: () => Promise<unknown>) =>
    // The store says by itself why it failed. The panel stays for another try.
    onlyOnce(order.id, () => action().then(onClose, () => undefined));
  const isAwaiting = order.status === "AWAITING_PAYMENT";

  const collect: ConfirmPayment = async (...payment) => {
    if (await takePayment(...payment)) onClose();
  };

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
