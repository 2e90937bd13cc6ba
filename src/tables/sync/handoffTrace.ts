import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { doOnce } from "@/core/http/doOnce";
import { readFailure } from "@/core/http/failures";
import { asList, asRecord, asTexts, type JsonRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import type { TableEvent } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

const TRACED_HANDOFF_TYPES: readonly string[] = ["CASHIER_CHANGED", "TAKEN_FROM_WAITER"];
const KEY = "caisse_handoffs_traced";
const KEPT_IDS = 500;
const QUIET_MS = 1000;

const readTraced = () => new Set(asTexts(storage.getJson(KEY)));
/** Stands among the traced ids from before an event is posted until the server has answered. */
const triedMark = ({ id }: TableEvent) => `?${id}`;

/**
 * Who may not read an order's history cannot tell, and posts it again: an entry too many there does less harm than one
 * that is missing.
 */
async function findInTrace({ type, toName, at }: TableEvent, orderId: string): Promise<true | undefined> {
  try {
    const { data } = await getClient().get<unknown>(`/api/admin/orders/${orderId}/trace`);
    const isIt = (entry: JsonRecord) =>
      [entry.action, asRecord(entry.detail).type].includes(type) &&
      asRecord(entry.detail).toName === toName &&
      String(entry.at) >= at;

    return (
      asList(asRecord(asRecord(data).data).entries)
        .map(asRecord)
        .some(isIt) || undefined
    );
  } catch (error) {
    if (readFailure(error).kind === "refused") return undefined;
    throw error;
  }
}

async function post(
  event: TableEvent,
  orderIds: readonly string[],
  tableName: string | null,
  isResumed: boolean,
): Promise<void> {
  const { type, fromName, toName, at } = event;
  // The key makes a repeat harmless: after a lost answer, or from a second window of this till.
  const send = () =>
    getClient().post(
      "/api/admin/orders/handoffs",
      { orderIds, type, fromName, toName, at, tableName },
      { headers: { ours: { "idempotency-key": `handoff-${event.id}` } } },
    );

  await doOnce<unknown>(send, { isResumed, read: () => findInTrace(event, orderIds[0] ?? "") });
}

async function traceOnce(): Promise<void> {
  const isOurs = sameRestaurant();
  const { sessions, tables } = tableStore.getState();
  const traced = readTraced();
  const keep = (id: string) => storage.setJson(KEY, [...traced.add(id)].slice(-KEPT_IDS));
  const names = new Map(tables.map((table) => [table.id, table.name]));

  for (const session of Object.values(sessions)) {
    const orderIds = session.orders.map(({ id }) => id);
    if (orderIds.length === 0) continue;

    for (const event of session.handoffs ?? []) {
      if (!TRACED_HANDOFF_TYPES.includes(event.type) || traced.has(event.id)) continue;
      if (!isOurs()) return;

      const isResumed = traced.has(triedMark(event));
      keep(triedMark(event));

      try {
        await post(event, orderIds, names.get(session.tableId) ?? null, isResumed);
        traced.delete(triedMark(event));
        keep(event.id);
      } catch (error) {
        reportError("tables:handoffTrace", error);
      }
    }
  }
}

let latestRun: Promise<void> = Promise.resolve();

/** Tells the server which tables changed hands, so that their orders carry it. Runs wait for each other. */
export function traceStaffHandoffs(): Promise<void> {
  latestRun = latestRun.then(traceOnce);
  return latestRun;
}

let isRunning = false;

/** Traces now and one second after the last change of the tables. The answer stops it; a second start does nothing. */
export function startHandoffTrace(): () => void {
  if (isRunning) return () => undefined;

  isRunning = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = tableStore.subscribe(() => {
    clearTimeout(timer);
    timer = setTimeout(() => void traceStaffHandoffs(), QUIET_MS);
  });

  void traceStaffHandoffs();

  return () => {
    unsubscribe();
    clearTimeout(timer);
    isRunning = false;
  };
}
