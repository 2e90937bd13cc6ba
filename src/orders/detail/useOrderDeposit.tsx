import type { ReactNode } from "react";
import type { Order } from "@/core/orders/order";
import { getDepositBalances } from "@/payments/credits/deposits";
import { useLoaded } from "@/ui/page/useLoaded";
import { UnknownDeposit } from "../unpaid/UnknownDeposit";
import type { ConfirmPayment } from "./OrderDetailModal";

interface OrderPaymentInputs {
  depositPaid?: number;
  onConfirm?: ConfirmPayment;
  paymentExtra?: ReactNode;
}

/** Offers the payment of an order that is owed once it is known what was paid in advance: the till would ask for too much. */
export function useOrderDeposit(order: Order, isOwed: boolean, onConfirm: ConfirmPayment, paymentExtra?: ReactNode): OrderPaymentInputs {
  const { value: deposit, isLoading, reload } = useLoaded(isOwed ? order.id : "", async () => (isOwed ? ((await getDepositBalances([order.id]))[order.id] ?? 0) : 0));
  if (isOwed && deposit !== undefined) return { depositPaid: deposit, onConfirm, paymentExtra };
  return { paymentExtra: isOwed && !isLoading && <UnknownDeposit isReloading={isLoading} onRetry={reload} /> };
}
