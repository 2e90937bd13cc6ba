import { type Differences, without } from "./difference";

/** What our back end says of every order, wherever it stands. */
const OF_AN_ORDER = [
  "due",
  "edition",
  "charging",
  "refundedAmount",
  "refundedItemIds",
  "paymentLines",
  "pricedAt",
  "loyaltyLeft",
  "movedTo",
  "taxParts",
  "rewardAmount",
];
/** A table's bill has fields of the same names. */
const OF_AN_ORDER_ALONE = ["tableName", "customerGroupId"];

/** Refusals that the till tells apart. A plain server has its own words for them, if it refuses at all. */
const OUR_CODES: readonly unknown[] = [
  "ORDER_PAID",
  "ORDER_CANCELLED",
  "ORDER_AT_TABLE",
  "PAYMENT_MISMATCH",
  "CREDIT_NOTE_INVALID",
  "CREDIT_NOTE_TOO_SMALL",
  "MEAL_VOUCHER_CAP",
];

const ABOUT_ORDERS = /^\w+ \/api\/(orders|payments|admin\/(orders|kds))/;

export const ORDERS: Differences = [
  {
    at: ABOUT_ORDERS,
    lacks: [...OF_AN_ORDER, ...OF_AN_ORDER_ALONE],
    after: (answer) => (OUR_CODES.includes(answer.code) ? without(answer, ["code", "order"]) : answer),
  },
  { at: /^\w+ \/api\/admin\/table-bills/, lacks: OF_AN_ORDER },
  { event: /^order:/, lacks: [...OF_AN_ORDER, ...OF_AN_ORDER_ALONE] },
  { event: /^table-bill:/, lacks: OF_AN_ORDER },
  { event: "order:refunded", lacks: ["refundAmount"] },
  { at: "GET /api/admin/orders/:id/trace", lacks: ["userId", "itemIds", "voided"] },
  {
    at: /^\w+ \/api\/orders\/(:id\/(tip|defer|discount|items\/:itemId\/(cancel|discount))|formulas\/reapply)$/,
    lacks: ["order", "orders"],
  },
  { at: "POST /api/admin/orders/:id/refund", lacks: ["order", "returned", "returnedPoints"] },
  { at: /^\w+ \/api\/admin\/credit-notes/, lacks: ["orderId"] },
];
