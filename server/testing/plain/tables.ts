import { asList, asRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { tableBills } from "../../orders/tables/tableBills";
import type { Differences, PlainCall } from "./difference";

/** What the unpaid orders cost as they stand: it works out no deal and no discount over the whole bill. */
function asOrdered(bill: JsonRecord, { request, context }: PlainCall): JsonRecord {
  const { restaurantId } = context.sessions.read(request.headers.authorization?.replace("Bearer ", ""));
  const { registeredAmount } = tableBills(context.store).get(restaurantId, String(bill.id));
  const unpaid = asList(bill.orders)
    .map(asRecord)
    .filter(({ status, paymentStatus }) => status !== "CANCELLED" && paymentStatus !== "SUCCEEDED");
  // The tip is that of the unpaid orders.
  const left = unpaid.reduce((sum, { total }) => sum + toNumber(total), toNumber(bill.tip) - registeredAmount);
  return { ...bill, remainingAmount: round2(Math.max(0, left)) };
}

let shareCount = 0;

export const TABLES: Differences = [
  { at: /^\w+ \/api\/admin\/table-holds/, isMissing: true },
  { event: "table-hold:changed", isMissing: true },
  { at: "PATCH /api/orders/:id/table-discount", isMissing: true },
  { at: "POST /api/orders/:id/items/:itemId/split", lacks: ["items"] },
  {
    at: "GET /api/admin/table-bills",
    lacks: ["openAt", "orderedAt", "draft"],
    after: (answer, call) =>
      answer.data
        ? { data: { bills: asList(asRecord(answer.data).bills).map((bill) => asOrdered(asRecord(bill), call)) } }
        : answer,
  },
  {
    at: /^POST \/api\/admin\/table-bills\/:id\/(draft|attach-orders|events|register-payments|request|reopen|relocate)$/,
    lacks: ["bill"],
  },
  {
    // Nothing says that it knows a share again by its key.
    at: "POST /api/admin/table-loyalty-shares",
    before: (body) => void (body.shareKey = `${String(body.shareKey).slice(0, 90)}#${(shareCount += 1)}`),
    after: (answer) => JSON.parse(JSON.stringify(answer).replace(/#\d+"/, '"')) as unknown,
  },
];
