import { createStore } from "zustand/vanilla";
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { onConnection } from "@/core/connection/openWork";
import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { isRecord } from "@/core/lib/json";
import { notifStore, toast } from "@/core/notify/notifStore";
import { isCancelledHere } from "@/core/orders/cancelledHere";
import { OFFLINE_ORDER_PREFIX, type Order, type OrderStatus } from "@/core/orders/order";
import { isPaid, isUnpaid } from "@/core/orders/orderActs";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { balanceOf } from "@/core/orders/owedFor";
import { cacheOrder } from "@/core/orders/service/orderCaches";
import { fetchActiveOrders, fetchOrder, fireOrderItem, unansweredRefunds } from "@/core/orders/service/orderService";
import { onSaid, orderFrom, withSaid } from "@/core/orders/service/saidDishes";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { rejectCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { authStore } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { sendHeldDish, withDishSent } from "@/kitchen/changes/heldDishes";
import { takeBackHere } from "@/kitchen/outside/cancelledOutside";
import { withoutTakenBack } from "@/kitchen/tickets/cooksOfOrder";
import { followMoneyInHand } from "@/payments/collect/inHand/endMoneyInHand";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel } from "@/tables/tableName";
// The end of a card payment may come after a reload, before any order is looked at.
import "./money/collectBalance";
import { applyOrderEvent, type OrderEvent, replaceOrder, withoutOrder } from "./liveOrders";
import { onOrderPaid, type OrderPrints, takeMoney } from "./money/collectOrder";

const MAX_PENDING_EVENTS = 500;

const listeners = new Set<(order: Order) => void>();

const tellListeners = (order: Order): void => listeners.forEach((listener) => listener(order));

/**
 * Hears of every order that changes, on whatever till, also of those that are in no list here. Gives back how to stop.
 */
