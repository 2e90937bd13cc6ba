import { asList, asRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { Differences } from "./difference";

/** What the orders cost as they stand: it works out no deal and no discount over the whole bill. */
function asOrdered(bill: JsonRecord): JsonRecord {
  const orders = asList(bill.orders).map(asRecord).filter(({ status }) => status !== "CANCELLED");
  const left = orders.reduce((sum, { total }) => sum + toNumber(total), toNumber(bill.tip) - toNumber(bill.paidAmount));
  return { ...bill, remainingAmount: round2(Math.max(0, left)) };
}

let shareCount = 0;

export const TABLES: Differences = [
  { at: /^\w+ \/api\/admin\/table-holds/, isMissing: true },
  { event: "table-hold:changed", isMissing: true },
  { at: "PATCH /api/orders/:id/table-discount", isMissing: true },
  { at: "PATCH /api/orders/:id/discount", ignores: ["isOfTable"] },
  { at: "POST /api/orders/:id/items/:itemId/split", lacks: ["items"] },
  { at: "GET /api/admin/table-bills", lacks: ["openAt", "orderedAt", "draft"], after: (answer) => (answer.data ? { data: { bills: asList(asRecord(answer.data).bills).map(asRecord).map(asOrdered) } } : answer) },
  { at: /^POST \/api\/admin\/table-bills\/:id\/(draft|attach-orders|events|register-payments|request|reopen|relocate)$/, lacks: ["bill"] },
  { at: "POST /api/admin/floor/rooms/:id/tables", ignores: ["replaces"] },
  { at: /^POST \/api\/admin\/table-loyalty-shares\/(allocate|settle)$/, ignores: ["shareKeys"] },
  {
    // Nothing says that it knows a share again by its key.
    at: "POST /api/admin/table-loyalty-shares",
    before: (body) => void (body.shareKey = `${String(body.shareKey).slice(0, 90)}#${(shareCount += 1)}`),
    after: (answer) => JSON.parse(JSON.stringify(answer).replace(/#\d+"/, '"')) as unknown,
  },
];
