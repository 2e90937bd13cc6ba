import { round2 } from "@/core/lib/money";
import type { Order } from "./order";
import type { OrderDue } from "./orderActs";

/** What is owed for an order. Only one that the server has not priced yet is added up here: an offline sale, or a copy of an earlier version. */
export function owedFor({ due, totalAmount: total, tip = 0, paymentStatus, status }: Pick<Order, "due" | "totalAmount" | "tip" | "paymentStatus" | "status">): OrderDue {
  if (due) return due;
  const isOpen = status !== "CANCELLED" && paymentStatus !== "SUCCEEDED";
  return { total, tip, deposit: 0, takenAtTable: 0, left: isOpen ? round2(total + tip) : 0, toReturn: 0 };
}

/** What the customer hands over, below zero what they get back. */
export const amountToPay = (order: Parameters<typeof owedFor>[0]): number => {
  const { left, toReturn } = owedFor(order);
  return round2(left - toReturn);
};

/** What a paid order costs more since it was changed, and nobody has collected yet. */
export const balanceOf = (order: Parameters<typeof owedFor>[0]): number => (order.paymentStatus === "SUCCEEDED" ? owedFor(order).left : 0);
