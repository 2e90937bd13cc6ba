import { loadSaleQueues, SALES_LOCK } from "@/core/connection/offlineQueues";
import { reportError } from "@/core/errors/reportError";
import type { CallOptions } from "@/core/http/call";
import { askAdditions, getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { readFailure, retryAfterMs } from "@/core/http/failures";
import { probeServerHealth, requireServerBack } from "@/core/http/health";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord } from "@/core/lib/json";
import { createPause } from "@/core/lib/wait";
import { isUnderWay, withWindowLock } from "@/core/lib/windowLock";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { notifStore } from "@/core/notify/notifStore";
import { offlineLineId } from "@/core/orders/offlineOrder";
import { CUSTOM_ITEM_PREFIX, type Order } from "@/core/orders/order";
import { authStore, signedInRestaurant } from "@/core/session/authStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { serverTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import {
  type AdminMutation,
  deleteAdminMutation,
  hasAdminOfflineDb,
  listAdminMutations,
  lookupTempIdMapping,
  type NewAdminMutation,
  saveAdminMutation,
  saveTempIdMapping,
} from "./adminOfflineDb";
import { findCreated } from "./createdRecords";
import { keptMutationsStore } from "./keptMutations";
import { type MutationClient, withUploadedPhotos } from "./photos";
import { countedRecord, isCountAfterSales, writeMenuEntries } from "./plainWrites";
import { resolveOfflineTempBody, resolveOfflineTempPath, tempIdsOf } from "./tempIds";
import { WAITED_HEADER } from "./waitedHeader";

const RETRY_DELAY_MS = 30_000;
/** Short at first: a network that returns may fail a moment longer, and the edits follow it at once. */
const FIRST_SILENCE_PAUSE_MS = 1000;
/** After so many passes that ended at the same write, while the server was well, the fault is in the write. */
const MAX_FAILED_PASSES = 5;

/** Whether a failed write may succeed later, unchanged. */
export const isRetriableAdminError = (error: unknown): boolean => readFailure(error).kind !== "refused";

/** Sends a write as the server expects it. The key makes a repeat find the first one's answer. */
export async function sendMutation(
  client: MutationClient,
  { method, path, data, idempotencyKey }: Pick<NewAdminMutation, "method" | "path" | "data" | "idempotencyKey">,
  { headers, ...config }: CallOptions = {},
) {
  const ours = { ...headers?.ours, ...(idempotencyKey ? { "idempotency-key": idempotencyKey } : {}) };
  const options = { ...config, headers: { ours } };

  return (await (method === "delete" ? client.delete(path, options) : client[method](path, data, options))).data;
}

type Write = Parameters<typeof sendMutation>[1];

/** Whether a plain server would have two of it after a repeat. */
export const isAddition = ({ method, path }: Pick<Write, "method" | "path">): boolean =>
  method === "post" && !path.endsWith("/bulk");

/**
 * The moment at which an addition leaves for a plain server. While that is away it fails instead: what has never left
 * needs no looking for.
 */
export async function leaveNow(): Promise<string> {
  await requireServerBack();
  return new Date(serverTime()).toISOString();
}

type CreationListener = (tempId: string, serverId: string) => void;

const creationListeners: CreationListener[] = [];

/** Hears of the ids that the server gives to records made under temporary ones, at once or after an outage. */
export const onRecordCreated = (listener: CreationListener): void => void creationListeners.push(listener);

/** Remembers which id the server gave to a record that was made under a temporary one. */
export async function rememberCreatedId(
  { tempId, responseKey }: Pick<AdminMutation, "tempId" | "responseKey">,
  answer: unknown,
): Promise<void> {
  const { id } = responseKey ? asRecord(asRecord(answer)[responseKey]) : {};
  if (!tempId || (typeof id !== "string" && typeof id !== "number")) return;
  for (const listener of creationListeners) listener(tempId, String(id));
  await saveTempIdMapping(tempId, String(id));
}

