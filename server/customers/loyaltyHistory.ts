import { round2 } from "@/core/lib/money";
import { isPaid } from "@/core/orders/orderActs";
import type { LoyaltyConversionResult } from "@/customers/loyaltyService";
import { ApiError } from "../kernel/errors";
import type { Step } from "../kernel/longWork";
import { fieldText } from "../kernel/store";
import { type LoyaltyTransactionRecord, type OrderRecord, phoneDigits } from "../model";
import {
  accountOf,
  earnedBy,
  type LoyaltyDesk,
  loyaltyNumberOf,
  loyaltyProgram,
  movedByOrder,
  moveLoyaltyPoints,
  openAccount,
} from "../orders/money/loyalty";
import { monthsBefore } from "./months";
import { ordersWithPhone } from "./ordersOf";

/** What somebody waits for in one go. */
const MOST_ORDERS = 5000;
/** Another till's sale waits for one step. */
const ORDERS_A_STEP = 10;

/**
 * What an order still brings to its customer, by the rules of today. One that ever earned something does not earn
 * again.
 */
function pointsOf(desk: LoyaltyDesk, order: OrderRecord): number {
  if (!isPaid(order) || order.paymentStatus === "REFUNDED" || order.status === "CANCELLED" || order.hasLoyaltyShares)
    return 0;
  if (movedByOrder(desk, order.id).some(({ type }) => type === "EARN")) return 0;
  return earnedBy(loyaltyProgram(desk), round2(order.total - order.deliveryFee - (order.refundedAmount ?? 0)));
}

export interface PastOrders {
  ids: string[];
  result: LoyaltyConversionResult;
}

/** The past orders that would earn something. This only reads. */
export function findPastOrders(desk: LoyaltyDesk, months: number): PastOrders {
  if (!loyaltyProgram(desk).enabled)
    throw new ApiError(400, "LOYALTY_DISABLED", "Activez et enregistrez la fidélité avant de convertir l'historique.");

  const customers = new Set<string>();
  const newcomers = new Set<string>();
  const ids: string[] = [];
  let points = 0;
  let truncated = false;

  for (const { id } of ordersWithPhone(desk.store, desk.restaurantId, monthsBefore(desk.now, months).toISOString())) {
    const order = desk.kinds.orders.get(desk.restaurantId, id);
    const phone = loyaltyNumberOf(desk, order);
    const digits = phoneDigits(phone);
    const earned = digits ? pointsOf(desk, order) : 0;
    if (!digits || earned === 0) continue;

    if (ids.length === MOST_ORDERS) {
      truncated = true;
      break;
    }

    if (!accountOf(desk, phone)) newcomers.add(digits);
    customers.add(digits);
    ids.push(id);
    points += earned;
  }

  return {
    ids,
    result: { orders: ids.length, points, truncated, customers: customers.size, newAccounts: newcomers.size },
  };
}

/** Credits them, some at a time. Whatever was sold, refunded or credited meanwhile is looked at again. */
export async function creditPastOrders(
  deskNow: () => LoyaltyDesk,
  { ids, conversion }: { ids: readonly string[]; conversion: string },
  step: Step,
): Promise<void> {
  for (let start = 0; start < ids.length; start += ORDERS_A_STEP) {
    await step(() => {
      const desk = deskNow();
      if (!loyaltyProgram(desk).enabled) return;

      for (const id of ids.slice(start, start + ORDERS_A_STEP)) {
        const order = desk.kinds.orders.get(desk.restaurantId, id);
        const phone = loyaltyNumberOf(desk, order);
        const points = phone ? pointsOf(desk, order) : 0;
        if (phone && points > 0)
          moveLoyaltyPoints(desk, openAccount(desk, phone, order.customerName), "EARN", points, {
            orderId: id,
            note: "Conversion de l'historique",
            conversion,
          });
      }
    });
  }
}

/** What a conversion has come to: whoever asks again, because the answer was lost, reads the same. */
export function convertedBy(
  { kinds, restaurantId }: Pick<LoyaltyDesk, "kinds" | "restaurantId">,
  conversion: string,
): Omit<LoyaltyConversionResult, "truncated"> {
  const credits = kinds.loyaltyTransactions.list(restaurantId, {
    holding: [fieldText<LoyaltyTransactionRecord>("conversion", conversion)],
  });
  const isNew = ({ accountId, createdAt }: LoyaltyTransactionRecord) =>
    kinds.loyaltyAccounts.find(restaurantId, accountId)?.createdAt === createdAt;

  return {
    orders: credits.length,
    customers: new Set(credits.map(({ accountId }) => accountId)).size,
    points: credits.reduce((sum, { points }) => sum + points, 0),
    newAccounts: new Set(credits.filter(isNew).map(({ accountId }) => accountId)).size,
  };
}
