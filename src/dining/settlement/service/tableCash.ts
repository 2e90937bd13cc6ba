import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { recordTablePartial } from "@/payments/credits/deposits";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";

export const openDrawerForTableCash = (method: PaymentLeg["method"], tableName: string, amount: number): void =>
  openDrawerForCash({
    method,
    reason: `Paiement especes table ${tableName} (${amount.toFixed(2)})`,
    context: "tableCashDrawer:open",
  });

/**
 * Tells the cash book of cash that lies in the drawer before its table is settled. What the till that had the table
 * before took of it lies there.
 */
export function pushPartialCash(
  legs: readonly PaymentLeg[],
  { countedCash = 0 }: TableSession,
  orderId: string | undefined,
  tableName: string,
): void {
  let elsewhere = countedCash;

  for (const { method, amount } of legs) {
    if (method !== "CASH" || !orderId) continue;
    const here = round2(amount - elsewhere);
    elsewhere = Math.max(0, -here);
    if (here <= 0) continue;
    recordTablePartial(orderId, here, tableName).catch((error: unknown) => {
      reportError("TableSessionPage:partialCash", error);
      toast(tr("Paiement partiel non transmis au serveur : il ne sera compté qu’au règlement de la table."), "error");
    });
  }
}
