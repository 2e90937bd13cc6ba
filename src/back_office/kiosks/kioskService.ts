import { getClient } from "@/core/http/client";
import type { Edit } from "@/core/lib/edits";
import type { Kiosk } from "./kiosk";

export interface PairingCode {
  code: string;
  expiresAt: string;
}

/** How the kiosks behave around a pause. */
export interface KioskPilotSettings {
  /** Null for the kiosk's own message. */
  pauseMessage: string | null;
  autoResumeMinutes: number | null;
  autoPauseThreshold: number | null;
}

export const AUTO_RESUME_MINUTES = [5, 10, 15, 30, 60] as const;
export const AUTO_PAUSE_THRESHOLDS = [5, 8, 12, 20, 30] as const;

const kioskPath = (id: string, action: string) => `/api/admin/kiosks/${encodeURIComponent(id)}/${action}`;

export const fetchKiosks = async (): Promise<Kiosk[]> =>
  (await getClient().get<{ kiosks: Kiosk[] }>("/api/admin/kiosks")).data.kiosks;

export const setKioskLocked = async (id: string, locked: boolean): Promise<void> =>
  void (await getClient().post(kioskPath(id, locked ? "lock" : "unlock")));

export const restartKiosk = async (id: string): Promise<{ queued?: boolean }> =>
  (await getClient().post<{ queued?: boolean }>(kioskPath(id, "restart"))).data;

export const setKioskCardPayment = async (id: string, enabled: boolean): Promise<void> =>
  void (await getClient().put(kioskPath(id, "feature-flags"), { cardPayment: enabled }));

export const createPairingCode = async (): Promise<PairingCode> =>
  (await getClient().post<{ pairingCode: PairingCode }>("/api/admin/pairing-codes")).data.pairingCode;

/** A server may leave out what is null, and wants it back. */
const wholePilot = ({ data }: { data: { settings: Partial<KioskPilotSettings> } }): KioskPilotSettings => ({
  pauseMessage: null,
  autoResumeMinutes: null,
  autoPauseThreshold: null,
  ...data.settings,
});

export const fetchKioskPilot = async (): Promise<KioskPilotSettings> =>
  wholePilot(await getClient().get("/api/admin/kiosk-pilot"));

export const saveKioskPilot = async (settings: Edit<KioskPilotSettings>): Promise<KioskPilotSettings> =>
  wholePilot(await getClient().put("/api/admin/kiosk-pilot", settings));