/**
 * The sale has arrived: what was done with its order meanwhile can follow. The server lists products before free-price
 * lines.
 */
export async function rememberSale(
  entryId: string,
  sold: ReadonlyArray<{ menuItemId: string }>,
  order: Pick<Order, "id" | "items">,
): Promise<void> {
  if (!hasAdminOfflineDb()) return;

  const isFree = (index: number) => sold[index]?.menuItemId.startsWith(CUSTOM_ITEM_PREFIX);
  const positions = [...sold.keys()];
  const sent = [...positions.filter((index) => !isFree(index)), ...positions.filter(isFree)];
  await Promise.all([
    saveTempIdMapping(entryId, order.id),
    ...order.items.map(({ id }, index) => saveTempIdMapping(offlineLineId(entryId, sent[index] ?? index), id)),
  ]);
}

const isSaleWaiting = (id: string): boolean => {
  const { offlineQueue, rejectedOfflineOrders } = loadSaleQueues();
  return [...offlineQueue, ...rejectedOfflineOrders].some((sale) => id.startsWith(sale.id));
};

/** Records whose creation is on its way to the server at this moment, outside the queue. */
export const creationsUnderWay = new Set<string>();

/** Whether the record that goes by this temporary id is still to be made on the server. */
export async function isCreationWaiting(tempId: string): Promise<boolean> {
  if (creationsUnderWay.has(tempId)) return true;
  return hasAdminOfflineDb() && (await listAdminMutations()).some((mutation) => mutation.tempId === tempId);
}

/** The path as the server knows it, as far as the records on it have been created. */
export const currentPath = async (path: string): Promise<string> =>
  resolveOfflineTempPath(path, await serverIdsOf(tempIdsOf(path, undefined)));

export async function serverIdsOf(ids: readonly string[]): Promise<Map<string, string>> {
  const found = new Map<string, string>();

  for (const id of ids) {
    const serverId = await lookupTempIdMapping(id);
    if (serverId !== null) found.set(id, serverId);
  }

  return found;
}

export const isWaiting = (mutation: AdminMutation): boolean => mutation.refusal === undefined;

/** What was written down without a restaurant goes with whoever is signed in. */
const belongsTo = (restaurantId: string | undefined) => (mutation: AdminMutation) =>
  mutation.restaurantId === undefined || mutation.restaurantId === restaurantId;

/** The edits of the signed-in restaurant that this device still has, refused ones too. */
export const readOurs = async (): Promise<AdminMutation[]> =>
  (await listAdminMutations()).filter(belongsTo(signedInRestaurant()));

async function keepRefused(mutation: AdminMutation, error: unknown) {
  const at = new Date().toISOString();

  if (error instanceof OutcomeUnknown) {
    await saveAdminMutation({
      ...mutation,
      refusal: { reason: tr("Peut-être déjà enregistrée : vérifiez avant de la renvoyer."), at, mayBeDone: true },
    });
    // Told that it had failed, somebody would enter it again.
    notifStore
      .getState()
      .addNotif(
        tr("Une modification hors-ligne est peut-être déjà enregistrée : vérifiez-la dans les modifications refusées."),
        "warning",
      );
    return;
  }

  reportError("OfflineAdminSync:mutationReplayFailed", error);
  const { kind, status } = readFailure(error);
  const said = error instanceof Error ? error.message : String(error);
  const fallback = kind === "unanswered" ? tr("Le serveur n'a pas répondu.") : said;
  const reason = apiErrorMessage(error, status ? String(status) : fallback);
  await saveAdminMutation({ ...mutation, refusal: { reason, at } });
  notifStore
    .getState()
    .addNotif(
      tr("Une modification hors-ligne n'a pas pu etre synchronisee et a ete retiree de la file d'attente."),
      "error",
    );
}

/**
 * Whether the server cannot take this one write although it is well. An outage says nothing about the write and is
 * not counted; but one on which the server always fails must not hold back all that was done after it.
 */
