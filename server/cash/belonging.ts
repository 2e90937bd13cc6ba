import type { Store } from "../kernel/store";
import { kinds, type PaymentRecord } from "../model";
import { ANY_TILL, type CashSessionRecord, cashKinds, WAITING, waitingFor } from "./records";

/**
 * The session that is open on a till. Found by its id: after a clock was wrong, the latest one by time may be another.
 */
export function openSessionOf(store: Store, restaurantId: string, deviceId: string): CashSessionRecord | undefined {
  const { sessions, openSessions } = cashKinds(store);
  const open = openSessions.find(restaurantId, deviceId);
  return open && sessions.find(restaurantId, open.sessionId);
}

/** A device on which no drawer was opened for so long has none. */
const NO_DRAWER_DAYS = 31;

function hasDrawer(store: Store, restaurantId: string, deviceId: string, at: string): boolean {
  if (openSessionOf(store, restaurantId, deviceId)) return true;
  const since = new Date(Date.parse(at) - NO_DRAWER_DAYS * 86_400_000).toISOString();
  return cashKinds(store).sessions.list(restaurantId, { state: deviceId, from: since, limit: 1 }).length > 0;
}

/**
 * The till in whose closing a payment is. What the office gives back, or changes, is in the closing of the till that
 * took the money; when that one is closed, of another that is open, or else of the next session. What a customer has
 * paid outside, as on the web, is in no closing, so what goes back there would be missing in one.
 */
function tillOf(
  store: Store,
  restaurantId: string,
  { kind, method, amount, deviceId, at, orderId }: PaymentRecord,
): string | null {
  if (kind !== "REFUND" && kind !== "ADJUSTMENT") return deviceId;

  const soldOn = kinds(store)
    .payments.list(restaurantId, { state: orderId })
    .find((leg) => leg.kind === "SALE")?.deviceId;

  if (soldOn === null && amount <= 0 && method !== "CASH") return null;
  if (deviceId !== null && hasDrawer(store, restaurantId, deviceId, at)) return deviceId;
  if (soldOn && openSessionOf(store, restaurantId, soldOn)) return soldOn;

  const [open] = cashKinds(store).openSessions.list(restaurantId, { limit: 1 });
  return open?.id ?? (soldOn && hasDrawer(store, restaurantId, soldOn, at) ? soldOn : ANY_TILL);
}

/**
 * Whether its cash was counted before the session was opened. The till says to which session it belongs: its clock may
 * be hours off.
 */
function isCountedBefore({ collectedAt, sessionOpenedAt }: PaymentRecord, { openedAt }: CashSessionRecord): boolean {
  if (sessionOpenedAt !== undefined) return sessionOpenedAt !== openedAt;
  return collectedAt !== undefined && collectedAt < openedAt;
}

/** Every payment is in the closing of one session: of the one open on its till, or of the next that is opened there. */
export function joinSession(store: Store, restaurantId: string, leg: PaymentRecord): void {
  const till = tillOf(store, restaurantId, leg);
  if (till === null) return;
  const session = openSessionOf(store, restaurantId, till);
  cashKinds(store).sessionPayments.put(restaurantId, {
    id: leg.id,
    sessionId: session?.id ?? waitingFor(till),
    at: leg.at,
    ...(session && leg.collectedAt ? { late: isCountedBefore(leg, session) } : {}),
  });
}

/**
 * Tills that somebody closed from elsewhere, with what they sent since. A broken tablet may never be opened again: what
 * waits for that would be in no closing.
 */
export function givenUpTills(store: Store, restaurantId: string): string[] {
  const { sessions, sessionPayments, movements } = cashKinds(store);
  const waiting = new Set(
    [sessionPayments, movements]
      .flatMap((kind) => kind.states(restaurantId, WAITING))
      .map((state) => state.slice(WAITING.length)),
  );

  return [...waiting].filter(
    (deviceId) => sessions.list(restaurantId, { state: deviceId, order: "newest", limit: 1 })[0]?.closedFrom,
  );
}
