import { asList, asTexts, isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";

/** A sale made while the server was out of reach. */
export interface OfflineSaleEntry {
  /** Also the id of the local order that stands for it. */
  id: string;
  payload: RegisterOrderInput;
  paymentMethod: CheckoutMethod;
  paymentDetails?: PaymentDetails;
  /** What the customer has paid, tip included. An earlier version did not write it down. */
  total?: number;
  createdAt: string;
  /** The cash session that was open, whose drawer has the money. */
  sessionOpenedAt?: string;
  /** How many replays the server answered with an error of its own. */
  serverFailures?: number;
}

export interface RejectedSaleEntry extends OfflineSaleEntry {
  rejectionReason: string;
}

export interface SaleQueues {
  offlineQueue: OfflineSaleEntry[];
  rejectedOfflineOrders: RejectedSaleEntry[];
}

export const OFFLINE_QUEUE_KEY = keptKey("caisse_offline_queue");
export const OFFLINE_REJECTED_KEY = keptKey("caisse_offline_rejected");
/** One window at a time sends them. */
export const SALES_LOCK = "offline_sales";
const SYNCED_KEY = keptKey("caisse_offline_synced");
const MAX_SYNCED = 1000;

const isEntry = (value: unknown): value is OfflineSaleEntry =>
  isRecord(value) && typeof value.id === "string" && isRecord(value.payload);

/** The list as last read or written by this window: the queue is read at every sale, and may hold hundreds. */
const known = new Map<string, { text: string; entries: OfflineSaleEntry[] }>();

function load(key: string): OfflineSaleEntry[] {
  const text = storage.get(key);
  if (text === null) return [];

  const last = known.get(key);
  if (last?.text === text) return last.entries;

  const value = storage.getJson(key);
  const entries = asList(value).filter(isEntry);

  if (!Array.isArray(value) || entries.length < value.length) {
    console.error(`[offline] ${key} does not parse`);
    storage.setAside(key);
  }

  known.set(key, { text, entries });
  return entries;
}

function save(key: string, entries: readonly OfflineSaleEntry[]): boolean {
  const text = JSON.stringify(entries);
  if (storage.get(key) === text) return true;

  if (storage.set(key, text)) {
    known.set(key, { text, entries: [...entries] });
    return true;
  }

  console.error(`[offline] ${key} could not be written`);
  notifStore
    .getState()
    .addNotif(
      tr(
        "Stockage de la caisse plein : les ventes hors-ligne ne sont pas sauvegardees. Ne fermez pas l'application et reconnectez le reseau.",
      ),
      "error",
    );
  return false;
}

export const loadOfflineQueue = (): OfflineSaleEntry[] => load(OFFLINE_QUEUE_KEY);
export const loadRejectedOfflineOrders = (): RejectedSaleEntry[] => load(OFFLINE_REJECTED_KEY) as RejectedSaleEntry[];
export const saveOfflineQueue = (entries: readonly OfflineSaleEntry[]): boolean => save(OFFLINE_QUEUE_KEY, entries);
export const saveRejectedOfflineOrders = (entries: readonly RejectedSaleEntry[]): boolean =>
  save(OFFLINE_REJECTED_KEY, entries);

export const loadSaleQueues = (): SaleQueues =>
  withoutSynced({ offlineQueue: loadOfflineQueue(), rejectedOfflineOrders: loadRejectedOfflineOrders() });

/**
 * Sales that have arrived. Windows write the shared lists at the same moment now and then, and the later write
 * undoes the earlier one: an entry leaves a list only when its id stands here, never because it is missing.
 */
const loadSynced = (): string[] => asTexts(storage.getJson(SYNCED_KEY));
const syncedHere = new Set<string>();

export function markSaleSynced(id: string): void {
  syncedHere.add(id);
  storage.setJson(SYNCED_KEY, [...loadSynced().filter((other) => other !== id), id].slice(-MAX_SYNCED));
}

function withoutSynced(queues: SaleQueues): SaleQueues {
  if (queues.offlineQueue.length === 0 && queues.rejectedOfflineOrders.length === 0) return queues;
  const synced = new Set([...syncedHere, ...loadSynced()]);
  const isOpen = ({ id }: OfflineSaleEntry) => !synced.has(id);

  return {
    offlineQueue: queues.offlineQueue.filter(isOpen),
    rejectedOfflineOrders: queues.rejectedOfflineOrders.filter(isOpen),
  };
}

/** Everything of the first, then what only the second knows. Where they disagree on an entry, the first is right. */
export function mergeSaleQueues(first: SaleQueues, second: SaleQueues): SaleQueues {
  const queued = new Set(first.offlineQueue.map(({ id }) => id));
  const seen = new Set([...queued, ...first.rejectedOfflineOrders.map(({ id }) => id)]);
  const isNew = ({ id }: OfflineSaleEntry) => !seen.has(id);

  return withoutSynced({
    offlineQueue: [...first.offlineQueue, ...second.offlineQueue.filter(isNew)],
    // A window that closed halfway through a move leaves the entry in both lists: sending it again is harmless.
    rejectedOfflineOrders: [
      ...first.rejectedOfflineOrders.filter(({ id }) => !queued.has(id)),
      ...second.rejectedOfflineOrders.filter(isNew),
    ],
  });
}

/** Writes both lists. The one that gains entries goes first, so that no moment has a sale in neither. */
export function saveSaleQueues({ offlineQueue, rejectedOfflineOrders }: SaleQueues): void {
  const writes = [() => saveOfflineQueue(offlineQueue), () => saveRejectedOfflineOrders(rejectedOfflineOrders)];
  if (rejectedOfflineOrders.length > loadRejectedOfflineOrders().length) writes.reverse();
  for (const write of writes) write();
}
