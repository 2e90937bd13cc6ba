import type { OrderRecord, PaymentRecord } from "../../server/model";
import { markOfOrder } from "./marks";
import { cents, money, sum } from "./money";
import type { Party } from "./parties";

/**
 * What a waiter cancelled or discounted, and whom the till named at a table, is what its orders say, also those of
 * moved dishes.
 */
export function tableProblems(
  parties: readonly Party[],
  orders: readonly OrderRecord[],
  legs: readonly PaymentRecord[],
): string[] {
  const problems: string[] = [];

  for (const { mark, served, customer, price, paid, cash, way } of parties) {
    if (price !== undefined && price !== paid)
      problems.push(`${mark} (${way}) paid ${money(paid)} for what costs ${money(price)}`);
    const own = orders.filter((order) => markOfOrder(order) === mark && order.status !== "CANCELLED");
    const booked = legs.filter(({ method, orderId }) => method === "CASH" && own.some(({ id }) => id === orderId));

    for (const deviceId of cash ? new Set([...Object.keys(cash), ...booked.map((leg) => leg.deviceId ?? "")]) : []) {
      const there = sum(
        booked.filter((leg) => (leg.deviceId ?? "") === deviceId),
        ({ amount }) => amount,
      );
      const given = cash?.[deviceId] ?? 0;
      if (there !== given)
        problems.push(`${mark} (${way}) put ${money(given)} into the drawer of ${deviceId}, which has ${money(there)}`);
    }

    for (const { displayOrderNumber, customerName } of own)
      if (customer !== undefined && customerName !== customer)
        problems.push(`#${displayOrderNumber} of ${mark} is of ${customerName} in place of ${customer}`);
    if (!served) continue;

    const dishes: Record<string, number> = {};
    for (const { productId, quantity } of own.flatMap(({ items }) => items))
      dishes[productId ?? ""] = (dishes[productId ?? ""] ?? 0) + quantity;

    for (const id of new Set([...Object.keys(dishes), ...Object.keys(served.dishes)])) {
      if (dishes[id] !== served.dishes[id])
        problems.push(`${mark} paid for ${dishes[id] ?? 0} ${id} in place of ${served.dishes[id] ?? 0}`);
    }

    if (served.amountOff) {
      const given = sum(own, ({ discountAmount }) => discountAmount);
      if (given !== cents(served.amountOff))
        problems.push(`${mark} has ${money(given)} off in place of ${served.amountOff}`);
      continue;
    }

    for (const { displayOrderNumber, discountType, discountValue = 0 } of own) {
      if (discountValue !== served.percentOff || (discountValue > 0 && discountType !== "percent"))
        problems.push(`#${displayOrderNumber} of ${mark} has ${discountValue} % off in place of ${served.percentOff}`);
    }
  }

  return problems;
}