async function isAlwaysFailing(mutation: AdminMutation, error: unknown): Promise<boolean> {
  if (readFailure(error).status === 429 || !(await probeServerHealth().catch(() => false))) return false;
  mutation.retries += 1;
  await saveAdminMutation(mutation);
  return mutation.retries >= MAX_FAILED_PASSES;
}

/** What may have arrived is looked for first, and is kept for somebody to decide where that does not tell. */
async function addOnce(mutation: AdminMutation, write: Write): Promise<unknown> {
  const { tempId, responseKey = "data", triedAt } = mutation;
  const madeId = tempId ? await lookupTempIdMapping(tempId) : null;
  if (madeId !== null) return { [responseKey]: { id: madeId } };

  const made = triedAt ? await findCreated(write.path, write.data, triedAt) : undefined;
  if (made) return { [responseKey]: made };

  mutation.triedAt = await leaveNow();
  await saveAdminMutation(mutation);
  return sendMutation(getClient(), write);
}

async function sendToPlainServer(mutation: AdminMutation, write: Write): Promise<unknown> {
  if (isAddition(write)) return addOnce(mutation, write);

  try {
    return await sendMutation(getClient(), write);
  } catch (error) {
    // An earlier try has removed it.
    if (write.method === "delete" && readFailure(error).status === 404) return undefined;
    throw error;
  }
}

/**
 * Sends one write; `false` while the record that it is about does not exist on the server yet. `postponed` names the
 * records of earlier writes that had to wait: one that arrives in the middle of a pass must not get the last write
 * first.
 */
async function replayOne(
  mutation: AdminMutation,
  creating: ReadonlySet<string>,
  postponed: Set<string>,
): Promise<boolean> {
  const client = getClient();
  const ids = tempIdsOf(mutation.path, mutation.data);
  // Read before the ids: a sale that arrives between the two would be neither waiting nor known, and the write would be
  // refused.
  const waiting = new Set(ids.filter((id) => creating.has(id) || creationsUnderWay.has(id) || isSaleWaiting(id)));
  const serverIds = await serverIdsOf(ids);
  const isMissing = (id: string) => !serverIds.has(id) && id !== mutation.tempId && waiting.has(id);

  if (ids.some((id) => postponed.has(id) || isMissing(id))) {
    for (const id of ids) if (id !== mutation.tempId) postponed.add(id);
    return false;
  }

  const isPlain = !(await askAdditions());
  const record = countedRecord(mutation);
  const mustWait = (counted: string) => postponed.has(counted) || isCountAfterSales(mutation, mutation.createdAt);

  if (record && isPlain && mustWait(record)) {
    postponed.add(record);
    return false;
  }

  const data = await withUploadedPhotos(client, mutation.data);

  if (data !== mutation.data) {
    // The next try must not upload the same photos again.
    mutation.data = data;
    await saveAdminMutation(mutation);
  }

  const write = {
    method: mutation.method,
    path: resolveOfflineTempPath(mutation.path, serverIds),
    data: resolveOfflineTempBody(data, serverIds),
    idempotencyKey: mutation.idempotencyKey,
  };
  const waitedMs = Math.max(0, Date.now() - Date.parse(mutation.createdAt));
  const waited = { headers: { ours: { [WAITED_HEADER]: String(waitedMs) } } };
  const answer = await (isPlain ? sendToPlainServer(mutation, write) : sendMutation(client, write, waited));
  await rememberCreatedId(mutation, answer);
  if (isPlain) await writeMenuEntries(write, answer);
  await deleteAdminMutation(mutation.id);
  return true;
}

/** What a sale costs at a plain server, and whether it is taken at all. */
export const isOfMenu = ({ path }: Pick<Write, "path">): boolean =>
  /^\/api\/admin\/(products|categories|menus|options|option-catalog|daily-specials|stock)\b/.test(path);

/**
 * Whether a write has its turn. While sales are being sent, what was changed of the menu since the first of them comes
 * after it: its price was another one, and its article may be gone. Those made later have it sent before them.
 */
