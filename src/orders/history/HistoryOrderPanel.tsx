import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { useCardRetry } from "../board/useCardRetry";
import { type OrderDetailInputs, OrderDetailModal } from "../detail/OrderDetailModal";
import type { ConfirmPayment } from "../detail/usePayment";
import { giveBack } from "../money/refunds";
import { takePayment } from "../money/takePayment";
import { ordersStore, settleLinkedNotice } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";

interface HistoryOrderPanelProps extends Pick<OrderDetailInputs, "order" | "table" | "onShow"> {
  onClose: () => void;
  /** The order is no longer what the list shows. */
  onChanged: () => void;
}

/** An order of the list, with what can still be done about its money. */
export function HistoryOrderPanel({ order, onClose, onChanged, ...shown }: HistoryOrderPanelProps) {
  const end = () => {
    onClose();
    onChanged();
  };

  const run = (action: () => Promise<void>, failureText: (error: unknown) => string) =>
    // The cash keypad closes the panel at once, and the order may be opened again meanwhile.
    onlyOnce(order.id, async () => {
      try {
        await action();
        end();
      } catch (error) {
        toast(failureText(error), "error");
      }
    });

  const collect: ConfirmPayment = async (...payment) => {
    if (!(await takePayment(...payment))) return;
    settleLinkedNotice(order);
    end();
  };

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

  const card = useCardRetry(order, end);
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
      {...shown}
      onConfirm={collect}
      onCancel={cancel}
      onRefund={refund}
      onCreditNote={onChanged}
      {...(order.status === "AWAITING_PAYMENT" ? cardRetry : {})}
    />
  );
}