export function onOrderHeard(listener: (order: Order) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export interface OrdersState {
  /** The restaurant's orders in progress, the latest first. */
  orders: Order[];
  isInitialized: boolean;
  isLoading: boolean;
  loadError: boolean;
  /** What the event channel said while the orders were being loaded. */
  pendingEvents: OrderEvent[];
  initLoad: () => Promise<void>;
  onOrderCreated: (order: Order) => void;
  onOrderUpdated: (order: Order) => void;
  onOrderRefunded: (orderId: string) => void;
  /**
   * Books the payment of an order at the counter, as the person saw it, then opens the drawer and prints what this till
   * prints by itself. False when somebody else had taken the money.
   */
  confirmOrder: (
    order: Order,
    method?: CheckoutMethod,
    details?: PaymentDetails,
    prints?: OrderPrints,
  ) => Promise<boolean>;
  rejectOrder: (orderId: string) => Promise<void>;
  cancelOrder: (orderId: string) => Promise<void>;
  /** Moves an order on through the kitchen, also while the server is away. */
  advanceStatus: (orderId: string, status: OrderStatus) => Promise<void>;
  /** Takes a ready order back to preparation. */
  revertStatus: (orderId: string) => Promise<void>;
  fireHeldItem: (orderId: string, itemId: string) => Promise<void>;
}

/**
 * Closes the message that an order awaits its payment, which leads to the history. One about a card that may have been
 * charged has no link, and stays.
 */
export function settleLinkedNotice({ id }: Pick<Order, "id">): void {
  const { notifs, settleNotif } = notifStore.getState();
  if (notifs.some(({ about, link }) => about === id && link)) settleNotif(id);
}

/** A table keeps only what is still to be paid. */
const releaseSettled = (order: Order) => {
  const { id, status, paymentMethod, tip, source } = order;
  followMoneyInHand(order);
  const { tables, followOrder, markOrderPaid, releaseOrder } = tableStore.getState();
  // Paid at its table, or on another till.
  if (!isUnpaid(order)) settleLinkedNotice({ id });

  if (isPaid(order)) {
    // The counter may have changed it at that moment: the table's deals are those of what was paid.
    followOrder(order);
    markOrderPaid(id, tip, paymentMethod);
  } else if (status === "CANCELLED") {
    const tableId = releaseOrder(id);
    const name = tables.find((table) => table.id === tableId)?.name;
    if (name && source === "WAITER_APP" && !isCancelledHere(id))
      notifStore
        .getState()
        .addNotif(
          tr("{{p0}} : article annulé depuis l’app serveurs, retiré de la table", { p0: tableLabel(name) }),
          "info",
          {
            link: `/tables/${tableId}`,
          },
        );
  }
};

/** Without the local stand-ins of offline sales that have arrived: the server's own orders are in the list. */
function withoutArrivedSales(orders: Order[]): Order[] {
  const isLocal = ({ id }: Order) => id.startsWith(OFFLINE_ORDER_PREFIX);
  if (!orders.some(isLocal)) return orders;

  const { offlineQueue, rejectedOfflineOrders } = ConnectionStore.getState();
  const waiting = new Set([...offlineQueue, ...rejectedOfflineOrders].map(({ id }) => id));
  return orders.filter((order) => !isLocal(order) || waiting.has(order.id));
}

const ADVANCED: Partial<Record<OrderStatus, () => string>> = {
  PREPARING: () => tr("Envoyé en cuisine"),
  COMPLETED: () => tr("Commande servie"),
};

/** Whoever eats here pays afterwards. Who takes it away is gone. */
const isLeavingUnpaid = (order: Order): boolean =>
  order.serviceMode === "TAKEAWAY" && (isDeferredUnpaid(order) || balanceOf(order) > 0);

export const ordersStore = createStore<OrdersState>()((set, get) => {
  let loading: Promise<void> | undefined;
  let isLoadWanted = false;

  const receive = (event: OrderEvent) => {
    cacheOrder(event.order);
    tellListeners(event.order);
    const { isInitialized, isLoading, pendingEvents, orders } = get();
    set({
      // The board shows what is known while it is read again.
      ...(isInitialized ? { orders: applyOrderEvent(orders, event) } : {}),
      ...(isInitialized && !isLoading ? {} : { pendingEvents: [...pendingEvents, event].slice(-MAX_PENDING_EVENTS) }),
    });
  };

  const find = (orderId: string) => get().orders.find(({ id }) => id === orderId);

  /** The copy that the order lists show while the server is away. */
  const cacheWithStatus = (orderId: string, status: OrderStatus) => {
    const order = find(orderId);
    if (order) cacheOrder({ ...order, status, updatedAt: currentTime().toISOString() });
  };

  /** Only the status: the held time stays, so that the server's own update replaces the order. */
  const showStatus = (orderId: string, status: OrderStatus) => {
    cacheWithStatus(orderId, status);
    set(({ orders }) => ({ orders: orders.map((order) => (order.id === orderId ? { ...order, status } : order)) }));
  };

  /** Moves the order and shows what came of it: a colleague may have brought it further meanwhile. */
  const moveOn = async (orderId: string, status: OrderStatus) => {
    const moved = await updateKdsStatus(orderId, status, find(orderId)?.status);
    if (isRecord(moved)) receive({ type: "updated", order: orderFrom(moved) });
    else if (status === "COMPLETED") {
      cacheWithStatus(orderId, status);
      set(({ orders }) => ({ orders: withoutOrder(orders, orderId) }));
    } else showStatus(orderId, status);
  };

  /** Cancels an order, in the kitchen too. */
  const takeBack = async (orderId: string, cancel: () => Promise<unknown>) => {
    const order = find(orderId);
    await (order ? takeBackHere(order, cancel) : cancel());
  };

  const orFail = async <T>(log: string, message: () => string, action: () => Promise<T>): Promise<T> => {
    try {
      return await action();
    } catch (error) {
      console.error(log, error);
      followRefusal(error);
      toast(apiErrorMessage(error, message()), "error");
      throw error;
    }
  };

  const load = async () => {
    const token = authStore.getState().token;
    set({ isLoading: true, loadError: false });
    let loaded: Order[] | undefined;

    try {
      loaded = await fetchActiveOrders();
    } catch (error) {
      console.error("Erreur chargement commandes:", error);
    }

    // The orders of a session that has ended belong on nobody's screen.
    if (token !== null && authStore.getState().token === null) {
      set({ isLoading: false });
      return;
    }

    const { orders, pendingEvents } = get();
    set({
      // After a failed load the events still say what has changed.
      orders: withoutArrivedSales(pendingEvents.reduce(applyOrderEvent, loaded ?? orders)),
      isInitialized: true,
      isLoading: false,
      loadError: loaded === undefined,
      pendingEvents: [],
    });
    // While the connection was lost no event came: an open panel would go on showing the order as it was.
    if (loaded) for (const order of get().orders) tellListeners(order);
  };

  return {
    orders: [],
    isInitialized: false,
    isLoading: false,
    loadError: false,
    pendingEvents: [],

    initLoad: async () => {
      // A load that began before a reconnection may miss what happened since: it is followed by another.
      isLoadWanted = true;
      loading ??= (async () => {
        while (isLoadWanted) {
          isLoadWanted = false;
          await load();
        }
      })().finally(() => {
        loading = undefined;
      });
      await loading;
    },

    onOrderCreated: (order) => receive({ type: "created", order }),
    onOrderUpdated: (order) => {
      receive({ type: "updated", order });
      releaseSettled(order);
    },
    onOrderRefunded: (orderId) => {
      set(({ orders }) => ({ orders: withoutOrder(orders, orderId) }));
      // The event only names the order, and a plain server need send no other.
      fetchOrder(orderId).then(tellListeners, () => undefined);
    },

    confirmOrder: async (order, method = "COUNTER", details, prints) => {
      if (trainingGuard()) return false;

      return orFail(
        "Erreur confirmation paiement:",
        () => tr("Erreur lors de la confirmation"),
        () => takeMoney(order, method, details, prints),
      );
    },

    rejectOrder: async (orderId) => {
      if (trainingGuard()) return;
      await orFail(
        "Erreur rejet paiement:",
        () => tr("Erreur lors du rejet"),
        async () => {
          await takeBack(orderId, () => rejectCounterPayment(orderId));
          set(({ orders }) => ({ orders: withoutOrder(orders, orderId) }));
          toast(tr("Paiement rejete — commande annulee"), "info");
        },
      );
    },

    cancelOrder: async (orderId) => {
      if (trainingGuard()) return;
      await orFail(
        "Erreur annulation commande:",
        () => tr("Erreur lors de l'annulation"),
        async () => {
          await takeBack(orderId, () => updateKdsStatus(orderId, "CANCELLED"));
          cacheWithStatus(orderId, "CANCELLED");
          set(({ orders }) => ({ orders: withoutOrder(orders, orderId) }));
          toast(tr("Commande annulée"), "info");
        },
      );
    },

    advanceStatus: (orderId, status) =>
      orFail(
        "Erreur avancement statut:",
        () => tr("Erreur lors de la mise à jour"),
        async () => {
          const order = find(orderId);

          if (status === "COMPLETED" && order && withoutTakenBack(order).items.some(({ isHeld }) => isHeld)) {
            // Off the board, nobody would ever send that dish.
            toast(
              tr(
                "Un article « Plus tard » n'est pas encore parti en cuisine : envoyez-le avant de remettre la commande.",
              ),
              "info",
            );
            return;
          }

          await moveOn(orderId, status);

          if (status === "COMPLETED" && order && isLeavingUnpaid(order)) {
            const message = tr("Commande #{{p0}} remise sans être payée", { p0: getDisplayOrderNumber(order) });
            // Pressed, it opens the order: the customer may still stand there.
            notifStore.getState().addNotif(message, "warning", { link: aboutOrder(orderId).link });
            return;
          }

          toast((ADVANCED[status] ?? (() => tr("Commande prête")))(), status === "COMPLETED" ? "success" : "info");
        },
      ),

    revertStatus: async (orderId) => {
      const order = find(orderId);
      if (!order) return;

      if (order.isFinalized) {
        toast(tr("Commande finalisee — retour interdit (NF525)"), "error");
        return;
      }

      if (order.status !== "READY") return;

      try {
        await moveOn(orderId, "PREPARING");
        toast(tr('Retour a "En preparation"'), "info");
      } catch {
        toast(tr("Erreur retour statut"), "error");
      }
    },

    fireHeldItem: (orderId, itemId) =>
      orFail(
        "Erreur envoi article cuisine:",
        () => tr("Erreur lors de l'envoi en cuisine"),
        async () => {
          const order = find(orderId);
          const sent = order ? await sendHeldDish(order, itemId) : (await fireOrderItem(orderId, itemId)).order;
          // As it is by now: another of its dishes may have been sent meanwhile.
          const known = find(orderId);
          const shown = sent ?? (known && withDishSent(known, itemId));

          if (shown) {
            cacheOrder(shown);
            set(({ orders }) => ({ orders: replaceOrder(orders, shown) }));
          }

          // Else the dish's table would hear of it as of a colleague's change.
          tableStore.getState().endKeptBack(itemId);

          toast(
            sent ? tr("Article envoyé en cuisine") : tr("Article envoyé en cuisine — synchronisation en attente"),
            "info",
          );
        },
      ),
  };
});

/**
 * A refusal for what somebody else did brings the order as it is now: every screen that shows it goes on from there.
 */
export function followRefusal(error: unknown): void {
  const { order } = failedAnswer(error).body;
  if (isRecord(order)) ordersStore.getState().onOrderUpdated(orderFrom(order));
}

onSaid(() => {
  const { orders } = ordersStore.getState();
  const said = orders.map(withSaid);
  const changed = said.filter((order, index) => order !== orders[index]);
  if (changed.length === 0) return;

  ordersStore.setState({ orders: said });
  for (const order of changed) tellListeners(cacheOrder(order));
});
onOrderPaid((paid) => {
  ordersStore.setState(({ orders }) => ({ orders: replaceOrder(orders, paid) }));
  tellListeners(paid);
  releaseSettled(paid);
});
ConnectionStore.subscribe((state, previous) => {
  if (state.offlineQueue !== previous.offlineQueue)
    ordersStore.setState(({ orders }) => ({ orders: withoutArrivedSales(orders) }));
});
// A refund may have lost its answer before the page was loaded anew. What gives money back is seldom needed otherwise.
onConnection(async () => {
  if (unansweredRefunds().length > 0) await (await import("./money/refunds")).tellUnheardRefunds();
});
onLogout(() => ordersStore.setState({ orders: [], isInitialized: false, pendingEvents: [] }));
