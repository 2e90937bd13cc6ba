import { io, type Socket } from "socket.io-client";
import { assistantSwitch } from "@/back_office/assistant/assistantSwitch";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { createLook } from "@/core/connection/lookAgain";
import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import { refreshRights } from "@/core/permissions/permissionsStore";
import { refreshRestaurantInfo } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { absoluteApiUrl } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { resumeKitchenChanges } from "@/kitchen/changes/kitchenChanges";
import { sweepRecentExternalOrders } from "@/kitchen/outside/externalOrderPrinting";
import { hasOpenTableSends } from "@/kitchen/table/openTableSends";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { ordersStore } from "@/orders/ordersStore";
import { openCollections } from "@/payments/collect/collect";
import { hasOpenBookings } from "@/payments/collect/openBookings";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { tellTables } from "@/tables/otherTills/tellTables";
import { tableStore } from "@/tables/store/tableStore";
import { brandThemeStore } from "@/ui/theme";
import { handleServerEvents } from "./serverEvents";

/** React opens and closes an effect twice while developing: only the second channel gets as far as the server. */
const CONNECT_DELAY_MS = 50;
const RECONNECT_DELAY_MS = 1000;
const MAX_RECONNECT_DELAY_MS = 5000;
const LOOK_AGAIN_MS = 10_000;

const ordersLook = createLook(catchUpOrders);

async function catchUpOrders(): Promise<void> {
  try {
    await ordersStore.getState().initLoad();
    // What was ordered meanwhile is not in the list yet, and nobody will announce it to the kitchen again.
    if (ordersStore.getState().loadError) ordersLook.in(LOOK_AGAIN_MS);
    await sweepRecentExternalOrders(ordersStore.getState().orders);
    await catchUpWaiterKitchenTickets();
    await resumeKitchenChanges();
  } catch (error) {
    reportError("useSocket:initLoadOnConnect", error);
  }
}

/** What sends to the kitchen comes with the table picker: nobody else need wait for it. */
async function catchUpTableSends(): Promise<void> {
  try {
    if (hasOpenTableSends()) await (await import("@/kitchen/table/sendTableItems")).resumeTableSends();
  } catch (error) {
    reportError("useSocket:tableSends", error);
  }
}

/** Tables that were paid while the server could not hear of it. */
async function catchUpTableBookings(): Promise<void> {
  try {
    if (Object.values(tableStore.getState().sessions).some(({ booking }) => booking))
      await (await import("@/dining/settlement/service/resumeBookings")).resumeTableBookings();
  } catch (error) {
    reportError("useSocket:tableBookings", error);
  }
}

/** Sales that were being paid when the page was loaded anew: the kitchen waits for them, whatever page is open. */
async function catchUpSales(): Promise<void> {
  try {
    if (hasOpenBookings() || openCollections().length > 0)
      await (await import("@/register/checkout/resumeSales")).resumeSales();
  } catch (error) {
    reportError("useSocket:sales", error);
  }
}

function catchUp(isReconnection: boolean): void {
  const { markServerReachable, processOfflineQueue, bumpMenuRefresh } = ConnectionStore.getState();
  markServerReachable();
  void processOfflineQueue().catch(() => undefined);
  void catchUpOrders();
  void catchUpTableSends();
  void catchUpSales();
  // Before the money of tables is told: another till may have gone on with one.
  void tellTables({ isAsked: true }).then(catchUpTableBookings);
  tableStore
    .getState()
    .loadFloorPlanFromBackend()
    .catch((error: unknown) => reportError("useSocket:loadFloorPlanOnConnect", error));
  // The one on this device may be weeks old: every receipt prints it.
  refreshRestaurantInfo().catch((error: unknown) => reportError("useSocket:restaurantInfo", error));
  // A setting that was saved while the channel was closed was announced to nobody here. So was one between the till's
  // start, or a change of person, and its first connection.
  void businessStore.getState().loadConfig();
  void salesRulesStore.getState().load();
  void assistantSwitch.getState().load();
  void brandThemeStore.getState().load();
  if (!isReconnection) return;
  void refreshRights();
  // Its drawer may have been counted from another till.
  void cashSessionStore
    .getState()
    .syncCurrentSession()
    .catch(() => undefined);
  // The same for a price or a sold-out dish.
  bumpMenuRefresh();
}

export interface RealtimeChannel {
  socket: Socket;
  close: () => void;
}

/** Opens the event channel of a session and keeps it open through every change of network. */
export function openRealtimeChannel(token: string, apiUrl: string): RealtimeChannel {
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
  const stopEvents = handleServerEvents(socket);
  const markUnreachable = () => ConnectionStore.getState().markServerUnreachable();
  let hasConnected = false;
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
    catchUp(hasConnected);
    hasConnected = true;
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

    notifStore.getState().addNotif(tr("Temps reel indisponible, mode hors ligne conserve"), "info");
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
      ordersLook.stop();
      stopEvents();
      window.removeEventListener("online", reconnect);
      window.removeEventListener("focus", reconnect);
      document.removeEventListener("visibilitychange", onVisibility);
      socket.removeAllListeners();
      socket.disconnect();
    },
  };
}
