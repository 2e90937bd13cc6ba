import type { Store } from "../kernel/store";
import { kinds, type PaymentRecord } from "../model";
import { type CashSessionRecord, cashKinds, waitingFor } from "./records";

/** The session that is open on a till. Found by its id: after a clock was wrong, the latest one by time may be another. */
export function openSessionOf(store: Store, restaurantId: string, deviceId: string): CashSessionRecord | undefined {
  const { sessions, openSessions } = cashKinds(store);
  const open = openSessions.find(restaurantId, deviceId);
  return open && sessions.find(restaurantId, open.sessionId);
}

/** Every payment is in the closing of one session: of the one open on its till, or of the next that is opened there. */
export function joinSession(store: Store, restaurantId: string, { id, deviceId, at }: Pick<PaymentRecord, "id" | "deviceId" | "at">): void {
  if (deviceId === null) return;
  const sessionId = openSessionOf(store, restaurantId, deviceId)?.id ?? waitingFor(deviceId);
  cashKinds(store).sessionPayments.put(restaurantId, { id, sessionId, at });
}

const MARK = "payments-have-sessions";

/** Data of earlier versions told a session's payments by their time alone. What no closing holds yet gets its session. */
export function joinEarlierPayments(store: Store): void {
  const { sessions, openSessions, sessionPayments } = cashKinds(store);
  for (const restaurantId of store.restaurants("cash-session")) {
    if (store.setting(restaurantId, MARK, false)) continue;
    store.transaction(() => {
      const latest = new Map(sessions.list(restaurantId).map((session) => [session.deviceId, session as CashSessionRecord & { countsFrom?: string }]));
      for (const [deviceId, { id, openedAt, closedAt, countsFrom = openedAt }] of latest) {
        if (!closedAt) openSessions.put(restaurantId, { id: deviceId, sessionId: id });
        for (const leg of kinds(store).payments.list(restaurantId, { from: closedAt ?? countsFrom })) {
          if (leg.deviceId !== deviceId || sessionPayments.find(restaurantId, leg.id)) continue;
          sessionPayments.put(restaurantId, { id: leg.id, sessionId: closedAt ? waitingFor(deviceId) : id, at: leg.at, ...(leg.at < openedAt ? { late: true } : {}) });
        }
      }
      store.saveSetting(restaurantId, MARK, true);
    });
  }
}
