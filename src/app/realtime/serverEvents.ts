import type { Socket } from "socket.io-client";
import { assistantSwitch } from "@/back_office/assistant/assistantSwitch";
import { businessStore } from "@/core/business/businessStore";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { BusinessFeatures } from "@/core/business/features";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { atMostEvery } from "@/core/lib/atMostEvery";
import { asRecord, asText, isRecord } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { orderFrom } from "@/core/orders/service/saidDishes";
import { refreshRights } from "@/core/permissions/permissionsStore";
import { hapticSuccess } from "@/core/platform/haptics";
import { notifyOrderReady } from "@/core/platform/notifications";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import type { RestaurantInfo } from "@/core/session/user";
import { tr } from "@/i18n";
import { hearOfOutsideOrder, hearOfRefund } from "@/kitchen/outside/cancelledOutside";
import { printExternalOrderKitchenTicket } from "@/kitchen/outside/externalOrderPrinting";
import { hearOfKitchenTicket } from "@/kitchen/outside/waiterKitchenTickets";
import { hearOfChangedOrder } from "@/kitchen/queue/kitchenRetries";
import { watchKitchenChange } from "@/kitchen/spoken/kitchenReach";
import { ordersStore } from "@/orders/ordersStore";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenReceiptCustomization, ReceiptCustomization } from "@/settings/receipts/layouts";
import { floorPlan } from "@/tables/floor/floorPlan";
import { onOpenTablesChanged } from "@/tables/otherTills/otherTills";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";
import { reconcileTableBills } from "@/tables/sync/tableStatusSync";
import { tableLinkFromKitchenNote } from "@/tables/tableLink";
import { brandThemeStore } from "@/ui/theme";
import { playThreeToneChime, playTwoToneChime } from "./chimes";

const TABLE_BILLS_QUIET_MS = 400;

/** Orders that customers place by themselves, and what the till calls where they came from. */
const ORDER_ALERT_SOURCE_LABELS: Readonly<Record<string, () => string>> = {
  CLICK_COLLECT: () => tr("Click & Collect"),
  TABLE_QR: () => tr("QR Table"),
};

function announceNewOrder(order: Order): void {
  const label = ORDER_ALERT_SOURCE_LABELS[order.source ?? ""];

  if (!label) {
    playTwoToneChime();
    return;
  }

  playThreeToneChime();
  const link = tableLinkFromKitchenNote(order.kitchenNote, tableStore.getState());
  const message = tr("Nouvelle commande {{p0}}{{p1}}", {
    p0: label(),
    p1: order.customerName ? ` — ${order.customerName}` : "",
  });

  notifStore.getState().addNotif(message, "info", link ? { link } : {});
}

/** What a table does with its dishes is loaded with its screen: a till without tables does without. */
async function followAtTable(order: Order): Promise<void> {
  if (sessionOfOrder(order.id)) await (await import("@/tables/sync/followOrders")).onTableOrderChanged(order);
}

/** What the register does with an order is loaded with it. */
async function followInRegister(order: Order): Promise<void> {
  if (editingOrderStore.getState().editingOrder?.id === order.id)
    (await import("@/register/checkout/edits/followColleague")).onEditedOrderHeard(order);
}

/** An order has changed: every part of the till that has to do with it goes on from there. */
export function hearOfOrder(order: Order): void {
  ordersStore.getState().onOrderUpdated(order);
  followAtTable(order).catch((error: unknown) => reportError("serverEvents:followAtTable", error));
  followInRegister(order).catch((error: unknown) => reportError("serverEvents:followInRegister", error));
}

const withOrder = (handle: (order: Order) => void) => (payload: unknown) => {
  if (isRecord(payload) && typeof payload.id === "string") handle(orderFrom(payload));
};

const MENU_EVENTS = ["stock:updated", "menu:updated", "combo:updated", "dailySpecial:updated"];
/** An import is told article by article. Every till that read the whole menu each time would hold it up. */
const MENU_PAUSE_MS = 1000;

type Handler = (payload: unknown) => void;

/** What the kitchen gets goes on while nobody is at the till. */
const KITCHEN_HANDLERS: Readonly<Record<string, Handler>> = {
  "order:created": withOrder((order) => void printExternalOrderKitchenTicket(order)),
  "order:updated": withOrder((order) => {
    void printExternalOrderKitchenTicket(order);
    hearOfChangedOrder(order.id);
    void hearOfOutsideOrder(order);
  }),
  "order:refunded": (payload) => {
    const orderId = asText(asRecord(payload).orderId);
    if (!orderId) return;
    hearOfChangedOrder(orderId);
    hearOfRefund(orderId).catch((error: unknown) => reportError("serverEvents:refund", error));
  },
  "table-bill:kitchen-ticket": (payload) => {
    const { eventId, mayGrow, place, orderId } = asRecord(payload);
    if (typeof eventId === "string") hearOfKitchenTicket(eventId, mayGrow === true, asText(place), asText(orderId));
  },
};

