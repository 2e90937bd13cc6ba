import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { getDeviceId } from "@/core/session/device";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { isSharedFloorPlan } from "../floor/isSharedFloorPlan";
import { pushBillDeposits, pushBillDrafts } from "./billPushes";

/** How a table stands, as every till and the waiters' app see it on the shared plan. */
interface FloorTableStatus {
  status: "BILL" | "OPEN";
  openedAt: string;
  covers: number;
  total: number;
}

const PUSH_DELAY_MS = 800;

/** What the server has of this till's tables. */
const pushed = new Map<string, FloorTableStatus>();
let isAnnouncementDue = true;
/** The tables whose state the waiters' app tells. */
let billCarried: readonly string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
let latestPush: Promise<void> = Promise.resolve();

const statusOf = ({ billRequestedAt, openedAt, couverts, items, booking }: TableSession): FloorTableStatus => ({
  status: billRequestedAt ? "BILL" : "OPEN",
  openedAt,
  covers: couverts,
  total: booking ? 0 : round2(items.reduce((sum, line) => sum + line.price * unpaidQuantity(line), 0)),
});

/** A till that starts says which tables it has: what it said before it went away is over. */
async function announce(tableIds: readonly string[]): Promise<void> {
  try {
    await getClient().post("/api/admin/floor/status/sync", { deviceId: getDeviceId(), tableIds });
    isAnnouncementDue = false;
  } catch (error) {
    if (readFailure(error).status === 404) isAnnouncementDue = false;
    else reportError("tableStatusSync:serverSync", error);
  }
}

async function pushStatuses(): Promise<void> {
  if (!isSharedFloorPlan()) return;

  const { sessions, tables } = tableStore.getState();
  const eligible = new Set(
    tables.flatMap(({ id, pendingSync }) => (pendingSync || billCarried.includes(id) ? [] : [id])),
  );
  const current = new Map(
    Object.entries(sessions).flatMap(([id, session]) => (eligible.has(id) ? [[id, statusOf(session)] as const] : [])),
  );

  if (isAnnouncementDue) await announce([...current.keys()]);
  void pushBillDeposits();
  void pushBillDrafts(sessions);

  const path = (id: string) => `/api/admin/floor/tables/${encodeURIComponent(id)}/status`;

  for (const [id, status] of current) {
    if (JSON.stringify(pushed.get(id)) === JSON.stringify(status)) continue;

    try {
      await getClient().put(path(id), { ...status, deviceId: getDeviceId() });
      pushed.set(id, status);
    } catch (error) {
      reportError("tableStatusSync:put", error);
    }
  }

  for (const id of [...pushed.keys()].filter((known) => !current.has(known))) {
    try {
      await getClient().delete(path(id));
      pushed.delete(id);
    } catch (error) {
      reportError("tableStatusSync:delete", error);
    }
  }
}

/** One after the other: an older state must not arrive last. */
export function pushTableStatuses(): Promise<void> {
  latestPush = latestPush.then(pushStatuses);
  return latestPush;
}

/** Pushes once the tables have been left alone for a moment. */
export function schedulePush(): void {
  clearTimeout(timer);
  timer = setTimeout(() => void pushTableStatuses(), PUSH_DELAY_MS);
}

export const cancelPush = (): void => clearTimeout(timer);

/** The server hears everything again. */
export function forgetStatuses(): void {
  pushed.clear();
  isAnnouncementDue = true;
  billCarried = [];
}

export function setBillCarriedTables(tableIds: readonly string[]): void {
  if (tableIds.join("|") === billCarried.join("|")) return;
  billCarried = tableIds;
  schedulePush();
}
