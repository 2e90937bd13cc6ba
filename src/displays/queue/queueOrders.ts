import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { orderStatusSurfaceClass } from "@/core/business/orderStatus";
import { asRecord, asText, isRecord } from "@/core/lib/json";
import { tr } from "@/i18n";

const LIVE_QUEUE_STATUSES = ["PENDING", "PAID", "PREPARING", "READY"] as const;
type LiveQueueStatus = (typeof LIVE_QUEUE_STATUSES)[number];

/** An order as the board shows it. */
export interface QueueOrder {
  id: string;
  orderNumber: string;
  displayOrderNumber?: string | undefined;
  takeawayNumber?: string | undefined;
  status: LiveQueueStatus | "COMPLETED";
  source?: string | undefined;
  serviceMode?: string | undefined;
  paymentMethod?: string | undefined;
  kioskName?: string | undefined;
  /** In milliseconds. Not a number where the server does not say it. */
  takenAt: number;
  /** When the board heard that the order was handed over, in milliseconds. */
  completedAt?: number | undefined;
  recalledAt?: number | undefined;
}

const COMPLETED_SHOWN_MS = 30_000;
const RECALL_SHOWN_MS = 12_000;

export const isLiveQueueStatus = (status: unknown): status is LiveQueueStatus =>
  (LIVE_QUEUE_STATUSES as readonly unknown[]).includes(status);

const text = (value: unknown) => (typeof value === "number" ? String(value) : asText(value)) || undefined;

function toQueueOrder(source: Record<string, unknown>, status: QueueOrder["status"]): QueueOrder {
  return {
    id: String(source.id),
    orderNumber: text(source.orderNumber) ?? "",
    displayOrderNumber: text(source.displayOrderNumber),
    takeawayNumber: text(source.takeawayNumber),
    status,
    source: text(source.source),
    serviceMode: text(source.serviceMode),
    paymentMethod: text(source.paymentMethod),
    kioskName: text(source.kioskName) ?? text(asRecord(source.kiosk).name),
    takenAt: Date.parse(asText(source.createdAt) ?? ""),
  };
}

export type QueueEvent = "order:created" | "order:updated" | "order:refunded" | "order:recalled";

export interface QueueChange {
  orders: readonly QueueOrder[];
  chimes: boolean;
}

/** In its place when it is listed, else at the end. */
const upsert = (orders: readonly QueueOrder[], order: QueueOrder) =>
  orders.some(({ id }) => id === order.id)
    ? orders.map((known) => (known.id === order.id ? order : known))
    : [...orders, order];

/** What an event makes of the board, and whether people must look up. */
export function applyQueueEvent(
  orders: readonly QueueOrder[],
  event: QueueEvent,
  payload: unknown,
  now: number,
): QueueChange {
  const unchanged = { orders, chimes: false };
  if (!isRecord(payload)) return unchanged;

  const id = String(payload.id ?? payload.orderId ?? "");
  if (id === "") return unchanged;

  const known = orders.find((order) => order.id === id);
  const without = { orders: known ? orders.filter((order) => order !== known) : orders, chimes: false };
  const { status } = payload;

  switch (event) {
    case "order:refunded":
      return without;
    case "order:recalled":
      // Called back means not handed over: the order stays until somebody takes it.
      return { orders: upsert(orders, { ...toQueueOrder(payload, "READY"), recalledAt: now }), chimes: true };
    case "order:created":
      return known || !isLiveQueueStatus(status)
        ? unchanged
        : { orders: [...orders, toQueueOrder(payload, status)], chimes: false };
    case "order:updated":
      if (status === "COMPLETED")
        return known ? { orders: upsert(orders, { ...known, status, completedAt: now }), chimes: false } : unchanged;
      if (!isLiveQueueStatus(status)) return without;

      return {
        orders: upsert(orders, { ...toQueueOrder(payload, status), recalledAt: known?.recalledAt }),
        chimes: status === "READY" && known?.status !== "READY",
      };
  }
}

