import { usePermissions } from "@/core/permissions/usePermissions";
import type { Order } from "@/core/orders/order";
import { isCancellable } from "../detail/orderCapabilities";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import { useOrderDeposit } from "../detail/useOrderDeposit";
import { ordersStore } from "../ordersStore";
import type { useCardRetry } from "./useCardRetry";

interface BoardOrderPanelProps {
  order: Order;
  /** The orders that something is being done to: each of them waits for its end. */
  inFlight: Set<string>;
  card: ReturnType<typeof useCardRetry>;
  onClose: () => void;
}

/** An order of the board beside its columns, with all that can be done with it. */
export function BoardOrderPanel({ order, inFlight, card, onClose }: BoardOrderPanelProps) {
  const { can } = usePermissions();
  const { confirmOrder, rejectOrder, cancelOrder } = ordersStore.getState();
  const run = async (action: () => Promise<void>) => {
    if (inFlight.has(order.id)) return;
    inFlight.add(order.id);
    try {
      await action();
      onClose();
    } catch {
      // The store has said why; the panel stays for another try.
    } finally {
      inFlight.delete(order.id);
    }
  };
  const isAwaiting = order.status === "AWAITING_PAYMENT";
  const payment = useOrderDeposit(order, isAwaiting, (method, details) => run(() => confirmOrder(order.id, method, details)));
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
      onClose={onClose}
      onReject={isAwaiting ? () => void run(() => rejectOrder(order.id)) : undefined}
      onCancel={isCancellable(order) && can("cancel_order") ? () => void run(() => cancelOrder(order.id)) : undefined}
      {...payment}
      {...(isAwaiting ? cardRetry : {})}
    />
  );
}
