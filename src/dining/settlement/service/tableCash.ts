import { reportError } from "@/core/errors/reportError";
import { doOnce } from "@/core/http/doOnce";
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

const ATTEMPTS = 3;

/**
 * Tells the cash book of cash that lies in the drawer before its table is settled. The same payment is counted once.
 */
export function pushPartialCash(
  { method, amount }: PaymentLeg,
  orderId: string | undefined,
  tableName: string,
  key: string,
): void {
  if (method !== "CASH" || amount <= 0 || !orderId) return;
  doOnce(() => recordTablePartial(orderId, amount, tableName, key), { attempts: ATTEMPTS }).catch((error: unknown) => {
    reportError("TableSessionPage:partialCash", error);
    toast(tr("Paiement partiel non transmis au serveur : il ne sera compté qu’au règlement de la table."), "error");
  });
}
