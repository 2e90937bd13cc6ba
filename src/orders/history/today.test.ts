import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { todayFigures } from "./today";

it.each([
  { status: "PAID", paymentStatus: "SUCCEEDED", collected: 10 },
  { status: "PREPARING", paymentStatus: "SUCCEEDED", collected: 10 },
  { status: "READY", paymentStatus: "SUCCEEDED", collected: 10 },
  { status: "COMPLETED", paymentStatus: "SUCCEEDED", collected: 10 },
  { status: "COMPLETED", paymentStatus: "OFFLINE_PENDING_SYNC", collected: 10 },
  { status: "PAID", paymentStatus: "SUCCEEDED", due: { left: 4 }, collected: 6 },
  { status: "PAID", paymentStatus: "SUCCEEDED", refundedAmount: 3, collected: 7 },
  { status: "PREPARING", paymentStatus: "PENDING", collected: 0 },
  { status: "COMPLETED", paymentStatus: "PENDING", collected: 0 },
  { status: "CANCELLED", paymentStatus: "REFUNDED", collected: 0 },
])("counts $collected € as collected today for $status, $paymentStatus", ({ collected, ...state }) => {
  const order = { ...state, totalAmount: 10, createdAt: new Date().toISOString() } as unknown as Order;

  expect(todayFigures([order])).toEqual({ count: 1, collected });
});
