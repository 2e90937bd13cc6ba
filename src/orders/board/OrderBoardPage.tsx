import { DndContext, DragOverlay } from "@dnd-kit/core";
import { useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import { classifyOrders, type OrderColumns } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { formatMoney, tr, trPlural } from "@/i18n";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentMethodEnabled } from "@/settings/device/tillPreferences";
import { useConfirm } from "@/ui/dialogs";
import { keepAim } from "@/ui/keyboard";
import { ErrorRetry, POSButton } from "@/ui/kit";
import { dragWords } from "@/ui/page/dragWords";
import { useLatestActions } from "@/ui/page/useLatestActions";
import { takerOf } from "../money/takerOf";
import { ordersStore } from "../ordersStore";
import { isUnderWay, onlyOnce } from "../ordersUnderWay";
import {
  applyColumnOrder,
  COLUMN_KEYS,
  type ColumnKey,
  type ColumnOrder,
  confirmSequentially,
  NO_ORDER,
  paidOrderIdsToStart,
  parseBoardColumnId,
  reconcileColumnOrder,
} from "./boardColumns";
import { BoardHeader } from "./BoardHeader";
import { BoardOrderPanel } from "./BoardOrderPanel";
import { dropHintOf } from "./dropHint";
import { OrderCard } from "./OrderCard";
import { OrderColumn } from "./OrderColumn";
import { useCardRetry } from "./useCardRetry";
import { type CardPlace, useOrderBoardDrag } from "./useOrderBoardDrag";
import { useSelectedOrder } from "./useSelectedOrder";

const COLUMNS: Readonly<Record<ColumnKey, { title: () => string; dot: string }>> = {
  awaitingPayment: { title: () => tr("Attente paiement"), dot: "bg-warning-solid" },
  toPrepare: { title: () => tr("À préparer"), dot: "bg-warning-solid" },
  preparing: { title: () => tr("En préparation"), dot: "bg-info" },
  ready: { title: () => tr("Prêt"), dot: "bg-success" },
};

const nothing = () => undefined;

/** Sends what is paid to the kitchen, where the restaurant wants that to happen by itself. */
function useAutoPreparation({ toPrepare }: OrderColumns) {
  const isOn = useStore(businessStore, (state) => state.features.autoPreparation);
  const [starting] = useState(() => new Set<string>());
  useEffect(() => {
    if (!isOn) return;

    for (const id of paidOrderIdsToStart(toPrepare)) {
      if (starting.has(id)) continue;
      starting.add(id);
      void ordersStore
        .getState()
        .advanceStatus(id, "PREPARING")
        .catch(nothing)
        .finally(() => starting.delete(id));
    }
  }, [isOn, toPrepare, starting]);
}

/**
 * Books every order that awaits its payment as paid at the counter. Left out are those that are being paid at this
 * moment, and those that are paid at their table.
 */
function ConfirmAll({ orders }: { orders: readonly Order[] }) {
  const [isRunning, setRunning] = useState(false);
  const { confirm, dialog } = useConfirm();
  const takesCounter = useStore(deviceSettingsStore, (state) =>
    isPaymentMethodEnabled("COUNTER", state.paymentMethods),
  );

  const confirmAll = async () => {
    const isFree = (order: Order) =>
      !isUnderWay(order.id) && takerOf(order).isFree && moneyInHandOf(order.id).parts.length === 0;

    setRunning(true);
    const owed = await Promise.all(orders.filter(isFree).map((order) => withDueAndPlace(order))).catch(() => undefined);
    setRunning(false);
    if (!owed)
      return toast(tr("Acompte inconnu : la commande pourra être encaissée dès que le serveur aura répondu."), "error");

    const chosen = owed.filter((order) => takerOf(order).isFree);
    const total = formatMoney(chosen.reduce((sum, order) => sum + amountToPay(order), 0));
    const question = trPlural(
      chosen.length,
      "{{n}} commande sera enregistrée comme payée au comptoir : {{p0}}.",
      "{{n}} commandes seront enregistrées comme payées au comptoir : {{p0}}.",
      { p0: total },
    );

    if (chosen.length === 0 || !(await confirm(tr("Tout confirmer"), question, "warning"))) return;

    setRunning(true);
    const { failedCount } = await confirmSequentially(chosen, (order) =>
      onlyOnce(order.id, () => ordersStore.getState().confirmOrder(order, "COUNTER")),
    );

    setRunning(false);
    if (failedCount > 0)
      toast(
        tr("{{p0}} commande(s) sur {{p1}} n'ont pas pu etre confirmees — verifie la colonne.", {
          p0: failedCount,
          p1: chosen.length,
        }),
        "error",
      );
  };

  if (!takesCounter) return null;

  return (
    <>
      <POSButton
        variant="secondary"
        size="sm"
        title={tr("Tout confirmer")}
        disabled={isRunning}
        onClick={() => void confirmAll()}
      >
        {tr("Tout")}
      </POSButton>
      {dialog}
    </>
  );
}

