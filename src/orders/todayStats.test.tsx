import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { businessToday, startOfToday } from "@/core/business/today";
import { computeTodayStats } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { createOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { instantOf, shiftDateKey } from "@/core/time";
import { compareClocks } from "@/core/time/clock";
import { kinds } from "../../server/model";
import { todayFigures } from "./history/today";
import { ordersStore } from "./ordersStore";
import { forgetToday, readToday, todayStore } from "./todayOrders";
import { useTodayStats } from "./useTodayStats";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ demo: "none" });
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterAll(() => backEnd.dispose());

it("counts an order once from the counter to the history", async () => {
  const { order } = await createOrder({
    restaurantId: "bistro",
    items: [{ menuItemId: "custom-1", name: "Menu", price: 12, quantity: 1 }],
  });
  const { orders } = kinds(backEnd.context.store);
  const stands = (status: "PAID" | "COMPLETED") => orders.patch("bistro", order.id, { status });
  stands("PAID");
  await ordersStore.getState().initLoad();
  const { result } = renderHook(() => useTodayStats("more:todayStats"));
  await waitFor(() => expect(result.current).toEqual({ orders: 1, revenue: 12 }));

  stands("COMPLETED");
  act(() => ordersStore.getState().onOrderUpdated({ ...order, status: "COMPLETED" }));
  await waitFor(() => expect(ordersStore.getState().orders).toEqual([]));
  await waitFor(() => expect(result.current).toEqual({ orders: 1, revenue: 12 }));
});

it("says nothing of the day before it has read all of it, for the board has a part of it, and then knows it at every visit", async () => {
  authStore.getState().logout();
  await signIn();
  await createOrder({
    restaurantId: "bistro",
    items: [{ menuItemId: "custom-2", name: "Café", price: 3, quantity: 1 }],
  });
  await ordersStore.getState().initLoad();
  expect(ordersStore.getState().orders).toHaveLength(1);

  const visit = () => {
    const shown: unknown[] = [];
    const page = renderHook(() => void shown.push(useTodayStats("more:todayStats")?.orders));
    return { shown, leave: page.unmount };
  };

  const first = visit();
  await waitFor(() => expect(first.shown).toContain(2));
  expect(new Set(first.shown)).toEqual(new Set([undefined, 2]));
  first.leave();

  const { order } = await createOrder({
    restaurantId: "bistro",
    items: [{ menuItemId: "custom-3", name: "Thé", price: 4, quantity: 1 }],
  });

  // Nobody here has seen it in progress.
  ordersStore.getState().onOrderUpdated({ ...order, status: "COMPLETED" });
  const second = visit();
  expect(new Set(second.shown)).toEqual(new Set([3]));
  second.leave();

  // Other tills may have sold something since.
  forgetToday();
  expect(new Set(visit().shown)).toEqual(new Set([undefined]));
});

it("counts a bar's evening until it closes, and begins the morning with nothing", async () => {
  const evening = shiftDateKey(businessToday(), -2);
  const setClock = (day: string, hour: number) =>
    vi.useFakeTimers({ now: instantOf(day, hour * 60, "Europe/Paris"), toFake: ["Date"] });

  const count = async () => {
    await readToday(new AbortController().signal);
    const read = todayStore.getState().read ?? [];
    return [read.length, computeTodayStats(read, startOfToday()).orders, todayFigures(read).count];
  };

  businessStore.getState().applyConfig({ dayStartMinutes: 120 });
  setClock(evening, 22);
  await createOrder({
    restaurantId: "bistro",
    items: [{ menuItemId: "custom-4", name: "Pinte", price: 7, quantity: 1 }],
  });
  setClock(shiftDateKey(evening, -1), 1);
  expect(await count()).toEqual([1, 1, 1]);
  setClock(shiftDateKey(evening, -1), 9);
  expect(await count()).toEqual([0, 0, 0]);
  vi.useRealTimers();
  businessStore.getState().applyConfig({ dayStartMinutes: 0 });
});

it("counts the evening's orders on a device whose clock is past midnight already", () => {
  const here = Date.now();
  const evening = new Date(here - 86_400_000);
  const order = { createdAt: evening.toISOString(), status: "PAID", totalAmount: 12 } as Order;
  const isCounted = () => [computeTodayStats([order], startOfToday()).orders, todayFigures([order]).count];
  expect(isCounted()).toEqual([0, 0]);
  compareClocks(evening.toUTCString(), here);
  expect(isCounted()).toEqual([1, 1]);
  compareClocks(new Date().toUTCString(), Date.now());
});

it("takes off what another till has given back", async () => {
  const { order } = await createOrder({
    restaurantId: "bistro",
    items: [{ menuItemId: "custom-4", name: "Tarte", price: 100, quantity: 1 }],
  });
  const { orders } = kinds(backEnd.context.store);
  orders.patch("bistro", order.id, { status: "COMPLETED" });
  const { result } = renderHook(() => useTodayStats("more:todayStats"));
  await waitFor(() => expect(result.current?.revenue).toBeGreaterThanOrEqual(100));
  orders.patch("bistro", order.id, { status: "CANCELLED" });
  // A plain server need say no more of it.
  ordersStore.getState().onOrderRefunded(order.id);
  await waitFor(() => expect(result.current?.revenue).toBeLessThan(100));
});
