import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { recordTablePartial } from "@/payments/credits/deposits";
import type { PaymentLeg } from "@/tables/store/tableData";

export const openDrawerForTableCash = (method: PaymentLeg["method"], tableName: string, amount: number): void =>
  openDrawerForCash({
    method,
    reason: `Paiement especes table ${tableName} (${amount.toFixed(2)})`,
    context: "tableCashDrawer:open",
  });

/** Tells the cash book of cash that lies in the drawer before its table is settled. */
export function pushPartialCash({ method, amount }: PaymentLeg, orderId: string | undefined, tableName: string): void {
  if (method !== "CASH" || amount <= 0 || !orderId) return;
  recordTablePartial(orderId, amount, tableName).catch((error: unknown) => {
    reportError("TableSessionPage:partialCash", error);
    toast(tr("Paiement partiel non transmis au serveur : il ne sera compté qu’au règlement de la table."), "error");
  });
}
