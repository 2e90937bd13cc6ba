import type { Differences } from "./difference";

export const CASH: Differences = [
  { at: "GET /api/admin/cash/open-tills", isMissing: true },
  { event: "cash:closed", isMissing: true },
  { at: "POST /api/admin/orders/:id/refund", lacks: ["returned"] },
];
