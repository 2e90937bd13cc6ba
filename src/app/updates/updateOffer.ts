import { isRecord } from "@/core/lib/json";

/** The application's number towards the update check; other than the version of the About screen. */
export const UPDATE_VERSION = "1.0.59";

export const LATER_MS = 4 * 3_600_000;
const GRACE_MS = 24 * 3_600_000;
const MORNING_HOUR = 3;
const MORNING_LEAD_MS = 5 * 60_000;

export interface AppUpdateCheckResult {
  updateAvailable: boolean;
  /** This till may install it. */
  allowed: boolean;
  version: string;
  downloadUrl: string;
  mandatory: boolean;
  releaseNotes?: string | null;
}

/** What the till remembers of the version on offer. Times are milliseconds since the epoch. */
export interface UpdateTracking {
  version: string;
  mandatory: boolean;
  firstSeenAt: number;
  /** 0: shown. */
  hiddenUntil: number;
}

export function parseTracking(value: unknown): UpdateTracking | null {
  if (!isRecord(value)) return null;
  const { version, mandatory, firstSeenAt, hiddenUntil } = value;
  if (typeof version !== "string" || typeof firstSeenAt !== "number") return null;

  return {
    version,
    mandatory: mandatory === true,
    firstSeenAt,
    hiddenUntil: typeof hiddenUntil === "number" ? hiddenUntil : 0,
  };
}

export const offersVersion = (result: AppUpdateCheckResult): boolean =>
  Boolean(result.updateAvailable && result.allowed && result.version && result.downloadUrl);

export const mandatoryDeadline = (tracking: UpdateTracking): number | null =>
  tracking.mandatory ? tracking.firstSeenAt + GRACE_MS : null;

export function isUpdateBlocked(tracking: UpdateTracking | null, now: number): boolean {
  const deadline = tracking && mandatoryDeadline(tracking);
  return deadline !== null && now >= deadline;
}

export const isUpdateBannerVisible = (tracking: UpdateTracking | null, now: number): boolean =>
  tracking !== null && !isUpdateBlocked(tracking, now) && now >= tracking.hiddenUntil;

/** Nobody can put the reminder off past the moment at which the till stops. */
export const hiddenUntil = (tracking: UpdateTracking, time: number): UpdateTracking => ({
  ...tracking,
  hiddenUntil: Math.min(time, mandatoryDeadline(tracking) ?? time),
});

/** Three in the morning, when nobody sells: today's when it is still far enough ahead, else tomorrow's. */
export function nextMorning(now: number): number {
  const morning = new Date(now);
  morning.setHours(MORNING_HOUR, 0, 0, 0);
  if (morning.getTime() <= now + MORNING_LEAD_MS) morning.setDate(morning.getDate() + 1);
  return morning.getTime();
}

export function isTrustedDownload(link: string | null | undefined, trustedHosts: readonly string[]): boolean {
  try {
    const { protocol, hostname } = new URL(link ?? "");
    const host = hostname.toLowerCase();
    return protocol === "https:" && trustedHosts.some((trusted) => host === trusted || host.endsWith(`.${trusted}`));
  } catch {
    return false;
  }
}
