import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { bareTableName } from "@/core/orders/texts/tableNote";
import type { CheckoutMethod, PaymentLine } from "@/core/payments/paymentDetails";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { addVat } from "@/pricing/vat";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { orderVat, type ReceiptOrder } from "../model/orderAmounts";
import { retryPrint } from "./printResult";
import { printReceipt, printSimplifiedReceipt } from "./receipts";

interface Leg {
  method: CheckoutMethod;
  amount: number;
}

/** The legs as a receipt lists them. */
export const receiptPaymentLines = (legs: readonly Leg[]): PaymentLine[] =>
  legs.flatMap(({ method, amount }) => (method === "MIXED" || amount <= 0 ? [] : [{ method, amount: round2(amount) }]));

const SUMMED = [
  "totalAmount",
  "tip",
  "discountAmount",
  "promoDiscountAmount",
  "loyaltyDiscountAmount",
  "groupDiscountAmount",
] as const;

/** Who the customer group's discount is for, and percentages as far as they hold for all that stands on the receipt. */
function discountWords(orders: readonly Order[]): Partial<Order> {
  const ofAll = <K extends keyof Order>(field: K) =>
    orders.every((order) => order[field] === orders[0]?.[field]) ? orders[0]?.[field] : null;

  return {
    customerGroupName:
      [...new Set(orders.flatMap(({ customerGroupName }) => customerGroupName || []))].join(", ") || null,
    groupDiscountPercent: ofAll("groupDiscountPercent"),
    discountValue: ofAll("discountValue"),
  };
}

interface Paid {
  /** How all of it was paid. */
  legs?: readonly Leg[];
  covers?: number | undefined;
}

/** All orders of a table as one receipt. It keeps the id of the first, which the print is noted on. */
export function mergeTableOrders(
  orders: readonly Order[],
  tableName: string,
  { legs = [], covers }: Paid = {},
): ReceiptOrder | null {
  if (!orders[0]) return null;

  const { paymentLines: _ofOne, ...first } = orders[0];
  const sums = Object.fromEntries(
    SUMMED.map((field) => [field, round2(orders.reduce((sum, order) => sum + (order[field] ?? 0), 0))]),
  );
  const methods = new Set(orders.flatMap(({ paymentMethod }) => paymentMethod || []));
  const paymentLines = receiptPaymentLines(legs);
  const [onlyMethod] = methods;

  return {
    ...first,
    ...sums,
    ...discountWords(orders),
    displayOrderNumber: tableName,
    table: { name: bareTableName(tableName), orderNumbers: [...new Set(orders.map(getDisplayOrderNumber))] },
    items: orders.flatMap(({ items }) => items),
    vat: addVat(orders.map(orderVat)),
    paymentMethod:
      (paymentLines.length === 1 ? paymentLines[0]?.method : undefined) ??
      (methods.size === 1 ? (onlyMethod ?? null) : null),
    fiscalNumber: orders.length === 1 ? first.fiscalNumber : null,
    cashReceived: null,
    cashChange: null,
    ...(covers === undefined ? {} : { covers }),
    ...(paymentLines.length > 0 ? { paymentLines } : {}),
  };
}

type Print = (receipt: ReceiptOrder) => Promise<void>;

/** Whoever is asked for what did not come out has it printed from the message: the history has each order apart. */
async function printOrTell(receipt: ReceiptOrder, tableName: string, prints: readonly Print[]): Promise<void> {
  const failed: Print[] = [];
  let reason: unknown;

  // All at once: one that waited for the other would be lost with the page.
  await Promise.all(
    prints.map((print) =>
      retryPrint(() => print(receipt)).catch((error: unknown) => {
        reportError("tableReceipt:print", error);
        failed.push(print);
        reason = error;
      }),
    ),
  );

  if (failed.length === 0) return;

  toast(
    tr("Ticket de caisse non imprimé pour {{p0}} : {{p1}}", {
      p0: tableLabel(tableName),
      p1: printerErrorMessage(reason),
    }),
    "error",
    {
      // The history prints one order at a time: this is the only way to their receipt.
      about: `table-receipt:${receipt.id}`,
      action: { label: tr("Imprimer"), run: () => void printOrTell(receipt, tableName, failed) },
    },
  );
}

/** The receipt of a whole table, as this till prints receipts by itself. Never fails. */
export async function printTableReceipt(orders: readonly Order[], tableName: string, paid?: Paid): Promise<void> {
  const { autoPrintMode } = getPrinterSettings();
  const receipt = mergeTableOrders(orders, tableName, paid);
  if (!receipt || autoPrintMode === "none") return;

  await printOrTell(receipt, tableName, [
    ...(autoPrintMode === "simplified" ? [] : [(order: ReceiptOrder) => printReceipt(order)]),
    ...(autoPrintMode === "detailed" ? [] : [(order: ReceiptOrder) => printSimplifiedReceipt(order)]),
  ]);
}
