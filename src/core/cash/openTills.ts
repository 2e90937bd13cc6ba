import { type Device, deviceStatus, fetchDevices } from "@/core/device/devices";
import { askAdditions, getClient } from "@/core/http/client";
import { isUnreadable } from "@/core/http/failures";
import { fetchCurrentCashSession } from "./cashService";

/** A till whose drawer is still to be counted. */
export interface OpenTill {
  sessionId: string;
  deviceId: string;
  name: string;
  openedAt: string;
  openedBy: string | null;
  openingFloat: number;
  /** When it last said that it is switched on. */
  heardAt: string | null;
}

/**
 * A plain server keeps no such list, so the drawer of each till that is silent is asked for. One that is switched on
 * closes itself: it would not hear that somebody else has done it, and go on selling.
 */
async function askSilentTills(): Promise<OpenTill[]> {
  const devices = await fetchDevices().catch((error: unknown) => {
    // Who may not read the list is not told of other tills.
    if (isUnreadable(error)) return [];
    throw error;
  });

  const askTill = async ({ identifier, name, lastHeartbeat }: Device): Promise<OpenTill[]> => {
    const { session } = await fetchCurrentCashSession(identifier);
    return session ? [{ ...session, deviceId: identifier, name, openedBy: null, heardAt: lastHeartbeat }] : [];
  };

  const silent = devices.filter((device) => device.type === "CAISSE" && deviceStatus(device) !== "online");
  const found = await Promise.all(silent.map(askTill));
  return found.flat().sort((a, b) => a.openedAt.localeCompare(b.openedAt));
}

export async function fetchOpenTills(): Promise<OpenTill[]> {
  if (!(await askAdditions())) return askSilentTills();
  const { data } = await getClient().get<{ tills: OpenTill[] }>("/api/admin/cash/open-tills");
  return data.tills;
}
