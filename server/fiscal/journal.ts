import { createHash } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import type { FiscalChainStatus } from "@/core/cash/cashRecords";
import type { GrandTotal } from "@/core/cash/reports";
import type { ClosureRecord } from "../cash/records";
import { SOLD_ORDERS } from "../cash/soldOrders";
import { definedOnly } from "../kernel/definedOnly";
import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { OrderRecord } from "../model";
import { sealedOfLine, sealedOfOrder } from "../model/orderFields";
import { grandTotal, NOTHING } from "./grandTotal";

// One row for each thing that must never change: each row's hash holds the one before it, so that a record that is
// changed or removed in the data file, or a row that is, no longer fits.
export const JOURNAL_SCHEMA = `
CREATE TABLE IF NOT EXISTS fiscal_journal (
  restaurant_id TEXT NOT NULL,
  number INTEGER NOT NULL,
  -- The kind of record, as the records are stored.
  kind TEXT NOT NULL,
  record_id TEXT NOT NULL,
  label TEXT NOT NULL,
  digest TEXT NOT NULL,
  hash TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, number)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS fiscal_journal_by_record ON fiscal_journal (restaurant_id, kind, record_id, number);
`;

/** The count of rows stands apart: without it nobody would miss the last ones. */
const COUNTER = "fiscal-journal";

const sha256 = (text: string): string => createHash("sha256").update(text).digest("hex");

/** What was sold and paid. The kitchen goes on with a paid order, and a customer has the right to be forgotten. */
const saleOf = (order: OrderRecord): object => ({
  ...sealedOfOrder(order),
  isCancelled: order.status === "CANCELLED",
  items: order.items.map(sealedOfLine),
});

type SealedKind = "order" | "payment" | "cash-closure" | "fiscal-closing";

const digestOf = (kind: string, record: object): string =>
  sha256(JSON.stringify(kind === "order" ? saleOf(record as OrderRecord) : record));

const rowHash = (previous: string, number: number, kind: string, id: string, label: string, digest: string): string =>
  sha256([previous, number, kind, id, label, digest].join("\n"));

/** Writes a record down for good. */
function seal(store: Store, restaurantId: string, kind: SealedKind, record: { id: string }, label: string): void {
  const digest = digestOf(kind, record);
  const db = store.withSchema(JOURNAL_SCHEMA);
  const last = db
    .prepare("SELECT hash FROM fiscal_journal WHERE restaurant_id = ? ORDER BY number DESC LIMIT 1")
    .get(restaurantId) as Row | undefined;
  const number = store.next(restaurantId, COUNTER);
  db.prepare(
    "INSERT INTO fiscal_journal (restaurant_id, number, kind, record_id, label, digest, hash) VALUES (?, ?, ?, ?, ?, ?, ?)",
  ).run(
    restaurantId,
    number,
    kind,
    record.id,
    label,
    digest,
    rowHash(String(last?.hash ?? ""), number, kind, record.id, label, digest),
  );
}

// Without the named index, SQLite looks for the record from the end of the journal, and reads all of it for a new sale.
const LAST_DIGEST =
  "SELECT digest FROM fiscal_journal INDEXED BY fiscal_journal_by_record WHERE restaurant_id = ? AND kind = 'order' AND record_id = ? ORDER BY number DESC LIMIT 1";

/**
 * An order counts from its confirmation on. A refund or an adjustment is a further row; its way through the kitchen is
 * none.
 */
export function sealOrder(store: Store, restaurantId: string, order: OrderRecord): void {
  if (!order.isFinalized) return;
  const known = store.withSchema(JOURNAL_SCHEMA).prepare(LAST_DIGEST).get(restaurantId, order.id) as Row | undefined;
  if (!known || known.digest !== digestOf("order", order)) seal(store, restaurantId, "order", order, order.orderNumber);
}

export const sealPayment = (store: Store, restaurantId: string, leg: { id: string; orderNumber: string }): void =>
  seal(store, restaurantId, "payment", leg, leg.orderNumber);

export const sealClosure = (
  store: Store,
  restaurantId: string,
  kind: "cash-closure" | "fiscal-closing",
  closure: { id: string },
  label: string,
): void => seal(store, restaurantId, kind, closure, label);

