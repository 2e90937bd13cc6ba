import { readXReport } from "@/core/cash/cashService";
import type { XReport } from "@/core/cash/reports";
import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { cashSessionStore } from "@/payments/session/cashSessionStore";

/** Somebody waits for their money: without the figures they are told less. */
const PATIENCE_MS = 3000;

/** What the server expects in this till's drawer. Nothing without an open one, or for who may not read it. */
export async function readDrawer(): Promise<XReport | undefined> {
  const { session } = cashSessionStore.getState();
  if (!session?.isOpen) return undefined;
  return readXReport(session.openedAt, session.serverSessionId, PATIENCE_MS).catch(() => undefined);
}

/**
 * How much of a refund the server has booked in cash, by the drawer's figures before and after it: what it does not
 * expect there any more. Nothing where they do not show the refund, or show something else that happened meanwhile.
 */
export function refundedCash(refundAmount: number, before: XReport, after: XReport | undefined): number | undefined {
  if (before.expectedCash === undefined || after?.expectedCash === undefined) return undefined;

  const fallOf = (figure: "expectedCash" | "totalCash" | "totalRevenue") =>
    round2(toNumber(before[figure]) - toNumber(after[figure]));

  const cash = fallOf("expectedCash");
  if (cash === refundAmount) return cash;

  const isRefundAlone = fallOf("totalRevenue") === refundAmount && fallOf("totalCash") === cash;
  return isRefundAlone && cash >= 0 && cash < refundAmount ? cash : undefined;
}
