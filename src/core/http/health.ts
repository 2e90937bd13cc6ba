import { notifStore, toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { getClient, HEALTH_PATH, onServerAnswer } from "./client";

const HEALTH_PROBE_TIMEOUT_MS = 4000;

export interface HealthStatus {
  /** "ok" when the server is well. */
  status?: string;
  /** "connected" when its database answers. */
  db?: string;
  checks?: { db?: { ok?: boolean; latencyMs?: number; detail?: string }; data?: { ok?: boolean } };
}

let isDamageTold = false;

/** Sales go on, but the longer they do, the more has to be entered again: whoever is there must hear of it. */
function tellDamage({ checks }: HealthStatus): void {
  const isDamaged = checks?.data?.ok === false;
  if (isDamaged && !isDamageTold)
    toast(
      tr(
        "Le fichier de données du serveur est abîmé : prévenez la personne qui s'en occupe, avant que des ventes ne soient perdues.",
      ),
      "error",
      { about: "data-file" },
    );
  // A page of before may have told it.
  if (!isDamaged) notifStore.getState().settleNotif("data-file");
  isDamageTold = isDamaged;
}

export async function fetchHealth(signal?: AbortSignal): Promise<HealthStatus> {
  const { data } = await getClient().get<HealthStatus>(HEALTH_PATH, signal ? { signal } : {});
  tellDamage(data);
  return data;
}

export const isDbConnected = (health: HealthStatus): boolean =>
  health?.db === "connected" || health?.checks?.db?.ok === true;

export const isHealthy = (health: HealthStatus): boolean => health?.status === "ok" && isDbConnected(health);

export function dbStatusLabel(health: HealthStatus): string {
  const { latencyMs, detail } = health.checks?.db ?? {};
  if (!isDbConnected(health)) return detail || "DB deconnectee";
  return typeof latencyMs === "number" ? `${tr("PostgreSQL connecte")} (${latencyMs} ms)` : tr("PostgreSQL connecte");
}

/** A server that is off refuses at once. A dead network lets everybody wait. */
const NOTICEABLE_MS = 1000;
/** The next question of the watch has its answer by then. */
const SILENCE_HOLDS_MS = 10_000;

let silentAt = 0;
let hasFailedLast = false;
onServerAnswer((isReachable) => {
  hasFailedLast = !isReachable;
  if (isReachable) silentAt = 0;
});

/** Whether somebody has just asked in vain for seconds: whoever asks now waits for nothing. */
export const wasSilent = (): boolean => Math.abs(Date.now() - silentAt) < SILENCE_HOLDS_MS;

/** Fails like any call while the server is still away; asks nothing when its last call was answered. */
export async function requireServerBack(): Promise<void> {
  if (hasFailedLast) await fetchHealth();
}

/** Asks the server how it is. Fails when it does not answer in time. */
export async function probeServerHealth(): Promise<boolean> {
  const askedAt = Date.now();
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), HEALTH_PROBE_TIMEOUT_MS);

  try {
    return isHealthy(await fetchHealth(abort.signal));
  } catch (error) {
    if (Date.now() - askedAt > NOTICEABLE_MS) silentAt = Date.now();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}
