import { asRecord, isRecord } from "@/core/lib/json";
import { textFinder } from "@/core/lib/text";
import { serverTime } from "@/core/time/clock";
import { formatDayAndTime, formatTime, tr } from "@/i18n";

/** A self-order kiosk as the server lists it. */
export interface Kiosk {
  id: string;
  name: string;
  serialNumber: string;
  ipAddress?: string | null;
  deviceType: string;
  /** The time of its last signal, if it ever gave one. */
  lastHeartbeat: string | null;
  /** It takes no orders. */
  locked: boolean;
  /** An object, or the JSON text of one. */
  featureFlags?: unknown;
  terminalConfig?: unknown;
}

export type KioskStatus = "online" | "paused" | "offline";

const ONLINE_WINDOW_MS = 180_000;

export const isKioskOnline = ({ lastHeartbeat }: Kiosk, now: number = serverTime()): boolean =>
  lastHeartbeat !== null && now - Date.parse(lastHeartbeat) <= ONLINE_WINDOW_MS;

export function kioskStatus(kiosk: Kiosk, now: number = serverTime()): KioskStatus {
  if (!isKioskOnline(kiosk, now)) return "offline";
  return kiosk.locked ? "paused" : "online";
}

export const KIOSK_STATUS_LABELS: Readonly<Record<KioskStatus, string>> = {
  get online() {
    return tr("En service");
  },
  get paused() {
    return tr("En pause");
  },
  get offline() {
    return tr("Hors ligne");
  },
};

export function formatLastHeartbeat(value: string | null | undefined, now: Date = new Date()): string {
  if (!value) return tr("Jamais");
  const at = new Date(value);
  return at.toDateString() === now.toDateString() ? formatTime(at) : formatDayAndTime(at);
}

export const kioskTerminalLabel = ({ terminalConfig }: Kiosk): string =>
  terminalConfig ? tr("Configuré") : tr("Non configuré");

export const kioskFleetSummary = (kiosks: readonly Kiosk[], now: number = serverTime()): string =>
  tr("{{p0}} borne{{p1}} · {{p2}} en ligne", {
    p0: kiosks.length,
    p1: kiosks.length > 1 ? "s" : "",
    p2: kiosks.filter((kiosk) => isKioskOnline(kiosk, now)).length,
  });

/** Allowed unless somebody switched it off. */
export function isKioskCardPaymentEnabled({ featureFlags }: Kiosk): boolean {
  if (typeof featureFlags !== "string") return asRecord(featureFlags).cardPayment !== false;

  try {
    const flags = JSON.parse(featureFlags) as unknown;
    return !isRecord(flags) || flags.cardPayment !== false;
  } catch {
    return true;
  }
}

export const isKiosk = ({ deviceType }: Kiosk): boolean => deviceType === "KIOSK";

export function filterKiosks(records: readonly Kiosk[], query: string): Kiosk[] {
  const isFound = textFinder(query.trim());

  return records.filter(
    (kiosk) => isKiosk(kiosk) && isFound(`${kiosk.name} ${kiosk.serialNumber} ${kiosk.ipAddress ?? ""}`),
  );
}
