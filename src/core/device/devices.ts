import { getClient } from "@/core/http/client";
import { serverTime } from "@/core/time/clock";

/** A till or screen of the restaurant. */
export interface Device {
  id: string;
  name: string;
  /** What the device calls itself in its sign-ins. */
  identifier: string;
  type: "CAISSE" | "KDS" | "QUEUE_DISPLAY";
  active: boolean;
  lastHeartbeat: string | null;
  platform: string;
  appVersion: string;
}

/** Devices say every minute that they are there. */
const SILENT_AFTER_MS = 180_000;

export async function fetchDevices(): Promise<Device[]> {
  const { data } = await getClient().get<{ devices: Device[] }>("/api/admin/devices");
  return data.devices;
}

export function deviceStatus(
  { active, lastHeartbeat }: Pick<Device, "active" | "lastHeartbeat">,
  now = serverTime(),
): "disabled" | "online" | "offline" {
  if (!active) return "disabled";
  return lastHeartbeat !== null && now - Date.parse(lastHeartbeat) <= SILENT_AFTER_MS ? "online" : "offline";
}

export const countOfflineDevices = (
  devices: ReadonlyArray<Pick<Device, "active" | "lastHeartbeat">>,
  now = serverTime(),
): number => devices.filter((device) => deviceStatus(device, now) === "offline").length;
