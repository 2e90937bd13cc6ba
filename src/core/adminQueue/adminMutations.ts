import type { OrderStatus } from "@/core/business/orderStatus";
import { reportError } from "@/core/errors/reportError";
import type { CallOptions } from "@/core/http/call";
import { askAdditions, getClient } from "@/core/http/client";
import { retryAfterMs } from "@/core/http/failures";
import { wasSilent } from "@/core/http/health";
import { overColleagues, type ReadNow } from "@/core/http/overColleagues";
import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { noteCancelledHere } from "@/core/orders/cancelledHere";
import { signedInRestaurant } from "@/core/session/authStore";
import {
  enqueueAdminMutation as storeForLater,
  hasAdminOfflineDb,
  listAdminMutations,
  type MutationMethod,
  type NewAdminMutation,
} from "./adminOfflineDb";
import {
  creationsUnderWay,
  currentPath,
  isAddition,
  isRetriableAdminError,
  leaveNow,
  rememberCreatedId,
  replayAdminMutations,
  replayIn,
  sendMutation,
} from "./adminReplay";
import { type MutationClient, withUploadedPhotos } from "./photos";
import { isCountAfterSales } from "./plainWrites";
import { containsOfflineTempId, hasOfflineTempId } from "./tempIds";

export { isCreationWaiting, isRetriableAdminError, onRecordCreated, replayAdminMutations } from "./adminReplay";
export { makeOfflineTempId, OFFLINE_TEMP_PREFIX } from "./tempIds";

export interface MutationOptions {
  entityKind?: string;
  /** The temporary id of the record that this write creates. */
  tempId?: string;
  /** Where the server's answer holds the created record. */
  responseKey?: string;
  /**
   * The address of the record whose earlier writes must arrive before this one, for a write that has its own address.
   */
  follows?: string;
  /** For an edit of a whole record. One that has to wait for the server replaces what is there then. */
  readNow?: ReadNow;
  /** Options of the HTTP client for the direct send. */
  config?: CallOptions;
}

const replayNow = () =>
  void replayAdminMutations().catch((error: unknown) => reportError("OfflineAdminSync:syncFailed", error));

/** Writes an edit down and sees to it that it is sent, even when the server was never noticed to be away. */
export async function enqueueAdminMutation(mutation: NewAdminMutation, retryInMs?: number): Promise<void> {
  await storeForLater(mutation);
  replayIn(retryInMs);
}

/** An earlier change of the same record must not arrive after this one and undo it. */
async function sendEarlierEdits(
  { method, path, restaurantId }: NewAdminMutation,
  follows: string | undefined,
): Promise<boolean> {
  if ((method === "post" && !follows) || !hasAdminOfflineDb()) return true;

  const isOfRecord = (earlier: string) =>
    earlier === path || (follows !== undefined && `${earlier}/`.startsWith(`${follows}/`));

  const isEarlier = async () => {
    const waiting = (await listAdminMutations().catch(() => [])).filter(
      (entry) => !entry.refusal && entry.restaurantId === restaurantId,
    );

    return (await Promise.all(waiting.map((entry) => currentPath(entry.path)))).some(isOfRecord);
  };

  if (!(await isEarlier())) return true;

  await replayAdminMutations();
  return !(await isEarlier());
}

async function sendNow(
  client: MutationClient,
  mutation: NewAdminMutation,
  config: CallOptions | undefined,
): Promise<unknown> {
  const { tempId } = mutation;
  if (tempId) creationsUnderWay.add(tempId);

  try {
    const answer = await sendMutation(client, mutation, config);
    // The screen may have shown the record under its temporary id already, and taken edits for it.
    if (tempId)
      await rememberCreatedId(mutation, answer).then(replayNow, (error: unknown) =>
        reportError("OfflineAdminSync:mapping", error),
      );
    return answer;
  } finally {
    if (tempId) creationsUnderWay.delete(tempId);
  }
}

/**
 * Sends a back-office write at once when that is possible. Otherwise writes it down for later and answers with
 * the record as it will be, so that the screen goes on as if the server had taken it.
 */
export async function sendOrQueueMutation<T>(
  client: MutationClient,
  method: MutationMethod,
  path: string,
  data: unknown,
  optimistic: T,
  options: MutationOptions = {},
): Promise<T> {
  const { config, follows, readNow, ...kept } = options;
  const restaurantId = signedInRestaurant();
  const mutation: NewAdminMutation = {
    method,
    path,
    data,
    ...kept,
    idempotencyKey: uuid(),
    ...(restaurantId ? { restaurantId } : {}),
  };

  if (hasOfflineTempId(path) || containsOfflineTempId(data)) {
    await enqueueAdminMutation(mutation);
    replayNow();
    return optimistic;
  }

  // On a dead network each edit would keep the person waiting until it is given up.
  const isAway = wasSilent() && hasAdminOfflineDb();
  const isEarly = async () => hasAdminOfflineDb() && isCountAfterSales(mutation) && !(await askAdditions());

  if (isAway || !(await sendEarlierEdits(mutation, follows)) || (await isEarly())) {
    await enqueueAdminMutation(mutation);
    return optimistic;
  }

  try {
    // Only now: what was edited here before has arrived.
    const edit = readNow ? await overColleagues(asRecord(data), readNow) : data;
    mutation.data = await withUploadedPhotos(client, edit);
    if (isAddition(mutation) && !(await askAdditions())) mutation.triedAt = await leaveNow();
    return (await sendNow(client, mutation, config)) as T;
  } catch (error) {
    if (!isRetriableAdminError(error)) throw error;
    await enqueueAdminMutation(mutation, retryAfterMs(error));
    return optimistic;
  }
}

/** The same through the till's own client. */
export const sendOrQueueAdminMutation = <T>(
  method: MutationMethod,
  path: string,
  data?: unknown,
  optimistic?: T,
  options?: MutationOptions,
): Promise<T> => sendOrQueueMutation(getClient(), method, path, data, optimistic as T, options);

/**
 * Moves an order through the kitchen; counts as done while the server is away. `from` is the stage that the person saw:
 * by it a move that arrives late takes back nothing that a colleague has done since. Gives back the server's own record
 * of the order, when it answered.
 */
export async function updateKdsStatus(orderId: string, status: OrderStatus, from?: OrderStatus): Promise<unknown> {
  if (status === "CANCELLED") noteCancelledHere(orderId);

  return asRecord(
    await sendOrQueueAdminMutation<unknown>("put", `/api/admin/kds/${orderId}/status`, {
      status,
      ours: { from },
    }),
  ).order;
}
