import { isCreationWaiting, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { OFFLINE_TEMP_PREFIX } from "@/core/adminQueue/tempIds";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { isNetworkError } from "@/core/http/failures";
import { bookOnce, endEntry, unansweredPosts } from "@/core/http/writeOnce";
import { uuid } from "@/core/lib/ids";
import { asList, asRecord, withNumbers } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { currentTime } from "@/core/time/clock";
import type { CashControls, DeferredOrdersSummary } from "./cashRecords";
import { sessionOpenedAt } from "./openedAt";
import {
  type CashMovement,
  type CashMovementType,
  type GrandTotal,
  normalizeMovement,
  parseCashMovements,
  parsePeriodReport,
  parseXReport,
  parseZReport,
  type PeriodReport,
  type XReport,
  type ZLevel,
  type ZReport,
} from "./reports";

const X_REPORTS = "caisse_x_report_cache";
const PERIOD_REPORTS = "caisse_cash_period_report_cache";
const MOVEMENTS = "caisse_cash_movements_cache";
/** The server knows sessions by UUID; a local placeholder would only be refused. */
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

const readEntry = (cache: string, key: string): unknown => asRecord(storage.getJson(cache))[key];

/** A till stays signed in for months: kept for good, its reports would fill the storage that its sales need. */
const KEPT_ENTRIES = 20;

function writeEntry(cache: string, key: string, value: unknown): void {
  const others = Object.entries(asRecord(storage.getJson(cache))).filter(([other]) => other !== key);
  storage.setJson(cache, Object.fromEntries([...others.slice(1 - KEPT_ENTRIES), [key, value]]));
}

/** Fetches and remembers; while the server is out of reach, what was remembered under the same key. */
async function readThrough<T>(cache: string, key: string, fetch: () => Promise<T>): Promise<T> {
  let fresh: T;

  try {
    fresh = await fetch();
  } catch (error) {
    const remembered = isNetworkError(error) ? readEntry(cache, key) : undefined;
    if (remembered === undefined) throw error;
    return remembered as T;
  }

  writeEntry(cache, key, fresh);
  return fresh;
}

export interface OpenedCashSession {
  sessionId: string;
  openedAt: string;
}

export async function openCashSession(openingFloat: number, deviceId?: string): Promise<OpenedCashSession> {
  const { data } = await getClient().post<OpenedCashSession>("/api/admin/cash/open", {
    openingFloat,
    deviceId: deviceId ?? getDeviceId(),
  });

  return data;
}

export interface ServerCashSession extends OpenedCashSession {
  openingFloat: number;
}

/** How the last session of a till ended that somebody closed from another one. */
export interface ClosedElsewhere {
  openedAt: string;
  closedAt: string;
  by: string | null;
  from: string;
}

interface CurrentCashSession {
  session: ServerCashSession | null;
  closedElsewhere?: ClosedElsewhere;
}

export async function fetchCurrentCashSession(deviceId = getDeviceId()): Promise<CurrentCashSession> {
  const { data } = await getClient().get<Partial<CurrentCashSession>>("/api/admin/cash/current-session", {
    params: { deviceId },
  });

  return { ...data, session: data.session ? withNumbers(data.session, "openingFloat") : null };
}

export interface CashClosing {
  closingFloat: number;
  openingFloat: number;
  openedAt: string;
  sessionId?: string;
}

const ARCHIVE_SIZE = 30;

/** The last frozen closings, of one level or of all. */
export async function listCashClosures(level?: ZLevel): Promise<PeriodReport[]> {
  const { data } = await getClient().get<unknown>("/api/admin/cash/closures", {
    params: { ...(level ? { level } : {}), limit: ARCHIVE_SIZE },
  });

  return asList(asRecord(data).data).map(parsePeriodReport);
}

const isOf =
  (openedAt: string) =>
  (session: { openedAt: string }): boolean =>
    Date.parse(session.openedAt) === Date.parse(openedAt);

async function isStillOpen(openedAt: string, deviceId?: string): Promise<boolean> {
  const { session } = await fetchCurrentCashSession(deviceId);
  return session !== null && isOf(openedAt)(session);
}

/** The closing of a device's session, from the archive. Nothing while the session is open. */
async function findClosing(openedAt: string, deviceId?: string): Promise<{ zReport: ZReport } | undefined> {
  if (await isStillOpen(openedAt, deviceId)) return undefined;
  const closing = (await listCashClosures("SESSION")).find(isOf(openedAt));
  if (!closing) throw new OutcomeUnknown();
  return { zReport: parseZReport(closing) };
}

const CLOSE = "/api/admin/cash/close";

/**
 * Closes the session of this till, or of the device that is named. Asked again after a lost answer, also with another
 * count, it brings the report of the first closing.
 */
export async function closeCashSession(body: CashClosing, deviceId?: string): Promise<{ zReport: ZReport }> {
  const { openedAt } = body;
  const about = `closing:${openedAt}`;
  const isResumed = unansweredPosts(/^\/api\/admin\/cash\/(close)$/).some(
    (post) => asRecord(post.body).openedAt === openedAt,
  );
  // What somebody else has closed before is not closed by this count.
  const mayCloseIt = isResumed || knowsAdditions() || (await isStillOpen(openedAt, deviceId));
  const read = async () => (mayCloseIt ? findClosing(openedAt, deviceId) : undefined);
  const answer = await bookOnce(CLOSE, body, { about }, { read, isResumed });

  endEntry(about);
  return { zReport: parseZReport(asRecord(answer).zReport) };
}

/** As the server has it now, or not at all. */
export async function readXReport(openedAt: string, sessionId?: string, timeout?: number): Promise<XReport> {
  const params = { openedAt, ...(sessionId && UUID.test(sessionId) ? { sessionId } : {}) };
  const { data } = await getClient().get<unknown>("/api/admin/cash/x-report", {
    params,
    ...(timeout ? { timeout } : {}),
  });

  return parseXReport(asRecord(data).xReport);
}

export const fetchXReport = async (openedAt: string, sessionId?: string): Promise<{ xReport: XReport }> => ({
  xReport: await readThrough(X_REPORTS, openedAt, () => readXReport(openedAt, sessionId)),
});

export interface PeriodReportQuery {
  type: "Z";
  zLevel: ZLevel;
  from: string;
  to: string;
}

export const fetchPeriodReport = async (params: PeriodReportQuery): Promise<{ report: PeriodReport }> => ({
  report: await readThrough(PERIOD_REPORTS, JSON.stringify(params), async () => {
    const { data } = await getClient().get<unknown>("/api/admin/cash/report", { params });
    return parsePeriodReport(asRecord(data).report);
  }),
});

/** Freezes the closing of a period; `existing` when that was done before. */
export async function createPeriodClosure(body: {
  level: ZLevel;
  from: string;
  to: string;
}): Promise<{ report: PeriodReport; existing: boolean }> {
  const { data } = await getClient().post<unknown>("/api/admin/cash/z-closures", body);
  const { report, existing } = asRecord(data);
  return { report: parsePeriodReport(report), existing: existing === true };
}

const newestFirst = (movements: CashMovement[]): CashMovement[] =>
  [...movements].sort((a, b) => (b.createdAt ?? "").localeCompare(a.createdAt ?? ""));

const rememberedMovements = (openedAt: string): CashMovement[] =>
  (asList(readEntry(MOVEMENTS, openedAt)) as CashMovement[]).map(normalizeMovement);

const listeners = new Set<() => void>();

/** Hears of every movement that this till records. */
export function onCashMovement(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Records cash put in or taken out; without the server it waits in the queue of edits and counts as recorded here. */
export async function addCashMovement({
  type,
  amount,
  reason,
}: {
  type: CashMovementType;
  amount: number;
  reason: string;
}): Promise<{ movement: CashMovement }> {
  const id = uuid();
  const provisional: CashMovement = {
    id: `${OFFLINE_TEMP_PREFIX}cash-movement:${id}`,
    type,
    amount,
    reason,
    createdAt: currentTime().toISOString(),
  };
  const session = sessionOpenedAt();
  // The bare id, the time, the member and the session go along: a repeat is then the same movement, and one sent late
  // keeps its hour and its maker.
  const userId = authStore.getState().user?.id;
  const body = {
    type,
    amount,
    reason,
    deviceId: getDeviceId(),
    ours: { id, createdAt: provisional.createdAt, userId, ...session },
  };
  const answer = await sendOrQueueAdminMutation(
    "post",
    "/api/admin/cash/movements",
    body,
    { movement: provisional },
    { entityKind: "cashMovement", tempId: provisional.id, responseKey: "movement" },
  );
  const movement = normalizeMovement(asRecord(answer).movement as CashMovement);
  const openedAt = session.sessionOpenedAt;
  if (openedAt)
    writeEntry(
      MOVEMENTS,
      openedAt,
      newestFirst([movement, ...rememberedMovements(openedAt).filter((other) => other.id !== movement.id)]),
    );
  for (const listener of listeners) listener();
  return { movement };
}

/** What was recorded here and is still on its way: the server's list does not have it yet. */
async function unsentMovements(openedAt: string): Promise<CashMovement[]> {
  const own = rememberedMovements(openedAt).filter(({ id }) => id.startsWith(OFFLINE_TEMP_PREFIX));
  const areWaiting = await Promise.all(own.map(({ id }) => isCreationWaiting(id)));
  return own.filter((_, index) => areWaiting[index]);
}

export async function fetchCashMovements(openedAt: string): Promise<{ movements: CashMovement[] }> {
  try {
    const { data } = await getClient().get<unknown>("/api/admin/cash/movements", { params: { openedAt } });
    const known = parseCashMovements(asRecord(data).movements ?? []);
    const movements = [...(await unsentMovements(openedAt)), ...known];
    writeEntry(MOVEMENTS, openedAt, newestFirst(movements));
    return { movements };
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    return { movements: rememberedMovements(openedAt) };
  }
}

export interface DrawerOpening {
  reason: string;
  orderId: string | null;
  source: string;
  printerPath?: string;
}

export async function recordDrawerOpen(body: DrawerOpening): Promise<void> {
  await getClient().post("/api/admin/cash/drawer-open", body);
}

export async function fetchCashControls(days: number): Promise<CashControls> {
  const { data } = await getClient().get<CashControls>("/api/admin/cash/controls", { params: { days } });

  return {
    ...data,
    entries: data.entries.map((entry) => withNumbers(entry, "amount")),
    totals: Object.fromEntries(
      Object.entries(data.totals).map(([kind, total]) => [kind, withNumbers(total, "amount")]),
    ),
  };
}

export async function fetchDeferredOrders(): Promise<DeferredOrdersSummary> {
  const { data } = await getClient().get<DeferredOrdersSummary>("/api/admin/cash/deferred");
  return { ...data, stats: withNumbers(data.stats, "recoveryRate") };
}

export async function fetchFiscalGrandTotal(): Promise<{ grandTotal?: GrandTotal }> {
  const { data } = await getClient().get<{ grandTotal?: GrandTotal }>("/api/admin/fiscal/grand-total");
  return data;
}