function hasTurn(): (mutation: AdminMutation) => boolean {
  const sales = isUnderWay(SALES_LOCK) ? loadSaleQueues().offlineQueue : [];
  const [first] = sales.map(({ createdAt }) => createdAt).sort();
  return (mutation) => !first || mutation.createdAt < first || isAddition(mutation) || !isOfMenu(mutation);
}

let isReplaying = false;
let isPassWanted = false;
/** The server answered that it cannot take writes now, or did not answer one. */
const pause = createPause();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Another pass after a while, for when nothing else notices that the server takes writes again. */
export function replayIn(delayMs: number = RETRY_DELAY_MS): void {
  clearTimeout(timer);
  timer = setTimeout(
    () => void replayAdminMutations().catch((error: unknown) => reportError("OfflineAdminSync:syncFailed", error)),
    delayMs,
  );
}

/** One pass over the writes. Gives back after how long the next one is due, when the server could not go on. */
async function replayAll(mutations: readonly AdminMutation[], hasLock: () => boolean): Promise<number | undefined> {
  const isOurs = sameRestaurant();
  const creating = new Set(mutations.flatMap(({ tempId }) => tempId ?? []));
  const postponed = new Set<string>();

  for (const mutation of mutations.filter(isWaiting).filter(hasTurn())) {
    if (!isOurs() || !hasLock()) return undefined;

    try {
      const isSent = await replayOne(mutation, creating, postponed);
      const isCreated = isSent && mutation.tempId && creating.delete(mutation.tempId);
      if (isCreated && postponed.size > 0) isPassWanted = true;
    } catch (error) {
      // After a change of restaurant, a refusal is about the new session and not about the edit.
      if (!isOurs()) return undefined;
      // Nothing is wrong with the edit: it waits for the next sign-in.
      if (readFailure(error).kind === "session") return RETRY_DELAY_MS;

      if (!isRetriableAdminError(error) || (await isAlwaysFailing(mutation, error))) {
        await keepRefused(mutation, error);
        continue;
      }

      // Whatever follows may build on this one: it waits with it.
      const delay = retryAfterMs(error) ?? RETRY_DELAY_MS;
      const isSilent = readFailure(error).kind === "unanswered";
      // Other calls may be answered all the time, and each answer asks for a pass.
      pause.begin(isSilent ? FIRST_SILENCE_PAUSE_MS * 2 ** mutation.retries : delay);
      return delay;
    }
  }

  return undefined;
}

/** Sends the back-office edits that wait, in the order in which they were made. One pass at a time, in one window. */
export async function replayAdminMutations(): Promise<void> {
  if (!hasAdminOfflineDb() || !runsSessionTasks() || !authStore.getState().token) return;

  if (pause.leftMs() > 0) {
    replayIn(pause.leftMs());
    return;
  }

  if (isReplaying) {
    isPassWanted = true;
    return;
  }

  isReplaying = true;
  isPassWanted = false;

  try {
    // Most calls find nothing to send: they need no lock.
    if ((await readOurs()).some(isWaiting)) {
      const run = await withWindowLock("admin_edits", async (hasLock) => replayAll(await readOurs(), hasLock));
      const delay = run.done ? run.result : run.freeInMs;
      if (delay !== undefined) replayIn(delay);
    }

    await keptMutationsStore.getState().reload();
  } finally {
    isReplaying = false;
  }

  // Written or asked for while the pass was under way.
  if (isPassWanted) await replayAdminMutations();
}

/**
 * Puts refused edits back in their old places of the queue and sends them. Of one that may be done, whoever asks has
 * seen that it is not.
 */
export async function retryKeptMutations(ids: readonly number[]): Promise<void> {
  for (const { refusal, ...mutation } of keptMutationsStore.getState().kept) {
    if (ids.includes(mutation.id))
      await saveAdminMutation({ ...mutation, retries: 0, ...(refusal.mayBeDone ? { triedAt: null } : {}) });
  }

  pause.end();
  await keptMutationsStore.getState().reload();
  await replayAdminMutations();
}
