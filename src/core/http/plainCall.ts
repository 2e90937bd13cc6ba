import type { JsonRecord } from "@/core/lib/json";
import type { Call } from "./call";

/** A plain server allows none of these from another address, and the browser then makes no call at all. */
const ADDED_HEADERS = ["x-kitchen-changes", "idempotency-key", "x-table", "x-seen-line", "x-waited-ms"];

/** What only our back end knows of a query, or of the body itself. */
const ADDED_FIELDS: ReadonlyArray<readonly [call: RegExp, fields: readonly string[]]> = [
  [/^GET \/api\/admin\/orders$/, ["unpaid"]],
  [/^GET \/api\/admin\/orders\/export$/, ["from", "to"]],
  [/^GET \/api\/admin\/credit-notes$/, ["orderId"]],
  [/^P\w+ /, ["startedFrom"]],
  [/^POST \/api\/orders$/, ["tableName", "pricedAt", "shownTotal", "offlineUserId"]],
  [/^PATCH \/api\/orders\//, ["seen", "editId", "printsItself"]],
  [/\/adjust\/collect$/, ["deviceId"]],
  [/^POST .*\/kitchen-print-claim$/, ["token"]],
  [/\/payments\/counter$/, ["expected", "tableId", "deviceId", "charging"]],
  [/\/payments\/counter\/confirm$/, ["expected", "tableId", "sessionOpenedAt"]],
  [/\/payments\/counter\/reject$/, ["reason"]],
  [/\/tpe\/payment$/, ["requestId"]],
  [/^POST .*\/cash\/movements$/, ["id", "createdAt", "userId", "sessionOpenedAt"]],
  [/\/kds\/[^/]+\/status$/, ["from"]],
  [/\/rooms\/[^/]+\/tables$/, ["replaces"]],
  [/\/table-loyalty-shares\/(allocate|settle)$/, ["shareKeys"]],
  [/^POST .*\/stock\/[^/]+\/movements$/, ["id", "userId"]],
];

/** The same of the lines of an order, and of the discounts in it. */
const ADDED_TO_LINES = ["shownPrice", "offline", "waitsForCall", "grantedBy"];

function withoutQuery(url: string, added: readonly string[]): string {
  const [address = "", query] = url.split("?");
  const asked = new URLSearchParams(query);
  if (!added.some((field) => asked.has(field))) return url;

  for (const field of added) asked.delete(field);
  return asked.size > 0 ? `${address}?${asked.toString()}` : address;
}

function withoutFields(body: string, added: readonly string[], addedToLines: readonly string[]): string {
  // A whole menu that is sent has none of them, and is not read for it.
  if (![...added, ...addedToLines].some((field) => body.includes(`"${field}":`))) return body;

  const fields = JSON.parse(body, (name, value: unknown) =>
    addedToLines.includes(name) ? undefined : value,
  ) as JsonRecord;

  for (const field of added) delete fields[field];
  return JSON.stringify(fields);
}

/**
 * The call as a plain server knows it: it may refuse a whole sale for one field of ours. Whatever has waited for a
 * server passes here too, when it is sent.
 */
export function plainCall(call: Call): Call {
  const { method, path, url, headers, body } = call;
  const added = ADDED_FIELDS.flatMap(([at, fields]) => (at.test(`${method} ${path}`) ? fields : []));
  const addedToLines = path.startsWith("/api/orders") ? ADDED_TO_LINES : [];

  return {
    ...call,
    url: withoutQuery(url, added),
    headers: Object.fromEntries(Object.entries(headers).filter(([name]) => !ADDED_HEADERS.includes(name))),
    ...(typeof body === "string" ? { body: withoutFields(body, added, addedToLines) } : {}),
  };
}
