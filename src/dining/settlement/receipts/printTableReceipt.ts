import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { printReceipt, printSimplifiedReceipt } from "@/printing/service/receipts";
import { mergeTableOrders } from "@/printing/service/tableReceipt";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import type { PaymentLeg } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";

/** The receipt of a whole table, as this till prints receipts by itself. Never fails: it says what did not come out. */
export async function printTableReceipt(
  orders: readonly Order[],
  tableName: string,
  legs?: readonly PaymentLeg[],
  covers?: number,
): Promise<void> {
  const { autoPrintMode } = getPrinterSettings();
  if (autoPrintMode === "none") return;

  const receipt = mergeTableOrders(orders, tableName, {
    ...(legs ? { legs } : {}),
    ...(covers === undefined ? {} : { covers }),
  });

  if (!receipt) return;

  try {
    // Both at once: one that waited for the other would be lost with the page.
    await Promise.all([
      autoPrintMode !== "simplified" && printReceipt(receipt),
      autoPrintMode !== "detailed" && printSimplifiedReceipt(receipt),
    ]);
  } catch (error) {
    reportError("tableReceipt:print", error);
    toast(
      tr("Ticket de caisse non imprimé pour {{p0}} : {{p1}}", {
        p0: tableLabel(tableName),
        p1: printerErrorMessage(error),
      }),
      "error",
    );
  }
}
