import { createStore } from "zustand/vanilla";
import { replayAdminMutations } from "@/core/adminQueue/adminReplay";
import { sessionOpenedAt, SOLD_UNOPENED_KEY } from "@/core/cash/openedAt";
import { reportError } from "@/core/errors/reportError";
import { HEALTH_PATH, onServerAnswer } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { storage } from "@/core/lib/storage";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { notifStore } from "@/core/notify/notifStore";
import { buildOfflineOrder, type OfflineOrder } from "@/core/orders/offlineOrder";
import { OFFLINE_ORDER_PREFIX } from "@/core/orders/order";
import { cacheOrder } from "@/core/orders/service/orderCaches";
import type { RegisterOrderInput, RequestLine } from "@/core/orders/service/orderRequest";
import type { OfflinePriceLines } from "@/core/payments/offlineSaleRules";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { authStore } from "@/core/session/authStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { isSameRestaurant, onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { probeServerHealth, wasSilent } from "../http/health";
import { retry } from "../lib/retry";
import { withWindowLock } from "../lib/windowLock";
import {
  loadSaleQueues,
  markSaleSynced,
  mergeSaleQueues,
  OFFLINE_QUEUE_KEY,
  OFFLINE_REJECTED_KEY,
  type OfflineSaleEntry,
  type SaleQueues,
  SALES_LOCK,
  saveSaleQueues,
} from "./offlineQueues";
import { createSaleReplay, OFFLINE_RETRY_DELAY_MS } from "./saleReplay";

const SINCE_KEY = "caisse_offline_since";
const HEARTBEAT_KEY = "caisse_last_heartbeat";

export interface ConnectionState extends SaleQueues {
  isServerReachable: boolean;
  /**
   * Counts up whenever what has failed is worth another try: the server is back, or has failed at a call some seconds
   * ago. Screens read again with it, and all that waits for the server goes on.
   */
  retryTick: number;
  /**
   * Counts up whenever the menu, its stock, its combos or its specials changed on the server, or may have while the
   * till could not hear of it.
   */
  menuRefreshTick: number;
  /**
   * Counts up whenever sales changed what is left of something that still sells: no menu shows that, the stock page
   * does.
   */
  stockCountTick: number;
  lastServerContact: number | null;
  offlineSince: number | null;
  isProcessingQueue: boolean;
  markServerReachable: () => void;
  markServerUnreachable: () => void;
  /** Writes the sale down, and gives back the local order to show and print. */
  addToOfflineQueue: (
    payload: RegisterOrderInput,
    paymentMethod?: CheckoutMethod,
    paymentDetails?: PaymentDetails,
    priceLines?: OfflinePriceLines,
  ) => OfflineOrder;
  removeFromOfflineQueue: (id: string) => void;
  rejectOfflineOrder: (id: string, reason: string) => void;
  /** Sends the refused sales again, after those that wait. */
  retryRejectedOfflineOrders: () => void;
  /** Takes in what the start-up restored into the device's storage. */
  reloadPersistedQueues: () => void;
  bumpMenuRefresh: () => void;
  bumpStockCount: () => void;
  /** Sends the waiting sales of the signed-in restaurant, oldest first. */
  processOfflineQueue: () => Promise<void>;
}

const readTime = (key: string): number | null => Number(storage.get(key)) || null;

/** The lines as the customer paid them: by the time that they are sent, the menu may have changed. */
const soldLines = ({ items }: RegisterOrderInput, priceLines?: OfflinePriceLines): RequestLine[] =>
  items.map((line, index) => {
    const { taxRate, formula } = priceLines?.lines[index] ?? {};
    return { ...line, soldOffline: { ...(taxRate === undefined ? {} : { taxRate }), ...(formula ? { formula } : {}) } };
  });

/** A sale is never older than its drawer: by a clock that is slow, its cash would belong to the one before. */
function saleTime(drawerOpenedAt = ""): string {
  const now = currentTime();
  const opened = new Date(drawerOpenedAt);
  return (opened > now ? opened : now).toISOString();
}

const replayEdits = () =>
  void replayAdminMutations().catch((error: unknown) => reportError("OfflineAdminSync:syncFailed", error));

let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Between two tries at a server that fails at some calls and answers others. */
const RETRY_MS = 3000;
let nextTry: ReturnType<typeof setTimeout> | undefined;

