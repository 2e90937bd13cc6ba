import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { recordTablePartial } from "@/payments/credits/deposits";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";
import { isRefused, keepCashOnOrders, keepsDeposits } from "./tableDeposits";

export const openDrawerForTableCash = (method: PaymentLeg["method"], tableName: string, amount: number): void =>
  openDrawerForCash({
    method,
    reason: `Paiement especes table ${tableName} (${amount.toFixed(2)})`,
    context: "tableCashDrawer:open",
  });

function recordPartials(amounts: readonly number[], orderId: string, tableName: string): void {
  for (const amount of amounts)
    recordTablePartial(orderId, amount, tableName).catch((error: unknown) => {
      reportError("TableSessionPage:partialCash", error);
      toast(tr("Paiement partiel non transmis au serveur : il ne sera compté qu’au règlement de la table."), "error");
    });
}

/**
 * Tells the cash book of cash that lies in the drawer before its table is settled. What the till that had the table
 * before took of it lies there.
 */
export function pushPartialCash(
  legs: readonly PaymentLeg[],
  session: TableSession,
  orderId: string | undefined,
  tableName: string,
): void {
  let elsewhere = session.countedCash ?? 0;
  const amounts = legs.flatMap(({ method, amount }) => {
    if (method !== "CASH") return [];
    const here = round2(amount - elsewhere);
    elsewhere = Math.max(0, -here);
    return here > 0 ? [here] : [];
  });

  if (!orderId || amounts.length === 0) return;
  if (!keepsDeposits(session)) return recordPartials(amounts, orderId, tableName);
  keepCashOnOrders(session.tableId).catch((error: unknown) => {
    reportError("TableSessionPage:partialCash", error);
    // Anything else is tried again by itself.
    if (isRefused(error)) recordPartials(amounts, orderId, tableName);
  });
}
