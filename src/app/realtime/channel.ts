import { io, type Socket } from "socket.io-client";
import { assistantSwitch } from "@/back_office/assistant/assistantSwitch";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore, hearOfServer } from "@/core/connection/connectionStore";
import { onConnection, whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/service/orderService";
import { refreshRights } from "@/core/permissions/permissionsStore";
import { refreshRestaurantInfo } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { absoluteApiUrl } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { catchUpCancelledOrders } from "@/kitchen/outside/cancelledOutside";
import { sweepRecentExternalOrders } from "@/kitchen/outside/externalOrderPrinting";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { endRequests } from "@/kitchen/queue/cancelledOrders";
import { hasOpenTableSends } from "@/kitchen/table/tableSends";
import { ordersStore } from "@/orders/ordersStore";
import { forgetToday } from "@/orders/todayOrders";
import { hasOpenCollections } from "@/payments/collect/openCollections";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { floorPlan } from "@/tables/floor/floorPlan";
import { tellTables } from "@/tables/otherTills/tellTables";
import { unpaidOrderIds } from "@/tables/rules/money";
import { tableStore } from "@/tables/store/tableStore";
import { brandThemeStore } from "@/ui/theme";
import { handleKitchenEvents, handleServerEvents, hearOfOrder } from "./serverEvents";

/** React opens and closes an effect twice while developing: only the second channel gets as far as the server. */
const CONNECT_DELAY_MS = 50;
const RECONNECT_DELAY_MS = 1000;
const MAX_RECONNECT_DELAY_MS = 5000;

async function readOrders(): Promise<void> {
  await ordersStore.getState().initLoad();
  // What was ordered meanwhile is not in the list yet, and nobody will announce it to the kitchen again.
  await sweepRecentExternalOrders(ordersStore.getState().orders);
}

whileOpen(() => ordersStore.getState().loadError, readOrders);

/** The code that goes on with these comes with its screens: nobody else need wait for it. */
onConnection(async () => {
  const hasTableMoney = Object.values(tableStore.getState().sessions).some(
    ({ booking, guestPart, payments }) => booking ?? guestPart ?? payments.length > 0,
  );

  await Promise.all([
    hasOpenTableSends() && import("@/kitchen/table/sendTableItems"),
    hasTableMoney && import("@/dining/settlement/service/payTable"),
    hasOpenCollections() && import("@/register/checkout/earlier/resumeSales"),
  ]);
});

const report = (what: string) => (error: unknown) => reportError(`useSocket:${what}`, error);

/**
 * What others have paid, cancelled or changed meanwhile of a table's orders. What is paid and served is on no list of
 * open orders.
 */
async function hearOfTables(): Promise<void> {
  const { orders, loadError } = ordersStore.getState();
  if (loadError) return;
  const orderIds = Object.values(tableStore.getState().sessions).flatMap(unpaidOrderIds);

  for (const orderId of orderIds) {
    const order =
      orders.find(({ id }) => id === orderId) ?? (await fetchOrder(orderId).catch(report("tableOrdersOnConnect")));

    // One that cannot be read keeps no other table from being heard of.
    if (order) hearOfOrder(order);
  }
}

/** What was announced while the channel was closed is announced to nobody here: it is read. */
function readNews(isMissed: boolean, isLocked: boolean): void {
  forgetToday();
  const read = readOrders();
  read.then(catchUpWaiterKitchenTickets).catch(report("initLoadOnConnect"));
  read.then(() => catchUpCancelledOrders(ordersStore.getState().orders)).catch(report("cancelledOrdersOnConnect"));
  void endRequests();
  if (isLocked) return;

  read.then(hearOfTables).catch(report("tableOrdersOnConnect"));
  void tellTables({ isAsked: true });
  floorPlan.loadFloorPlanFromBackend().catch(report("loadFloorPlanOnConnect"));
  // The one on this device may be weeks old: every receipt prints it.
  refreshRestaurantInfo().catch(report("restaurantInfo"));
  // So was a setting that was saved between the till's start, or a change of person, and its first connection.
  void businessStore.getState().loadConfig();
  void salesRulesStore.getState().load();
  void assistantSwitch.getState().load();
  void brandThemeStore.getState().load();
  if (!isMissed) return;

  void refreshRights();
  // Its drawer may have been counted from another till.
  void cashSessionStore
    .getState()
    .syncCurrentSession()
    .catch(() => undefined);
  // The same for a price or a sold-out dish.
  ConnectionStore.getState().bumpMenuRefresh();
}

export interface RealtimeChannel {
  socket: Socket;
  close: () => void;
}

/**
 * Opens the event channel of a session and keeps it open through every change of network. While the till is locked it
 * only prints for the kitchen.
 */
export function openRealtimeChannel(token: string, apiUrl: string, isLocked = false): RealtimeChannel {
  const socket = io(absoluteApiUrl(apiUrl), {
    auth: { token },
    autoConnect: false,
    // Not shared with the channel that it replaces, which is still closing.
    forceNew: true,
    reconnection: true,
    reconnectionAttempts: Number.POSITIVE_INFINITY,
    reconnectionDelay: RECONNECT_DELAY_MS,
    reconnectionDelayMax: MAX_RECONNECT_DELAY_MS,
    transports: ["websocket", "polling"],
    tryAllTransports: true,
  });

  handleKitchenEvents(socket);
  const stopEvents = isLocked ? undefined : handleServerEvents(socket);
  /** Whether the till has been without the channel since it last read. */
  let isMissed = false;

  const markUnreachable = () => {
    isMissed = true;
    hearOfServer(false);
  };

  let timer = setTimeout(() => socket.connect(), CONNECT_DELAY_MS);

  /**
   * The client gives up by itself when the server turned it away; nothing but a refused session may end the channel.
   */
  const keepTrying = () => {
    if (socket.active) return;
    clearTimeout(timer);
    timer = setTimeout(() => socket.connect(), MAX_RECONNECT_DELAY_MS);
  };

  socket.on("connect", () => {
    hearOfServer(true);
    readNews(isMissed, isLocked);
    isMissed = false;
  });
  socket.on("disconnect", () => {
    markUnreachable();
    keepTrying();
  });
  socket.on("connect_error", (error) => {
    if (!/auth/i.test(error.message)) {
      markUnreachable();
      keepTrying();
      return;
    }

    if (!isLocked) notifStore.getState().addNotif(tr("Temps reel indisponible, mode hors ligne conserve"), "info");
    socket.disconnect();
  });

  const reconnect = () => {
    if (socket.connected) return;
    socket.auth = { token: authStore.getState().token };
    socket.connect();
  };

  const onVisibility = () => {
    if (document.visibilityState === "visible") reconnect();
  };

  window.addEventListener("online", reconnect);
  window.addEventListener("focus", reconnect);
  document.addEventListener("visibilitychange", onVisibility);

  return {
    socket,
    close: () => {
      clearTimeout(timer);
      stopEvents?.();
      forgetToday();
      window.removeEventListener("online", reconnect);
      window.removeEventListener("focus", reconnect);
      document.removeEventListener("visibilitychange", onVisibility);
      socket.removeAllListeners();
      socket.disconnect();
    },
  };
}
