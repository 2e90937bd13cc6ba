import { orderNumberText } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { owedFor, withDeposit } from "@/core/orders/owedFor";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { openDrawerForCash } from "../collect/drawer";
import { keepReceived } from "../collect/inHand/moneyInHand";
import { sumOf } from "../split/splitPayment";
import { createDeposit } from "./deposits";

const AFTER_DEPOSIT: readonly CheckoutMethod[] = ["CASH", "COUNTER", "MIXED"];

/** Whether the rest of an order with a deposit can be paid so. Our back end takes a deposit off any payment. */
export const paysRestOfDeposit = (method: CheckoutMethod): boolean =>
  AFTER_DEPOSIT.includes(method) || knowsAdditions();

interface RestPayment {
  order: Order;
  method: CheckoutMethod;
  details?: PaymentDetails | undefined;
}

/**
 * Friends have paid the rest of an order apart. A plain server takes a deposit off what is paid in cash or at the
 * counter, and off no payment that names its sums: so their cash goes on the order as well, and the terminal pays what
 * is left.
 */
export async function besideDeposit(payment: RestPayment): Promise<RestPayment> {
  const { order, method, details } = payment;
  const { deposit } = owedFor(order);
  const parts = details?.payments;
  if (knowsAdditions() || method !== "MIXED" || deposit === 0 || !parts) return payment;

  const beside = parts.filter((part) => part.method !== "CASH");
  const cash = round2(sumOf(parts) - sumOf(beside));
  if (beside.length === 0) return { order, method: "CASH" };
  if (cash === 0) return { order, method: "COUNTER" };

  // A page that is closed now leaves it to the next one: see `getDeposits`.
  keepReceived(order.id, parts);
  const onOrder = await createDeposit(order.id, cash, [], deposit);
  keepReceived(order.id, beside);
  openDrawerForCash({
    method: "CASH",
    orderId: order.id,
    reason: `Paiement especes commande ${orderNumberText(order)}`,
    context: "besideDeposit:openCashDrawer",
  });
  const { due: _former, ...unpaid } = order;
  return { order: withDeposit(unpaid, onOrder), method: "COUNTER" };
}
