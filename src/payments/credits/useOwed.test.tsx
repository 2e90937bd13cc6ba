import { renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeAll, expect, it } from "vitest";
import { getClient } from "@/core/http/client";
import { leftToPay } from "@/core/orders/owedFor";
import { createOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { useOwed } from "./useOwed";

let backEnd: BackEnd;
let refusal: number | undefined;
let asked = 0;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ method, url }, reply) => {
        if (method !== "GET" || !url.includes("/cash/deposits")) return;
        asked += 1;
        if (refusal) return reply.status(refusal).send({});
      });
    },
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterAll(() => backEnd.dispose());

it("shows no sum that it does not know, and asks again soon for what the server failed to say", async () => {
  const { order } = await createOrder({ ...saleOf("bistro", "Menu"), paymentDeferred: true, customerName: "Ana" });
  await getClient().post("/api/admin/cash/deposits", { orderId: order.id, amount: 2, deviceId: "tablette" });
  const shown = [order];
  const left = () => result.current.map(leftToPay);
  refusal = 503;
  const { result, rerender } = renderHook(() => useOwed(shown));
  await waitFor(() => expect(asked).toBeGreaterThan(0));
  expect(left()).toEqual([undefined]);
  refusal = undefined;
  await waitFor(() => expect(left()).toEqual([2.5]));

  // A colleague who may not see deposits goes on at this till.
  refusal = 403;
  shown.splice(0, 1, { ...order, updatedAt: "later" });
  rerender();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(left()).toEqual([2.5]);
});
