/*
 * Answers GET /health by timing a trivial query on the store's database and checking the room on
 * the data directory's disk. A full disk changes the overall status, while a damaged context
 * merely adds a failing data check.
 */
import { statfsSync } from "node:fs";
import type { RouteFamily } from "../kernel/api";

/** Some days of sales. Below that, somebody should make room before the till has to stop. */
const LOW_BYTES = 50 * 1024 * 1024;

export const healthRoutes: RouteFamily = (api, context) => {
  const { store, dataDir } = context;

  const disk = () => {
    if (store.isOutOfRoom()) return { ok: false, detail: "Disque plein" };
    const { bavail, bsize } = statfsSync(dataDir);
    // With 10,000 free blocks of 4,096 bytes this gives 40,960,000, low enough for the warning
    // while ok stays true.
    const freeBytes = bavail * bsize;
    return { ok: true, freeBytes, ...(freeBytes < LOW_BYTES ? { detail: "Disque presque plein" } : {}) };
  };

  api.open("GET", "/health", {}, () => {
    const start = performance.now();
    store.db.prepare("SELECT 1").get();
    const db = { ok: true, latencyMs: Math.round(performance.now() - start) };
    const checks = { db, disk: disk(), ...(context.isDamaged ? { data: { ok: false } } : {}) };
    return { status: checks.disk.ok ? "ok" : "disk-full", db: "connected", checks, additions: true };
  });
};
