import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Order } from "@/core/orders/order";
import * as orderService from "@/core/orders/service/orderService";
import { attachCustomerToOrders } from "./attachCustomer";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it("names the customer also over a short cut, unless somebody else was chosen meanwhile", async () => {
  const customers: Record<string, string> = {};
  let isCut = true;
  vi.spyOn(orderService, "setOrderCustomer").mockImplementation(async (orderId, customerId) => {
    if (orderId === "closed") throw Object.assign(new Error("No"), { response: { status: 409 } });
    if (isCut) throw new Error("Network Error");
    customers[orderId] = customerId;
    return { id: orderId } as Order;
  });
  const first = attachCustomerToOrders(["one", "two", "closed"], "ana");
  await vi.advanceTimersByTimeAsync(500);
  isCut = false;
  expect(await attachCustomerToOrders(["two"], "bob")).toBe(0);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await first).toBe(1);
  expect(customers).toEqual({ one: "ana", two: "bob" });
});
