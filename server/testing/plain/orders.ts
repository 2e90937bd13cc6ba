import type { Differences } from "./difference";

/** What our back end says of every order, wherever it stands. */
const OF_AN_ORDER = ["due", "edition"];

export const ORDERS: Differences = [
  { at: /^\w+ \/api\/(orders|payments|admin\/(orders|table-bills))/, lacks: OF_AN_ORDER },
  { event: /^(order|table-bill):/, lacks: OF_AN_ORDER },
  { at: "GET /api/admin/orders", ignoresInQuery: ["unpaid"] },
];