/** What the till believes of its server, and the sales that wait for it. */
export const ConnectionStore = createStore<ConnectionState>()((set, get) => {
  let isRunWanted = false;

  /**
   * Changes the lists as they stand in the shared storage, with what this window alone knows: another window may
   * have sold, or sent sales off, since this one last looked.
   */
  const change = (edit: (queues: SaleQueues) => SaleQueues) => {
    const queues = edit(mergeSaleQueues(loadSaleQueues(), get()));
    saveSaleQueues(queues);
    set({ offlineQueue: queues.offlineQueue, rejectedOfflineOrders: queues.rejectedOfflineOrders });
  };

  const waitingSales = (restaurant: string | undefined) =>
    get().offlineQueue.filter(({ payload }) => isSameRestaurant(payload.restaurantId, restaurant ?? null));

  const retryIn = (delayMs: number) => {
    clearTimeout(retryTimer);
    retryTimer = setTimeout(
      () =>
        void get()
          .processOfflineQueue()
          .catch(() => undefined),
      delayMs,
    );
  };

  const replay = createSaleReplay({
    waiting: waitingSales,
    arrived: (id) => get().removeFromOfflineQueue(id),
    refused: (id, reason) => get().rejectOfflineOrder(id, reason),
    failed: (id, serverFailures) =>
      change((queues) => ({
        ...queues,
        offlineQueue: queues.offlineQueue.map((sale) => (sale.id === id ? { ...sale, serverFailures } : sale)),
      })),
  });

  return {
    isServerReachable: true,
    retryTick: 0,
    menuRefreshTick: 0,
    stockCountTick: 0,
    lastServerContact: readTime(HEARTBEAT_KEY),
    offlineSince: readTime(SINCE_KEY),
    ...loadSaleQueues(),
    isProcessingQueue: false,

    markServerReachable: () => {
      const { isServerReachable: wasReachable, isProcessingQueue, retryTick } = get();
      const now = currentTime().getTime();
      set({
        isServerReachable: true,
        lastServerContact: now,
        offlineSince: null,
        retryTick: wasReachable || nextTry ? retryTick : retryTick + 1,
      });
      storage.set(HEARTBEAT_KEY, String(now));
      storage.remove(SINCE_KEY);
      // The answers to a run's own calls come through here too: they must not ask for another run.
      if (isProcessingQueue || (wasReachable && waitingSales(signedInRestaurant()).length === 0)) return;

      void get()
        .processOfflineQueue()
        .catch(() => undefined);
      replayEdits();
    },

    markServerUnreachable: () => {
      const offlineSince = get().offlineSince ?? currentTime().getTime();
      storage.set(SINCE_KEY, String(offlineSince));
      set({ isServerReachable: false, offlineSince });
    },

    addToOfflineQueue: (payload, paymentMethod = "COUNTER", paymentDetails, priceLines) => {
      const session = sessionOpenedAt();
      const createdAt = saleTime(session.sessionOpenedAt);
      const { user } = authStore.getState();
      const id = `${OFFLINE_ORDER_PREFIX}${uuid()}`;
      const sold: RegisterOrderInput = {
        ...payload,
        items: soldLines(payload, priceLines),
        offlineCreatedAt: createdAt,
        ...(user ? { offlineUserId: user.id } : {}),
      };
      const order = buildOfflineOrder(id, sold, paymentMethod, paymentDetails, priceLines);
      const entry: OfflineSaleEntry = {
        id,
        payload: sold,
        paymentMethod,
        ...(paymentDetails ? { paymentDetails } : {}),
        total: order.totalAmount,
        createdAt,
        ...session,
      };

      change((queues) => ({ ...queues, offlineQueue: [...queues.offlineQueue, entry] }));
      if (!session.sessionOpenedAt) storage.set(SOLD_UNOPENED_KEY, "1");
      cacheOrder(order);
      return order;
    },

    removeFromOfflineQueue: (id) => {
      markSaleSynced(id);
      change((queues) => ({ ...queues, offlineQueue: queues.offlineQueue.filter((entry) => entry.id !== id) }));
    },

    rejectOfflineOrder: (id, rejectionReason) =>
      change((queues) => {
        const entry = queues.offlineQueue.find((sale) => sale.id === id);
        if (!entry) return queues;

        return {
          offlineQueue: queues.offlineQueue.filter((sale) => sale !== entry),
          rejectedOfflineOrders: [
            ...queues.rejectedOfflineOrders.filter((sale) => sale.id !== id),
            { ...entry, rejectionReason },
          ],
        };
      }),

    retryRejectedOfflineOrders: () => {
      change(({ offlineQueue, rejectedOfflineOrders }) => ({
        offlineQueue: [
          ...offlineQueue,
          ...rejectedOfflineOrders.map(({ rejectionReason: _reason, serverFailures: _failures, ...entry }) => entry),
        ],
        rejectedOfflineOrders: [],
      }));
      // A person asked: the pause after a server's failure was for the till's own tries.
      replay.pause.end();
      void get()
        .processOfflineQueue()
        .catch(() => undefined);
    },

    reloadPersistedQueues: () => {
      const queues = mergeSaleQueues(get(), loadSaleQueues());
      saveSaleQueues(queues);
      set(queues);
    },

    bumpMenuRefresh: () => set((state) => ({ menuRefreshTick: state.menuRefreshTick + 1 })),
    bumpStockCount: () => set((state) => ({ stockCountTick: state.stockCountTick + 1 })),

    processOfflineQueue: async () => {
      if (!runsSessionTasks()) return;

      if (get().isProcessingQueue) {
        isRunWanted = true;
        return;
      }

      isRunWanted = false;
      const restaurant = signedInRestaurant();
      if (waitingSales(restaurant).length === 0) return;

      if (replay.pause.leftMs() > 0) {
        retryIn(replay.pause.leftMs());
        return;
      }

      set({ isProcessingQueue: true });
      let retryDelay = OFFLINE_RETRY_DELAY_MS;

      try {
        const run = await withWindowLock(SALES_LOCK, (hasLock) => {
          // Another window may have sent some of them since this one last looked.
          change((queues) => queues);
          return replay.run(restaurant, hasLock);
        });

        if (!run.done) retryDelay = run.freeInMs;
      } finally {
        set({ isProcessingQueue: false });
      }

      if (!get().isServerReachable) return;
      // With nothing left to send the edits follow at once: another run would end before it gets to them.
      if (isRunWanted && waitingSales(restaurant).length > 0) return get().processOfflineQueue();

      if (waitingSales(restaurant).length > 0) retryIn(Math.max(retryDelay, replay.pause.leftMs()));
      replayEdits();
    },
  };
});

