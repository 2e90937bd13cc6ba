import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { useCardRetry } from "../board/useCardRetry";
import { type ConfirmPayment, OrderDetailModal } from "../detail/OrderDetailModal";
import { collectFailureText, collectUnpaidOrder, ordersStore, settleLinkedNotice } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";
import { giveBack } from "../refunds";

interface HistoryOrderPanelProps {
  order: Order;
  onClose: () => void;
  /** The order is no longer what the list shows. */
  onChanged: () => void;
  onShow?: (order: Order) => void;
}

/** An order of the list, with what can still be done about its money. */
export function HistoryOrderPanel({ order, onClose, onChanged, onShow }: HistoryOrderPanelProps) {
  const run = (action: () => Promise<void>, failureText: (error: unknown) => string) =>
    // The cash keypad closes the panel at once, and the order may be opened again meanwhile.
    onlyOnce(order.id, async () => {
      try {
        await action();
        onClose();
        onChanged();
      } catch (error) {
        toast(failureText(error), "error");
      }
    });

  const collect: ConfirmPayment = (...payment) =>
    run(async () => {
      await collectUnpaidOrder(...payment);
      settleLinkedNotice(order);
    }, collectFailureText);

  const cancel = () => {
    if (trainingGuard()) return;
    void run(
      async () => {
        await ordersStore.getState().cancelOrder(order.id);
        settleLinkedNotice(order);
        toast(tr("Commande annulée"), "info");
      },
      (error) => apiErrorMessage(error, tr("Erreur annulation")),
    );
  };

  const refund = (itemIds?: string[]) => {
    if (trainingGuard()) return;
    void run(
      () => giveBack(order, itemIds),
      (error) => apiErrorMessage(error, tr("Echec du remboursement (deja rembourse ?)")),
    );
  };

  const card = useCardRetry(order, () => {
    onClose();
    onChanged();
  });
  const cardRetry = {
    onRetryCard: () => openDrawerFirst(() => void card.retrySelected()),
    isRetryingCard: card.retryingId === order.id,
    integratedCardReady: card.integratedCardReady,
    integratedCardLabel: card.integratedCardLabel,
  };

  return (
    <OrderDetailModal
      variant="inline"
      order={order}
      onClose={onClose}
      {...(onShow ? { onShow } : {})}
      onConfirm={collect}
      onCancel={cancel}
      onRefund={refund}
      onCreditNote={onChanged}
      {...(order.status === "AWAITING_PAYMENT" ? cardRetry : {})}
    />
  );
}
