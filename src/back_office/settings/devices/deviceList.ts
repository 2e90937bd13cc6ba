/*
 * Turns a device's heartbeat and status into the texts and the order of a device list.
 * deviceSubtitle builds its last part with formatLastSeen, and sortDevices orders by status before
 * heartbeat. All three take now as a parameter, server time by default.
 */
import { type Device, deviceStatus } from "@/core/device/devices";
import { serverTime } from "@/core/time/clock";
import { tr } from "@/i18n";

/**
 * A lower rank sorts first; equal ranks subtract to 0, which lets the heartbeat comparison decide.
 */
const DEVICE_STATUS_RANK = { online: 0, offline: 1, disabled: 2 } as const;
const MINUTE_MS = 60_000;

export const DEVICE_STATUS_LABELS = (): Readonly<Record<keyof typeof DEVICE_STATUS_RANK, string>> => ({
  online: tr("En ligne"),
  offline: tr("Hors ligne"),
  disabled: tr("Désactivé"),
});

export function formatLastSeen(timestamp: string | null, now = serverTime()): string {
  if (!timestamp) return tr("jamais vu");

  // A heartbeat ahead of now would give negative minutes; it is raised to 0 and reads as "à
  // l'instant".
  const minutes = Math.max(0, Math.round((now - Date.parse(timestamp)) / MINUTE_MS));
  if (minutes < 1) return tr("à l'instant");
  if (minutes < 60) return tr("il y a {{p0}} min", { p0: minutes });

  const hours = Math.round(minutes / 60);
  // Hours run up to 47; 2,880 minutes make 48 h, shown as 2 j.
  return hours < 48 ? tr("il y a {{p0}} h", { p0: hours }) : tr("il y a {{p0}} j", { p0: Math.round(hours / 24) });
}

export const deviceSubtitle = (
  { platform, appVersion, lastHeartbeat }: Pick<Device, "platform" | "appVersion" | "lastHeartbeat">,
  now = serverTime(),
): string => [platform, appVersion && `v${appVersion}`, formatLastSeen(lastHeartbeat, now)].filter(Boolean).join(" · ");

/** Those at work first, the latest heard of before the others. */
export const sortDevices = (devices: readonly Device[], now = serverTime()): Device[] =>
  [...devices].sort(
    (a, b) =>
      DEVICE_STATUS_RANK[deviceStatus(a, now)] - DEVICE_STATUS_RANK[deviceStatus(b, now)] ||
      Date.parse(b.lastHeartbeat ?? "1970-01-01") - Date.parse(a.lastHeartbeat ?? "1970-01-01"),
  );
