import { round2 } from "@/core/lib/money";
import type { LoyaltyConversionResult } from "@/customers/loyaltyService";
import { ApiError } from "../kernel/errors";
import { phoneDigits } from "../model";
import type { Desk } from "../orders/desk";
import { isPaid } from "../orders/money/legs";
import { accountOf, earnedBy, loyaltyProgram, movedByOrder, moveLoyaltyPoints, openAccount } from "../orders/money/loyalty";
import { monthsBefore } from "./months";
import { ordersWithPhone } from "./ordersOf";

/** All tills wait while this runs. */
const MOST_ORDERS = 5000;

/** Credits past orders to the numbers that they carry, by the rules of today. An order that ever earned something does not earn again. */
export function convertLoyaltyHistory(desk: Desk, months: number, isDryRun: boolean): LoyaltyConversionResult {
  const program = loyaltyProgram(desk);
  if (!program.enabled) throw new ApiError(400, "LOYALTY_DISABLED", "Activez et enregistrez la fidélité avant de convertir l'historique.");
  const customers = new Set<string>();
  const newcomers = new Set<string>();
  const result = { orders: 0, points: 0, truncated: false };
  for (const { id, phone } of ordersWithPhone(desk.store, desk.restaurantId, monthsBefore(desk.now, months).toISOString())) {
    const digits = phoneDigits(phone);
    if (!digits || movedByOrder(desk, id).some(({ type }) => type === "EARN")) continue;
    const order = desk.order(id);
    if (!isPaid(order) || order.paymentStatus === "REFUNDED" || order.status === "CANCELLED" || order.hasLoyaltyShares) continue;
    const points = earnedBy(program, round2(order.total - order.deliveryFee - (order.refundedAmount ?? 0)));
    if (points === 0) continue;
    if (result.orders === MOST_ORDERS) {
      result.truncated = true;
      break;
    }
    if (!accountOf(desk, phone)) newcomers.add(digits);
    customers.add(digits);
    result.orders += 1;
    result.points += points;
    if (!isDryRun) moveLoyaltyPoints(desk, openAccount(desk, phone, order.customerName), "EARN", points, { orderId: id, note: "Conversion de l'historique" });
  }
  return { ...result, customers: customers.size, newAccounts: newcomers.size };
}
