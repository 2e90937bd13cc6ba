import { renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeAll, expect, it } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { getClient } from "@/core/http/client";
import { leftToPay } from "@/core/orders/owedFor";
import { createOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { useOwed } from "./useOwed";

let backEnd: BackEnd;
let refusal: number | undefined;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ method, url }, reply) =>
        refusal && method === "GET" && url.includes("/cash/deposits") ? reply.status(refusal).send({}) : undefined,
      );
    },
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterAll(() => backEnd.dispose());

it("shows no sum that it does not know, and asks for it once the server is back", async () => {
  const { order } = await createOrder({ ...saleOf("bistro", "Menu"), paymentDeferred: true, customerName: "Ana" });
  await getClient().post("/api/admin/cash/deposits", { orderId: order.id, amount: 2, deviceId: "tablette" });
  const shown = [order];
  const left = () => result.current.map(leftToPay);
  refusal = 503;
  const { result, rerender } = renderHook(() => useOwed(shown));
  await waitFor(() => expect(ConnectionStore.getState().isServerReachable).toBe(false));
  expect(left()).toEqual([undefined]);
  refusal = undefined;
  ConnectionStore.getState().markServerReachable();
  await waitFor(() => expect(left()).toEqual([2.5]));

  // A colleague who may not see deposits goes on at this till.
  refusal = 403;
  shown.splice(0, 1, { ...order, updatedAt: "later" });
  rerender();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(left()).toEqual([2.5]);
});
