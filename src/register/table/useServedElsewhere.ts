import { useMemo } from "react";
import type { PlanBill } from "@/floor/canvas/TableCard";
import { orderAloneBill, otherTillBill } from "@/floor/otherTillBill";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";

type ServedBill = PlanBill & { billRequestedAt?: string | null };

const NO_BILLS: ReadonlyMap<string, never> = new Map<string, never>();

/**
 * The tables at which another device's guests sit, for all that is known here: one that is not among them, and not open
 * on this till, is free. `waiterBills` are those of the waiters' app, where a screen follows them.
 */
export function useServedElsewhere(
  waiterBills: ReadonlyMap<string, ServedBill> = NO_BILLS,
): ReadonlyMap<string, ServedBill> {
  const otherTills = useOtherTills();
  const owedElsewhere = useOwedElsewhere();

  return useMemo(() => {
    const served = new Map<string, ServedBill>();
    // Who came last sits there now.
    for (const { tableId, left } of owedElsewhere) if (tableId) served.set(tableId, orderAloneBill(left));
    // Those who serve a table know more of it than its orders say.
    for (const [id, bill] of waiterBills) served.set(id, bill);
    for (const [id, open] of otherTills) served.set(id, otherTillBill(open));
    return served;
  }, [otherTills, owedElsewhere, waiterBills]);
}
