import { round2 } from "@/core/lib/money";
import { isUnpaid } from "@/core/orders/orderActs";
import { ApiError } from "../../kernel/errors";
import { changeOrder, orderFor } from "../change";
import type { Desk } from "../rights/desk";
import { bookLeg, depositOf, legsOf, partialOf } from "./legs";

/** Cash received at a table is in the drawer's count already: kept as a deposit, it only changes its name. */
function takeFromPartials(desk: Desk, amount: number, orderIds: readonly string[], deviceId: string | null): void {
  let left = amount;

  for (const id of new Set(orderIds)) {
    const order = desk.kinds.orders.find(desk.restaurantId, id);
    const taken = order ? round2(Math.min(left, partialOf(legsOf(desk, order)))) : 0;
    if (!order || taken <= 0) continue;

    bookLeg(desk, order, { kind: "TABLE_PARTIAL", method: "CASH", amount: -taken, applied: true, deviceId });
    left = round2(left - taken);
  }
}

/**
 * Takes cash in advance on an order that stays unpaid. Something is always left to pay, or the order would be settled.
 */
export function takeDeposit(
  desk: Desk,
  orderId: string,
  {
    amount,
    deviceId,
    partialOrderIds,
  }: { amount: number; deviceId: string | null; partialOrderIds: readonly string[] },
): number {
  const order = orderFor(desk, orderId, { act: "takeDeposit" });
  const deposit = depositOf(legsOf(desk, order));
  if (amount > round2(order.total + order.tip - deposit - 0.01))
    throw new ApiError(400, "DEPOSIT_TOO_HIGH", "Le montant doit rester inférieur au reste dû.");

  takeFromPartials(desk, amount, partialOrderIds, deviceId);
  bookLeg(desk, order, { kind: "DEPOSIT", method: "CASH", amount, deviceId });
  // What is owed has changed: every till that shows the order hears of it.
  changeOrder(
    desk,
    orderId,
    {
      act: "takeDeposit",
      trace: () => ({ action: "DEPOSIT_TAKEN", label: `#${order.displayOrderNumber}`, detail: { amount } }),
    },
    (now) => ({ ...now }),
  );
  return round2(deposit + amount);
}

export function returnDeposit(desk: Desk, orderId: string, deviceId: string | null): number {
  const order = orderFor(desk, orderId, { act: "returnDeposit" });
  const deposit = depositOf(legsOf(desk, order));
  if (deposit <= 0) throw new ApiError(400, "NO_DEPOSIT", "Il n'y a pas d'acompte à rendre sur cette commande.");

  bookLeg(desk, order, { kind: "DEPOSIT", method: "CASH", amount: -deposit, deviceId });
  changeOrder(
    desk,
    orderId,
    {
      act: "returnDeposit",
      trace: () => ({ action: "DEPOSIT_RETURNED", label: `#${order.displayOrderNumber}`, detail: { amount: deposit } }),
    },
    (now) => ({ ...now }),
  );
  return deposit;
}

export function takeTablePartial(desk: Desk, orderId: string, amount: number, deviceId: string | null): void {
  // A till that was cut off tells it late: settled or cancelled since, the order has been counted without it.
  if (!isUnpaid(desk.order(orderId))) return;
  const order = orderFor(desk, orderId, { act: "takeDeposit" });
  bookLeg(desk, order, { kind: "TABLE_PARTIAL", method: "CASH", amount, deviceId });
}
