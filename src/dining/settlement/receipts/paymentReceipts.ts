import { isFrenchTaxContext } from "@/core/business/taxContext";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import type { PaymentSlip } from "@/printing/model/printPayload";
import { printReceipt } from "@/printing/service/receipts";
import { printPaymentSlip } from "@/printing/service/tablePrints";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { givenLegs, sumOfLegs } from "@/tables/rules/money";
import { tipIn } from "@/tables/rules/tips";
import type { PaymentLeg, PaymentSelectionEntry, TablePaymentRecord, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel } from "@/tables/tableName";
import { buildPaidItemsReceipt, type VatRateOf } from "./paidItemsReceipt";

type Done = (isPrinted: boolean) => void;

/** A table as it stood before the payment whose paper is printed. */
export interface ReceiptTable {
  session: TableSession;
  tableName: string;
  vatRateOf: VatRateOf;
}

/** Whether this till hands a paper to every guest who pays a part. */
export const printsPartReceipts = (): boolean => getPrinterSettings().receiptCustomization.partialPaymentReceipt;

/** Notes on the payment's record what became of its paper. One that failed stays failed, whatever else came out. */
export function receiptDoneFor(tableId: string, recordId: string): Done {
  let hasFailed = false;

  return (isPrinted) => {
    hasFailed ||= !isPrinted;
    tableStore.getState().patchPayment(tableId, recordId, { receipt: hasFailed ? "failed" : "printed" });
  };
}

async function printSlip(slip: PaymentSlip, done: Done): Promise<void> {
  try {
    await printPaymentSlip(slip);
    done(true);
  } catch (error) {
    done(false);
    reportError("useTablePaymentReceipts:partialReceipt", error);
    toast(tr("Reçu de paiement non imprimé : {{p0}}", { p0: printerErrorMessage(error) }), "error");
  }
}

/** The slip of one leg. It says itself that it is no till receipt. */
export function printPartialReceiptIfEnabled(
  { session, tableName }: ReceiptTable,
  { method, amount }: PaymentLeg,
  remainingBefore: number,
  done: Done,
): void {
  if (!printsPartReceipts()) return;
  const paidBefore = sumOfLegs(givenLegs(session));
  void printSlip(
    { tableName, method, amount, paidBefore, remaining: Math.max(0, round2(remainingBefore - amount)) },
    done,
  );
}

export interface PaidItems {
  /** The whole payment. */
  leg: PaymentLeg;
  selection: readonly PaymentSelectionEntry[];
  tip?: number;
  legs?: readonly PaymentLeg[];
  loyalty?: TablePaymentRecord["loyalty"];
}

/** What one guest had. False when there is nothing to print of it. */
export function printPaidItemsReceipt(
  { session, tableName, vatRateOf }: ReceiptTable,
  paid: PaidItems,
  done?: Done,
): boolean {
  const receipt = buildPaidItemsReceipt({
    ...paid,
    tableName,
    lines: session.items,
    vatRateOf,
    servedBy: session.servedBy?.name,
  });

  if (!receipt) return false;

  const print = async () => {
    try {
      await printReceipt(receipt, undefined, false, { recordPrint: false, nonFiscalPaymentSlip: isFrenchTaxContext() });
      done?.(true);
    } catch (error) {
      done?.(false);
      reportError("useTablePaymentReceipts:paidItemsReceipt", error);
      toast(
        tr("Ticket de caisse non imprimé pour {{p0}} : {{p1}}", {
          p0: tableLabel(tableName),
          p1: printerErrorMessage(error),
        }),
        "error",
      );
    }
  };

  void print();
  return true;
}

/** Prints the paper of an earlier payment again, whatever the till prints by itself. */
export function reprintPaymentReceipt(table: ReceiptTable, record: TablePaymentRecord): void {
  const { session, tableName } = table;
  const { legs, selection, loyalty } = record;
  const total = sumOfLegs(legs);
  // Points alone may have paid for it.
  const leg: PaymentLeg = { method: legs.length > 1 ? "MIXED" : (legs[0]?.method ?? "COUNTER"), amount: total };
  const note = receiptDoneFor(session.tableId, record.id);

  const done: Done = (isPrinted) => {
    note(isPrinted);
    if (isPrinted) toast(tr("Reçu envoyé à l’imprimante"), "success");
  };

  if (selection) {
    const paid = { leg, selection, tip: tipIn(legs), legs, ...(loyalty ? { loyalty } : {}) };
    if (!printPaidItemsReceipt(table, paid, done)) toast(tr("Reçu impossible : articles introuvables"), "error");
    return;
  }

  const { payments } = session;
  const before = payments.slice(
    0,
    payments.findIndex(({ id }) => id === record.id),
  );
  const paidBefore = sumOfLegs(givenLegs({ payments: before }));
  void printSlip(
    { tableName, method: leg.method, amount: total, paidBefore, remaining: record.remainingAfter ?? 0 },
    done,
  );
}
