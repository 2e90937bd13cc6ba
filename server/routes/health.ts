import type { RouteFamily } from "../kernel/api";

export const healthRoutes: RouteFamily = (api, { store }) => {
  api.open("GET", "/health", {}, () => {
    const start = performance.now();
    store.db.prepare("SELECT 1").get();
    return { status: "ok", db: "connected", checks: { db: { ok: true, latencyMs: Math.round(performance.now() - start) } } };
  });
};
