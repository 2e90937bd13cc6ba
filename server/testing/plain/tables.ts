import type { Differences } from "./difference";

export const TABLES: Differences = [
  { at: /^\w+ \/api\/admin\/table-holds/, isMissing: true },
  { event: "table-hold:changed", isMissing: true },
  { at: "PATCH /api/orders/:id/discount", ignores: ["isOfTable"] },
];