/** A network that loses every second answer is there. One that is gone loses all of them within milliseconds. */
const TRIES_TO_LOSE = 4;
let asking: Promise<boolean> | undefined;

async function ask(): Promise<boolean> {
  const { isServerReachable, markServerReachable, markServerUnreachable } = ConnectionStore.getState();

  try {
    const isHealthy = await retry(probeServerHealth, {
      attempts: isServerReachable ? TRIES_TO_LOSE : 1,
      delayMs: () => 0,
      // A dead line has kept everybody waiting for long enough.
      isWorthIt: () => !wasSilent(),
    });

    if (isHealthy) markServerReachable();
    else markServerUnreachable();
    return isHealthy;
  } catch (error) {
    markServerUnreachable();
    throw error;
  }
}

/** Asks the server how it is, and tells the whole till. Fails when it does not answer. */
export const askServer = (): Promise<boolean> => (asking ??= ask().finally(() => (asking = undefined)));

export const probeServerReachable = (): Promise<boolean> => askServer().catch(() => false);

/**
 * The server has answered somebody, or failed to. It may do both all the time: what speaks against what the till
 * believes only has it ask, or each answer would turn the header, and begin anew all that waits for the server.
 */
export function hearOfServer(isAnswering: boolean): void {
  const { isServerReachable, markServerReachable } = ConnectionStore.getState();
  if (isAnswering !== isServerReachable) void probeServerReachable();
  else if (isAnswering) markServerReachable();
}

/** What fails shortly before a try may still be under way then, and miss it. */
let isOneMissed = false;

function tryLater(): void {
  isOneMissed = nextTry !== undefined;
  nextTry ??= setTimeout(() => {
    nextTry = undefined;
    const { isServerReachable, retryTick } = ConnectionStore.getState();
    if (isServerReachable) ConnectionStore.setState({ retryTick: retryTick + 1 });
    if (isOneMissed) tryLater();
  }, RETRY_MS);
}

onServerAnswer((isAnswering, url) => {
  // The health check judges by what the answer says: an ill server answers too.
  if (url === HEALTH_PATH) return;
  if (!isAnswering && ConnectionStore.getState().isServerReachable) tryLater();
  hearOfServer(isAnswering);
});

/** Whether a call would only keep somebody waiting. The watch over the network finds out by itself when that ends. */
export const isServerSilent = (): boolean => !ConnectionStore.getState().isServerReachable && wasSilent();

/** Takes over what the shared storage holds, and puts back what only this window knows. */
function catchUpWithStorage(): void {
  const queues = mergeSaleQueues(loadSaleQueues(), ConnectionStore.getState());
  saveSaleQueues(queues);
  ConnectionStore.setState(queues);
}

onLogout(() => {
  clearTimeout(retryTimer);
  catchUpWithStorage();
  const { offlineQueue } = ConnectionStore.getState();
  if (offlineQueue.length === 0) return;

  notifStore
    .getState()
    .addNotif(
      tr(
        "{{p0}} commande(s) hors-ligne pas encore synchronisee(s) — la file d'attente est conservee jusqu'a la prochaine connexion.",
        { p0: offlineQueue.length },
      ),
      "error",
    );
});

// What another window sold or sent off shows here at once.
globalThis.addEventListener?.("storage", ({ key }) => {
  if (key === OFFLINE_QUEUE_KEY || key === OFFLINE_REJECTED_KEY) catchUpWithStorage();
});