const NUMBER =
  "SELECT MAX(number) AS number FROM fiscal_journal INDEXED BY fiscal_journal_by_record WHERE restaurant_id = ? AND kind = ? AND record_id = ?";

/** How many things had been written down by then, whatever the clock said. */
export const sealNumberOf = (
  store: Store,
  restaurantId: string,
  kind: "payment" | "fiscal-closing",
  id: string,
): number =>
  Number(
    (store.withSchema(JOURNAL_SCHEMA).prepare(NUMBER).get(restaurantId, kind, id) as Row | undefined)?.number ?? 0,
  );

// An answer to another till takes several turns of the loop, each behind one batch.
const BATCH = 50;

// Only the last row of a record can be held against the record as it is now.
const NEXT_ROWS = `
SELECT j.number, j.kind, j.record_id, j.label, j.digest, j.hash, r.body,
  NOT EXISTS (SELECT 1 FROM fiscal_journal later INDEXED BY fiscal_journal_by_record WHERE later.restaurant_id = j.restaurant_id AND later.kind = j.kind AND later.record_id = j.record_id AND later.number > j.number) AS is_last
FROM fiscal_journal j LEFT JOIN records r ON r.restaurant_id = j.restaurant_id AND r.kind = j.kind AND r.id = j.record_id
WHERE j.restaurant_id = ? AND j.number > ? ORDER BY j.number LIMIT ${BATCH}`;

const breathe = () => new Promise<void>((resolve) => setImmediate(resolve));

/** The accounting files are made of copies of the orders: the first one that says something else. */
async function wrongCopy(store: Store, restaurantId: string): Promise<string | undefined> {
  let place = { at: "", id: "" };

  for (;;) {
    const copies = SOLD_ORDERS.checkAfter(store, restaurantId, place, BATCH);
    const wrong = copies.find(({ isTrue }) => !isTrue);
    const last = copies.at(-1);
    if (wrong || !last) return wrong?.label;

    place = last;
    await breathe();
  }
}

/** The grand total as the closing of a session has left it. */
function totalAfter({ report }: Pick<ClosureRecord, "report">, before: GrandTotal): GrandTotal {
  if (!report.grandTotal) return before;
  const { at, ...total } = report.grandTotal;
  return { ...total, lastUpdatedAt: at };
}

/**
 * Computes every hash again from what is stored now, and what is kept beside it for the reports. Years of sales take a
 * moment, in which the other tills go on.
 */
export async function verifyJournal(store: Store, restaurantId: string): Promise<FiscalChainStatus> {
  const rows = store.withSchema(JOURNAL_SCHEMA).prepare(NEXT_ROWS);
  let number = 0;
  let hash = "";
  let totalOrders = 0;
  let total = NOTHING;

  for (;;) {
    const batch = rows.all(restaurantId, number) as Row[];
    if (batch.length === 0) break;

    for (const row of batch) {
      const [kind, id, label, digest] = [row.kind, row.record_id, row.label, row.digest].map(String) as [
        string,
        string,
        string,
        string,
      ];

      number += 1;
      const isChained = row.number === number && row.hash === rowHash(hash, number, kind, id, label, digest);
      const record = row.is_last === 0 ? null : (JSON.parse(String(row.body)) as object | null);
      const isUnchanged = row.is_last === 0 || (record !== null && digest === digestOf(kind, record));

      if (!isChained || !isUnchanged) return { valid: false, totalOrders, brokenAt: label };

      hash = String(row.hash);
      if (kind === "cash-closure" && record) total = totalAfter(record as ClosureRecord, total);
      if (kind === "order" && row.is_last !== 0) totalOrders += 1;
    }

    await breathe();
  }

  if (store.last(restaurantId, COUNTER) !== number) return { valid: false, totalOrders };
  if (!isDeepStrictEqual(grandTotal(store, restaurantId), total))
    return { valid: false, totalOrders, brokenAt: "Grand total cumulatif" };

  const brokenAt = await wrongCopy(store, restaurantId);
  return { valid: brokenAt === undefined, totalOrders, ...definedOnly({ brokenAt }) };
}
