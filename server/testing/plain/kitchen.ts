import type { Differences } from "./difference";

export const KITCHEN: Differences = [{ at: "POST /api/admin/table-bill-events/:id/kitchen-done", isMissing: true }];
