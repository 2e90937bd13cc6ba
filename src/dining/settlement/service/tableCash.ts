import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { openDrawerForCash } from "@/payments/collect/drawer";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";
import { keepCashOnOrders, keepsDeposits, tellTableCash } from "./tableDeposits";

export const openDrawerForTableCash = (method: PaymentLeg["method"], tableName: string, amount: number): void =>
  openDrawerForCash({
    method,
    reason: `Paiement especes table ${bareTableName(tableName)} (${amount.toFixed(2)})`,
    context: "tableCashDrawer:open",
  });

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
  let elsewhere = session.guestPart?.counted ?? 0;
  const amounts = legs.flatMap(({ method, amount }) => {
    if (method !== "CASH") return [];
    const here = round2(amount - elsewhere);
    elsewhere = Math.max(0, -here);
    return here > 0 ? [here] : [];
  });

  if (!orderId || amounts.length === 0) return;
  if (!keepsDeposits(session)) for (const amount of amounts) tellTableCash(orderId, amount, tableName);
  // It is tried again by itself.
  else keepCashOnOrders(session.tableId).catch((error: unknown) => reportError("TableSessionPage:partialCash", error));
}
