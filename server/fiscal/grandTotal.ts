/*
 * Keeps one running total for each restaurant as a setting, which reads as zeros until a first
 * closing is added.
 */
import type { GrandTotal } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import type { CashFigures } from "../cash/records";
import type { Store } from "../kernel/store";

const NAME = "fiscal-grand-total";
export const NOTHING: GrandTotal = { totalRevenue: 0, totalCash: 0, totalCard: 0, totalOrders: 0, totalRefunds: 0 };

/** What the restaurant has sold since its first session. It only ever grows by closings. */
export const grandTotal = (store: Store, restaurantId: string): GrandTotal =>
  store.setting(restaurantId, NAME, NOTHING);

/**
 * Has to be called once for each session: a second call would count the same figures again.
 */
export function addToGrandTotal(store: Store, restaurantId: string, session: CashFigures, at: string): GrandTotal {
  const total = grandTotal(store, restaurantId);

  // Amounts are rounded after each addition, so that 0.1 + 0.2 is stored as 0.3 and no error
  // builds up over years.
  return store.saveSetting(restaurantId, NAME, {
    totalRevenue: round2(total.totalRevenue + session.totalRevenue),
    totalCash: round2(total.totalCash + session.totalCash),
    totalCard: round2(total.totalCard + session.totalCard),
    totalOrders: total.totalOrders + session.totalOrders,
    totalRefunds: round2(total.totalRefunds + session.totalRefunds),
    lastUpdatedAt: at,
  });
}
