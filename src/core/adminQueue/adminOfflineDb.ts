import { type DBSchema, type IDBPDatabase, openDB } from "idb";
import { uuid } from "@/core/lib/ids";
import { signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";

const DB_NAME = "caisse-admin-offline-db";
const DB_VERSION = 1;

export type MutationMethod = "post" | "put" | "patch" | "delete";

/** One back-office write that waits for the server. */
export interface AdminMutation {
  /** Given by the store: ascending ids are the order in which the writes were made. */
  id: number;
  method: MutationMethod;
  path: string;
  data?: unknown;
  /** The kind of record written: what the list of refused edits calls it. */
  entityKind?: string;
  /** The temporary id of the record that this write creates. */
  tempId?: string;
  /** Where the server's answer holds the created record. */
  responseKey?: string;
  createdAt: string;
  /** How many passes ended at this write although the server was well. */
  retries: number;
  /** Sent with every try, so that a write whose answer was lost is not made twice. */
  idempotencyKey: string;
  /** When it last left for a plain server, which may have done it. An earlier version did not write it down. */
  triedAt?: string | null;
  /** Whose edit it is. */
  restaurantId?: string;
  /**
   * Set once the server has refused the write, or cannot tell whether it has done it: it is then kept until somebody
   * sends it again or removes it.
   */
  refusal?: { reason: string; at: string; mayBeDone?: true };
}

export type NewAdminMutation = Omit<
  AdminMutation,
  "id" | "createdAt" | "retries" | "refusal" | "idempotencyKey" | "triedAt"
> &
  Partial<Pick<AdminMutation, "idempotencyKey" | "triedAt">>;

interface AdminOfflineSchema extends DBSchema {
  mutations: { key: number; value: Omit<AdminMutation, "id"> & { id?: number } };
  mappings: { key: string; value: string };
}

let opening: Promise<IDBPDatabase<AdminOfflineSchema>> | undefined;

/** Opened once a run: a device that refused it at first is not asked again at every edit. */
export function openAdminOfflineDb(): Promise<IDBPDatabase<AdminOfflineSchema>> {
  opening ??= open();
  return opening;
}

async function open() {
  if (typeof indexedDB === "undefined") throw new Error(tr("Stockage local indisponible"));

  return openDB<AdminOfflineSchema>(DB_NAME, DB_VERSION, {
    upgrade: (db) => {
      if (!db.objectStoreNames.contains("mutations"))
        db.createObjectStore("mutations", { keyPath: "id", autoIncrement: true });
      if (!db.objectStoreNames.contains("mappings")) db.createObjectStore("mappings");
    },
    // The browser closed it by itself (storage cleared, disk trouble): the next edit opens it anew.
    terminated: () => {
      opening = undefined;
    },
  });
}

export const hasAdminOfflineDb = (): boolean => typeof indexedDB !== "undefined";

/** Stores a write for later. Resolves once it is on disk. */
export async function enqueueAdminMutation(mutation: NewAdminMutation): Promise<void> {
  const restaurantId = mutation.restaurantId ?? signedInRestaurant();
  const db = await openAdminOfflineDb();
  const entry = {
    triedAt: null,
    ...mutation,
    idempotencyKey: mutation.idempotencyKey ?? uuid(),
    ...(restaurantId ? { restaurantId } : {}),
    createdAt: new Date().toISOString(),
    retries: 0,
  };
  const transaction = db.transaction("mutations", "readwrite", { durability: "strict" });
  await Promise.all([transaction.store.add(entry), transaction.done]);
}

export const listAdminMutations = async (): Promise<AdminMutation[]> =>
  (await (await openAdminOfflineDb()).getAll("mutations")) as AdminMutation[];

export async function deleteAdminMutation(id: number): Promise<void> {
  await (await openAdminOfflineDb()).delete("mutations", id);
}

export async function saveAdminMutation(mutation: AdminMutation): Promise<void> {
  await (await openAdminOfflineDb()).put("mutations", mutation);
}

export async function lookupTempIdMapping(tempId: string): Promise<string | null> {
  return (await (await openAdminOfflineDb()).get("mappings", tempId)) ?? null;
}

/** The server's ids of all that this device has created. */
export const listCreatedIds = async (): Promise<string[]> => (await openAdminOfflineDb()).getAll("mappings");

export async function saveTempIdMapping(tempId: string, serverId: string): Promise<void> {
  await (await openAdminOfflineDb()).put("mappings", serverId, tempId);
}