/** The columns in the order that the staff has given their cards. */
function useColumnOrder(columns: OrderColumns) {
  const [kept, setColumnOrder] = useState<ColumnOrder>(NO_ORDER);
  const columnOrder = reconcileColumnOrder(kept, columns);
  if (columnOrder !== kept) setColumnOrder(columnOrder);
  const shown = useMemo(
    () =>
      Object.fromEntries(
        COLUMN_KEYS.map((key) => [key, applyColumnOrder(columns[key], columnOrder[key])]),
      ) as unknown as OrderColumns,
    [columns, columnOrder],
  );

  return { shown, setColumnOrder };
}

function Board({ orders, isLoading }: { orders: readonly Order[]; isLoading: boolean }) {
  const columns = useMemo(() => classifyOrders(orders), [orders]);
  const { shown, setColumnOrder } = useColumnOrder(columns);
  useAutoPreparation(columns);
  const { preview, dragged, handlers } = useOrderBoardDrag(columns, setColumnOrder);
  const { selected, select, close: closeOrder, keepPanel } = useSelectedOrder(orders);
  const close = () => closeOrder(selected?.id);
  const place = useRef<HTMLDivElement>(null);
  // The first order that awaits its payment brings a column, which moves the others.
  useEffect(() => ordersStore.subscribe((now, before) => now.orders !== before.orders && keepAim(place.current)), []);
  const card = useCardRetry(selected, close);
  const { tap, retryQuickly } = useLatestActions({
    tap: select,
    retryQuickly: (order: Order) => void card.retryQuickly(order),
  });

  const words = dragWords(({ id, data }) => {
    const place = data.current as CardPlace | undefined;
    const order = place && orders.find((each) => each.id === place.orderId);
    const column = parseBoardColumnId(String(id));
    return order ? tr("Commande {{p0}}", { p0: getDisplayOrderNumber(order) }) : column && COLUMNS[column].title();
  });
  const draggedOrder = dragged && orders.find(({ id }) => id === dragged.orderId);
  const hint = draggedOrder && preview && dropHintOf(draggedOrder, preview, shown);

  return (
    <div className="flex min-h-0 flex-1">
      <DndContext {...handlers} accessibility={words}>
        <div
          ref={place}
          // Beside an order that opens, Chrome 109 would scroll to another column than the one that was touched.
          className="flex min-w-0 flex-1 scroll-px-3 gap-3 max-md:snap-x max-md:snap-proximity overflow-x-auto overscroll-x-contain p-3"
        >
          {COLUMN_KEYS.map((key) => (
            <OrderColumn
              key={key}
              column={key}
              title={COLUMNS[key].title()}
              dot={COLUMNS[key].dot}
              orders={shown[key]}
              isLoading={isLoading}
              onTap={tap}
              {...(preview?.targetColumn === key ? hint : {})}
              {...(key === "awaitingPayment"
                ? {
                    onRetryCard: retryQuickly,
                    retryingId: card.retryingId,
                    integratedCardReady: card.integratedCardReady,
                    integratedCardLabel: card.integratedCardLabel,
                    action: columns.awaitingPayment.length > 1 && <ConfirmAll orders={columns.awaitingPayment} />,
                  }
                : {})}
            />
          ))}
        </div>
        <DragOverlay dropAnimation={{ duration: 180, easing: "ease" }}>
          {draggedOrder && <OrderCard order={draggedOrder} onTap={nothing} />}
        </DragOverlay>
      </DndContext>
      {selected && (
        <div className="absolute inset-0 z-10 lg:static lg:z-auto">
          <BoardOrderPanel order={selected} card={card} keepPanel={keepPanel} onClose={close} onShow={select} />
        </div>
      )}
    </div>
  );
}

/** Every order in progress by its stage, whichever till, table or channel it came from. */
export function OrderBoardPage() {
  const { orders, isLoading, loadError, initLoad } = useStore(ordersStore);
  useEffect(() => void initLoad(), [initLoad]);

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <BoardHeader />
      {loadError && orders.length === 0 ? (
        <div className="m-auto p-4">
          <ErrorRetry
            message={tr("Impossible de charger les commandes")}
            isRetrying={isLoading}
            onRetry={() => void initLoad()}
          />
        </div>
      ) : (
        // What is known stays while it is read again: a slow network must not take the cards out of the kitchen's
        // hands.
        <Board orders={orders} isLoading={isLoading && orders.length === 0} />
      )}
    </div>
  );
}
