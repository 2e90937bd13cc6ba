import type { Context } from "../kernel/api";
import { regularly } from "../kernel/regularly";
import { fieldText, type Kind, type Store } from "../kernel/store";
import { kinds, type OrderLine } from "../model";

/** A self-order kiosk of the restaurant. */
export interface KioskRecord {
  id: string;
  name: string;
  serialNumber: string;
  ipAddress: string | null;
  deviceType: "KIOSK";
  lastHeartbeat: string | null;
  locked: boolean;
  lockedAt?: string;
  /** Somebody resumed it in the middle of a rush: it goes on until that one is over. */
  isRushAccepted?: true;
  /** Asked for while the kiosk could not be reached: it restarts when it is back. */
  restartAskedAt?: string;
  featureFlags: { cardPayment?: boolean };
  terminalConfig: { provider: string } | null;
  createdAt: string;
}

export interface KioskPilot {
  pauseMessage: string | null;
  autoResumeMinutes: number | null;
  autoPauseThreshold: number | null;
}

const PILOT = "kiosk-pilot";
const NO_PILOT: KioskPilot = { pauseMessage: null, autoResumeMinutes: null, autoPauseThreshold: null };
const ONLINE_MS = 180_000;
const EVERY_MS = 20_000;

export const kioskKind = (store: Store): Kind<KioskRecord> => store.kind<KioskRecord>("kiosk", { label: "Borne" });

export const kioskPilot = (store: Store, restaurantId: string): KioskPilot =>
  store.setting(restaurantId, PILOT, NO_PILOT);

export const saveKioskPilot = (store: Store, restaurantId: string, changes: Partial<KioskPilot>): KioskPilot =>
  store.saveSetting(restaurantId, PILOT, { ...kioskPilot(store, restaurantId), ...changes });

export const isReachable = ({ lastHeartbeat }: KioskRecord, now: Date): boolean =>
  lastHeartbeat !== null && now.getTime() - Date.parse(lastHeartbeat) <= ONLINE_MS;

function setLocked(kiosk: KioskRecord, locked: boolean, now: Date): KioskRecord {
  if (kiosk.locked === locked) return kiosk;
  const { lockedAt: _lockedAt, ...rest } = kiosk;
  return { ...rest, locked, ...(locked ? { lockedAt: now.toISOString() } : {}) };
}

/** Somebody pauses or resumes a kiosk by hand. */
export function steerByHand(kiosk: KioskRecord, locked: boolean, now: Date): KioskRecord {
  const { isRushAccepted: _accepted, ...steered } = setLocked(kiosk, locked, now);
  return locked ? steered : { ...steered, isRushAccepted: true };
}

const IS_HELD = fieldText<OrderLine>("isHeld", true);

/**
 * As many orders as stand under "À préparer" on the board: those that are paid, and those with a dish that waits. A
 * table that is being served is not one.
 */
function countToPrepare(store: Store, restaurantId: string): number {
  const { orders } = kinds(store);

  return (
    orders.count(restaurantId, { state: "PAID" }) +
    orders.count(restaurantId, { state: ["PENDING", "PREPARING", "READY"], holding: [IS_HELD] })
  );
}

/** Pauses and resumes the kiosks of a restaurant as its settings say. */
export function steerKiosks(store: Store, restaurantId: string, now: Date): void {
  const kiosks = kioskKind(store);
  const { autoResumeMinutes, autoPauseThreshold } = kioskPilot(store, restaurantId);
  const toPrepare = autoPauseThreshold === null ? 0 : countToPrepare(store, restaurantId);
  const isOverrun = autoPauseThreshold !== null && toPrepare > autoPauseThreshold;
  const isRushOver = autoPauseThreshold === null || toPrepare < autoPauseThreshold;

  for (const kiosk of kiosks.list(restaurantId)) {
    const isRested =
      kiosk.locked &&
      autoResumeMinutes !== null &&
      now.getTime() - Date.parse(kiosk.lockedAt ?? now.toISOString()) >= autoResumeMinutes * 60_000;
    const isToPause = isOverrun && !kiosk.isRushAccepted;
    const steered = setLocked(kiosk, isToPause || (kiosk.locked && !isRested), now);
    const { isRushAccepted, ...watched } = steered;
    if (isRushAccepted && isRushOver) kiosks.put(restaurantId, watched);
    else if (steered !== kiosk) kiosks.put(restaurantId, steered);
  }
}

/** Steers every restaurant's kiosks for as long as the back end runs. */
export const startKioskClock = ({ store, now }: Context): void =>
  regularly(store, "kiosk clock", EVERY_MS, () =>
    store.transaction(() =>
      store.restaurants("kiosk").forEach((restaurantId) => steerKiosks(store, restaurantId, now())),
    ),
  );