const HANDLERS: Readonly<Record<string, Handler>> = {
  "order:created": withOrder((order) => {
    ordersStore.getState().onOrderCreated(order);
    announceNewOrder(order);
  }),
  "order:updated": withOrder((order) => {
    hearOfOrder(order);
    if (order.status !== "READY") return;
    void hapticSuccess();
    void notifyOrderReady(getDisplayOrderNumber(order));
  }),
  "order:refunded": (payload) => {
    const orderId = asText(asRecord(payload).orderId);
    if (orderId) ordersStore.getState().onOrderRefunded(orderId);
  },
  "table-bill:kitchen-ticket": (payload) => {
    const { eventId, changedAt, place } = asRecord(payload);
    if (typeof eventId === "string" && changedAt === getDeviceId()) watchKitchenChange(eventId, asText(place) ?? "");
  },
  "table-hold:changed": onOpenTablesChanged,
  "cash:closed": (payload) => {
    if (asRecord(payload).deviceId === getDeviceId())
      void cashSessionStore
        .getState()
        .syncCurrentSession()
        .catch(() => undefined);
  },
  "stock:counted": () => ConnectionStore.getState().bumpStockCount(),
  "config:updated": (payload) => {
    const { enabledFeatures, config, salesRules, aiAssistantEnabled, brandTheme, rights } = asRecord(payload);
    if (rights === true) void refreshRights();
    if (isRecord(config)) businessStore.getState().applyConfig(config);
    if (isRecord(salesRules)) salesRulesStore.getState().receive(salesRules);
    if (typeof aiAssistantEnabled === "boolean") assistantSwitch.getState().receive(aiAssistantEnabled);
    if (isRecord(brandTheme)) brandThemeStore.getState().receive(brandTheme);
    if (!isRecord(enabledFeatures)) return;

    const isShared = () => businessStore.getState().features.sharedFloorPlan;
    const wasShared = isShared();
    businessStore.getState().applyFeaturesUpdate(enabledFeatures as Partial<BusinessFeatures>);
    if (isShared() !== wasShared) void floorPlan.loadFloorPlanFromBackend();
  },
  "deviceSettings:updated": (payload) => {
    const { receiptCustomization, kitchenReceiptCustomization } = asRecord(payload);
    const { applyRemoteReceiptCustomization, applyRemoteKitchenReceiptCustomization } = deviceSettingsStore.getState();
    if (isRecord(receiptCustomization))
      applyRemoteReceiptCustomization(receiptCustomization as unknown as ReceiptCustomization);
    if (isRecord(kitchenReceiptCustomization))
      applyRemoteKitchenReceiptCustomization(kitchenReceiptCustomization as unknown as KitchenReceiptCustomization);
  },
  "restaurant:updated": (payload) => {
    const { restaurantInfo } = asRecord(payload);
    if (isRecord(restaurantInfo)) authStore.getState().setRestaurantInfo(restaurantInfo as RestaurantInfo);
  },
  "floor:overview:updated": (payload) => floorPlan.applyFloorOverviewEvent(payload),
};

/** Hears what concerns the kitchen's printers, and nothing else: a locked till shows and announces nothing. */
export function handleKitchenEvents(socket: Socket): void {
  for (const [event, handle] of Object.entries(KITCHEN_HANDLERS)) socket.on(event, handle);
}

/** Turns what the server says into calls on the stores that own the data. Gives back how to stop what is pending. */
export function handleServerEvents(socket: Socket): () => void {
  for (const [event, handle] of Object.entries(HANDLERS)) socket.on(event, handle);

  for (const change of ["created", "updated", "deleted"] as const) {
    socket.on(`floor:room:${change}`, (payload: unknown) => floorPlan.applyFloorRoomEvent(change, payload));
    socket.on(`floor:table:${change}`, (payload: unknown) => floorPlan.applyFloorTableEvent(change, payload));
    socket.on(`floor:decor:${change}`, (payload: unknown) => floorPlan.applyFloorDecorEvent(change, payload));
  }

  const menuRefresh = atMostEvery(MENU_PAUSE_MS, () => ConnectionStore.getState().bumpMenuRefresh());
  for (const event of MENU_EVENTS) socket.on(event, menuRefresh.run);
  let billsTimer: ReturnType<typeof setTimeout> | undefined;
  socket.on("table-bill:updated", () => {
    clearTimeout(billsTimer);
    billsTimer = setTimeout(() => void reconcileTableBills(), TABLE_BILLS_QUIET_MS);
  });

  return () => {
    clearTimeout(billsTimer);
    menuRefresh.stop();
  };
}
