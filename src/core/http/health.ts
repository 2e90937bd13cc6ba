import { getClient } from "./client";
import { tr } from "@/i18n";

export const HEALTH_PATH = "/health";
const HEALTH_PROBE_TIMEOUT_MS = 4000;

export interface HealthStatus {
  /** "ok" when the server is well. */
  status?: string;
  /** "connected" when its database answers. */
  db?: string;
  checks?: { db?: { ok?: boolean; latencyMs?: number; detail?: string } };
}

export async function fetchHealth(signal?: AbortSignal): Promise<HealthStatus> {
  const { data } = await getClient().get<HealthStatus>(HEALTH_PATH, signal ? { signal } : {});
  return data;
}

export const isDbConnected = (health: HealthStatus): boolean => health?.db === "connected" || health?.checks?.db?.ok === true;

export const isHealthy = (health: HealthStatus): boolean => health?.status === "ok" && isDbConnected(health);

export function dbStatusLabel(health: HealthStatus): string {
  const { latencyMs, detail } = health.checks?.db ?? {};
  if (!isDbConnected(health)) return detail || "DB deconnectee";
  return typeof latencyMs === "number" ? `PostgreSQL connecte (${latencyMs} ms)` : tr("PostgreSQL connecte");
}

/** Asks the server how it is. Fails when it does not answer in time. */
export async function probeServerHealth(): Promise<boolean> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), HEALTH_PROBE_TIMEOUT_MS);
  try {
    return isHealthy(await fetchHealth(abort.signal));
  } finally {
    clearTimeout(timer);
  }
}
