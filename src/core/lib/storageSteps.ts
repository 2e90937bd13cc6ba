import { asList, asRecord, asText, asTexts, isRecord, type JsonRecord, toNumber } from "./json";

/** What was paid in each way. */
function sums(legs: readonly unknown[]): Map<string, number> {
  const paid = new Map<string, number>();
  for (const { method, amount } of legs.map(asRecord))
    paid.set(String(method), (paid.get(String(method)) ?? 0) + Math.round(toNumber(amount) * 100));
  return paid;
}

/** What was paid at a table and is in no entry of its log: legs, and units of its dishes. */
function unloggedPayment({ openedAt, items, pendingPayments }: JsonRecord, log: readonly JsonRecord[]): JsonRecord[] {
  const logged = sums(log.flatMap(({ legs }) => asList(legs)));
  const legs = [...sums(asList(pendingPayments))]
    .map(([method, cents]) => ({ method, amount: (cents - (logged.get(method) ?? 0)) / 100 }))
    .filter(({ amount }) => amount > 0);
  const chosen = log.flatMap(({ selection }) => asList(selection)).map(asRecord);
  const selection = asList(items)
    .map(asRecord)
    .map(({ id, paidQuantity }) => {
      const known = chosen.reduce((sum, unit) => sum + (unit.itemId === id ? toNumber(unit.quantity) : 0), 0);
      return { itemId: id, quantity: toNumber(paidQuantity) - known };
    })
    .filter(({ quantity }) => quantity > 0);

  if (legs.length + selection.length === 0) return [];

  const dishes = selection.length > 0 ? { selection } : {};
  return [{ id: `${String(openedAt)}-former`, at: openedAt, legs, items: [], by: null, receipt: "off", ...dishes }];
}

/** A table's money stood in seven fields; now its payments bring it in, and its orders take it out. */
function withMoneyInTwoLists(session: unknown): unknown {
  if (!isRecord(session) || Array.isArray(session.orders)) return session;

  const {
    status,
    backendOrderIds,
    confirmedBackendOrderIds,
    pendingPayments: _given,
    amountPaid: _ahead,
    paymentLog,
    settledLegs,
    ...table
  } = session;
  const paid = asTexts(confirmedBackendOrderIds);
  const log = asList(paymentLog).map(asRecord);

  return {
    ...table,
    ...(status === "bill_requested" ? { billRequestedAt: asText(table.billRequestedAt) ?? table.openedAt } : {}),
    orders: [...new Set([...asTexts(backendOrderIds), ...paid])].map((id) => ({
      id,
      ...(paid.includes(id) ? { paid: "here" } : {}),
      ...(id === paid[0] ? { legs: asList(settledLegs) } : {}),
    })),
    payments: [
      ...log.map(({ receiptPrinted, ...entry }) => ({ receipt: receiptPrinted ? "printed" : "off", ...entry })),
      ...unloggedPayment(session, log),
    ],
  };
}

/**
 * What brings a device's storage from one version to the next. Whoever changes what is stored adds an entry at the end:
 * each key that changes, with a function that makes the new value out of the old one, or `undefined` to remove it. It
 * is never changed once a restaurant has it.
 */
export const STORAGE_STEPS: ReadonlyArray<Readonly<Record<string, (value: unknown) => unknown>>> = [
  {
    caisse_table_data: (data) => ({
      ...asRecord(data),
      sessions: Object.fromEntries(
        Object.entries(asRecord(asRecord(data).sessions)).map(([id, session]) => [id, withMoneyInTwoLists(session)]),
      ),
    }),
    caisse_kitchen_retry_queue: (tickets) =>
      asList(tickets).map((ticket) => ({ state: { step: "late" }, owned: false, ...asRecord(ticket) })),
  },
];
