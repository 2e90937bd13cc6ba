import { round2 } from "../lib/money";
import type { PaymentLine } from "./paymentDetails";

/** What goes back first where guests have paid more than the bill costs by now. A card is only charged at the end. */
const GIVEN_BACK: readonly PaymentLine["method"][] = ["CARD", "CASH", "COUNTER", "MEAL_VOUCHER"];

/** A dish was taken off, or a discount given, after guests had paid: what of their payments the bill still costs. */
export function withoutSurplus<Line extends PaymentLine>(payments: readonly Line[], total: number): Line[] {
  let surplus = round2(payments.reduce((sum, { amount }) => sum + amount, 0) - total);
  const kept = payments.map((payment) => ({ ...payment }));

  for (const method of GIVEN_BACK) {
    for (const payment of kept) {
      if (payment.method !== method || surplus <= 0) continue;
      const back = Math.min(surplus, payment.amount);
      payment.amount = round2(payment.amount - back);
      surplus = round2(surplus - back);
    }
  }

  return kept.filter(({ amount }) => amount > 0);
}
