import * as z from "zod/mini";
import { isRecord } from "@/core/lib/json";
import { checkedRecord } from "@/core/lib/validation";
import { cashIn, sumOfLegs, withoutLegs } from "@/tables/rules/money";
import type { PaymentLeg, ReceiptStatus, TablePaymentRecord, TableSession } from "./tableData";

/*
 * An open table as the device has it. All screens reckon with every open table: with one among them that is none, no
 * page of the till would open. Only what they reckon with is asked for, since a table that is refused is off the plan.
 */

const record = z.looseObject({});
const records = z.array(record);
const texts = z.array(z.string());
const legs = z.array(z.looseObject({ method: z.string(), amount: z.number() }));

const payment = z.looseObject({
  id: z.string(),
  legs,
  items: records,
  selection: z.optional(z.array(z.looseObject({ itemId: z.string(), quantity: z.number() }))),
  loyalty: z.nullish(record),
});

const stored = z.looseObject({
  tableId: z.string(),
  couverts: z.number(),
  openedAt: z.string(),
  items: z.array(
    z.looseObject({
      id: z.string(),
      menuItemId: z.string(),
      name: z.string(),
      price: z.number(),
      quantity: z.number(),
      paidQuantity: z.number(),
      selectedOptions: z.pipe(
        z.nullish(records),
        z.transform((options) => options ?? undefined),
      ),
    }),
  ),
  servedBy: z.nullish(record),
  customer: z.nullish(record),
  discount: z.nullish(record),
  creditNote: z.nullish(record),
  loyaltyShares: z.optional(records),
  handoffs: z.optional(records),
  cancelledItems: z.optional(records),
  externalBillIds: z.optional(texts),
});

const today = z.extend(stored, {
  orders: z.array(z.looseObject({ id: z.string(), legs: z.optional(legs) })),
  payments: z.array(payment),
  guestPart: z.nullish(z.looseObject({ units: record, legs })),
  booking: z.nullish(z.looseObject({ orders: records })),
});

/** An earlier version had the money of a table in several sums and lists, each of which may be missing. */
const former = z.extend(stored, {
  backendOrderIds: z.optional(texts),
  confirmedBackendOrderIds: z.optional(texts),
  pendingPayments: z.optional(legs),
  paymentLog: z.optional(z.array(payment)),
  settledLegs: z.optional(legs),
});

interface FormerSession extends Omit<TableSession, "orders" | "payments" | "tipFromApp"> {
  status?: "open" | "bill_requested";
  backendOrderIds?: string[];
  confirmedBackendOrderIds?: string[];
  /** All that was taken, whatever it was for. */
  pendingPayments?: PaymentLeg[];
  /** What of it was for no dish in particular. */
  amountPaid?: number;
  paymentLog?: Array<Omit<TablePaymentRecord, "receipt"> & { receipt?: ReceiptStatus; receiptPrinted?: boolean }>;
  /** What paid orders have of it, and of the payment that was to settle the table. */
  settledLegs?: PaymentLeg[];
  tipFromApp?: boolean;
  discountFromApp?: boolean;
}

/** What was taken before there was a log of it: nobody has noted when, or for which dishes. */
function unlogged(
  { tableId, items }: Pick<TableSession, "tableId" | "items">,
  given: readonly PaymentLeg[],
  log: readonly TablePaymentRecord[],
): TablePaymentRecord[] {
  const left = withoutLegs(
    given,
    log.flatMap((entry) => entry.legs),
  );
  const logged = log.flatMap(({ selection = [] }) => selection);
  const paid = items.flatMap(({ id, paidQuantity }) => {
    const known = logged.reduce((sum, { itemId, quantity }) => sum + (itemId === id ? quantity : 0), 0);
    return paidQuantity > known ? [{ itemId: id, quantity: paidQuantity - known }] : [];
  });

  if (left.length + paid.length === 0) return [];

  const selection = paid.length > 0 ? { selection: paid } : {};
  return [{ id: `former-${tableId}`, at: "", legs: left, items: [], by: null, receipt: "off", ...selection }];
}

function fromFormer(session: FormerSession): TableSession {
  const {
    status,
    billRequestedAt = session.openedAt,
    backendOrderIds = [],
    confirmedBackendOrderIds: paidIds = [],
    pendingPayments: given = [],
    amountPaid: _ofGiven,
    paymentLog = [],
    settledLegs = [],
    tipFromApp,
    discountFromApp,
    ...table
  } = session;
  const log = paymentLog.map(({ receiptPrinted, ...entry }): TablePaymentRecord => ({
    receipt: receiptPrinted ? "printed" : "off",
    ...entry,
  }));
  const billId = table.externalBillIds?.[0];
  const paid = settledLegs.length > 0 ? "here" : "elsewhere";

  return {
    ...table,
    ...(status === "bill_requested" ? { billRequestedAt } : {}),
    ...(tipFromApp ? { tipFromApp } : {}),
    // The waiters' bill was told of this money, which would come back from there as another till's.
    ...(billId
      ? {
          externalBillTerms: {
            [billId]: { telling: sumOfLegs(given), ...(discountFromApp ? { discount: table.discount ?? null } : {}) },
          },
        }
      : {}),
    // The drawer's figures have its cash. As the deposit of an order it would be there twice.
    ...(cashIn(given) > 0 ? { takesNoDeposit: true } : {}),
    orders: [...new Set([...backendOrderIds, ...paidIds])].map((id) => ({
      id,
      ...(paidIds.includes(id) ? { paid } : {}),
      ...(id === paidIds[0] ? { legs: settledLegs } : {}),
    })),
    payments: [...unlogged(table, given, log), ...log],
  };
}

/** Fails when nobody can read it. */
export const readSession = (tableId: string, value: unknown): TableSession =>
  isRecord(value) && value.orders
    ? (checkedRecord(tableId, today, value) as unknown as TableSession)
    : fromFormer(checkedRecord(tableId, former, value) as unknown as FormerSession);