/**
 * The board after the server's list of open orders has come. Orders of which an event told while the list was on its
 * way are newer than the list: they stay as the event left them, also when it took them away.
 */
export function mergeQueueAnswer(
  orders: readonly QueueOrder[],
  answer: readonly unknown[],
  heardMeanwhile: ReadonlySet<string>,
): QueueOrder[] {
  const listed = answer
    .filter(isRecord)
    .flatMap((order) =>
      isLiveQueueStatus(order.status) && !heardMeanwhile.has(String(order.id))
        ? [toQueueOrder(order, order.status)]
        : [],
    );
  const knownById = new Map(orders.map((order) => [order.id, order]));
  const merged = listed.map((order) => ({ ...order, recalledAt: knownById.get(order.id)?.recalledAt }));

  // What was handed over is in no list of open orders, and still fades on the board.
  return [
    ...merged,
    ...orders.filter(
      (order) =>
        heardMeanwhile.has(order.id) || (order.status === "COMPLETED" && !listed.some(({ id }) => id === order.id)),
    ),
  ];
}

export const sweepCompleted = (orders: readonly QueueOrder[], now: number): readonly QueueOrder[] => {
  const left = orders.filter(
    ({ status, completedAt }) =>
      status !== "COMPLETED" || completedAt === undefined || now - completedAt <= COMPLETED_SHOWN_MS,
  );

  return left.length === orders.length ? orders : left;
};

export const splitQueueColumns = (orders: readonly QueueOrder[]) => ({
  preparing: orders.filter(({ status }) => status === "PREPARING"),
  ready: orders.filter(({ status }) => status === "READY"),
  completed: orders.filter(({ status, completedAt }) => status === "COMPLETED" && completedAt !== undefined),
});

export const queueNumber = (order: QueueOrder): string => order.takeawayNumber || getDisplayOrderNumber(order);

/** Two tills may use the same numbers at the same time: then both customers are called. */
const WAITING_MS = 4 * 3_600_000;

/**
 * Numbers come again, mostly on the next day. What nobody has handed over leaves the board to a later order of its
 * number, whose customer would come for the wrong one.
 */
export function withoutForgotten(orders: readonly QueueOrder[]): readonly QueueOrder[] {
  const latest = new Map<string, number>();

  for (const order of orders) {
    const number = queueNumber(order);
    if (order.takenAt > (latest.get(number) ?? 0)) latest.set(number, order.takenAt);
  }

  return orders.filter((order) => !((latest.get(queueNumber(order)) ?? 0) - order.takenAt > WAITING_MS));
}

export function queueSourceLabel(order: QueueOrder): string {
  const source = (order.source ?? "").toUpperCase();
  const isOf = (mode: string) => order.serviceMode?.toUpperCase() === mode;
  if (source.includes("KIOSK")) return order.kioskName ?? "Borne";
  if (source.includes("TABLE")) return tr("QR table");
  if (source.includes("CLICK") || source.includes("COLLECT")) return tr("Click & Collect");
  if (source.includes("DELIVERY") || isOf("DELIVERY") || order.paymentMethod?.toUpperCase() === "DELIVERY")
    return tr("Livraison");
  return isOf("TAKEAWAY") ? tr("A emporter") : tr("Caisse");
}

export type QueueColumn = "preparing" | "ready" | "completed";

export function queueCardClass(order: QueueOrder, column: QueueColumn, now: number): string {
  if (column === "completed") return `${orderStatusSurfaceClass("COMPLETED")} queue-fading`;
  if (order.recalledAt !== undefined && now - order.recalledAt < RECALL_SHOWN_MS)
    return "border-info bg-surface queue-recalled";

  return column === "ready"
    ? `${orderStatusSurfaceClass("READY")} queue-pulsing`
    : orderStatusSurfaceClass("PREPARING");
}
