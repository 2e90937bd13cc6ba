import { mkdirSync, writeFileSync } from "node:fs";
import { startServer } from "./server";
import { demoClient } from "./testing/demoClient";
const [, , dir, out] = process.argv as [string, string, string, string];
const now = new Date("2026-12-26T04:00:00Z");
const s = await startServer({ dataDir: dir, port: 0, now: () => now });
const c = demoClient(s); mkdirSync(out, { recursive: true });
const Y = "from=2025-12-26&to=2026-12-26", A="from=2023-12-26&to=2026-12-26", M="from=2026-11-26&to=2026-12-25";
const get: string[] = [];
for (const p of [Y, M]) for (const f of ["top-products","category-sales","payment-methods","revenue-by-hour","hourly-heatmap","operational","period-comparison"]) get.push(`/api/admin/stats/${f}?${p}`);
get.push(`/api/admin/stats?${Y}`, `/api/admin/stats/offers?${Y}`, ...[7,30,365].map(d=>`/api/admin/stats/customers?days=${d}`), "/api/admin/cash/controls?days=365", "/api/admin/cash/controls?days=7", "/api/admin/cash/deferred", "/api/admin/team/members/lea/activity", `/api/admin/team/members/lea/activity?from=2026-11-01T00:00:00.000Z&to=2026-12-01T00:00:00.000Z`,
 "/api/admin/orders?search=introuvable", "/api/admin/orders?search=client%2072&limit=50", "/api/admin/orders?search=cabillaud&limit=20&page=3","/api/admin/orders?search=%2344&limit=20","/api/admin/orders?limit=30&page=2", `/api/admin/orders?from=2026-01-01T00:00:00.000Z&to=2026-02-01T00:00:00.000Z&paymentMethod=CASH&search=Hugo`,
 "/api/admin/customers/client-0", "/api/admin/customers/client-5/orders", `/api/admin/cash/report?type=Z&zLevel=YEARLY&from=2025-12-26T00:00:00.000Z&to=2026-12-25T00:00:00.000Z`, `/api/admin/cash/report?type=Z&zLevel=MONTHLY&from=2026-11-01T00:00:00.000Z&to=2026-11-30T00:00:00.000Z`,
 `/api/admin/fiscal/export?format=csv&${Y}`, `/api/admin/fiscal/export?format=csv&${M}`, `/api/admin/fiscal/fec?${Y}`, `/api/admin/fiscal/fec`, `/api/admin/fiscal/export?format=csv`, "/api/admin/orders/export?from=2026-11-26T00:00:00.000Z","/api/admin/customers/export/csv");
for (const p of get) { const t=performance.now(); const r = await c("GET", p); const b = typeof r.body === "string" ? r.body : JSON.stringify(r.body, null, 1); writeFileSync(`${out}/${p.replace(/[^\w.-]+/g, "_").slice(11,150)}`, b); console.log(r.status, Math.round(performance.now()-t), b.length, p); }
for (const q of ["Qui sont mes meilleurs clients de l'année ?","meilleurs clients de la semaine","combien de clients ce mois","chiffre de l'année","produits de l'année"]) { const t=performance.now(); const r = await c("POST","/api/admin/assistant/chat",{message:q}); writeFileSync(`${out}/q_${q.replace(/\W+/g,"_")}`, r.body.answer); console.log(r.status, Math.round(performance.now()-t), q, r.body.answer.slice(0,80)); }
await s.close();
