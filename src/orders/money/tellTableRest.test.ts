import { afterAll, beforeAll, expect, it } from "vitest";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { cacheOrder } from "@/core/orders/service/orderCaches";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { createDeposit } from "@/payments/credits/deposits";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { tellTableRest } from "./tellTableRest";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0].email, demoPassword());
});
afterAll(() => backEnd.dispose());

const orderAt = async (table: string, ...former: string[]) => {
  const items = [{ menuItemId: "curry", quantity: 1 }];
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items,
    kitchenNote: tableNote(table, "sans sel", former),
  });

  cacheOrder(order);
  return order;
};

it.each<[string, (first: Order) => Promise<unknown>, number]>([
  ["sends guests to what they have ordered before, and not paid", ({ id }) => createDeposit(id, 10), 1],
  ["sends nobody to pay the cent that a deposit leaves", ({ id }) => createDeposit(id, 15.89), 0],
  [
    "sends nobody to pay what is free",
    async ({ id }) => {
      await getClient().patch(`/api/orders/${id}/discount`, { discount: { type: "percent", value: 100 } });
      await fetchOrder(id);
    },
    0,
  ],
])("%s", async (what, happens, told) => {
  notifStore.setState({ notifs: [] });
  const first = await orderAt(what);
  await happens(first);
  await tellTableRest([await orderAt(what, getDisplayOrderNumber(first))]);
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual(
    told ? [expect.stringContaining("encore 1 commande à régler")] : [],
  );
});

it("tells of what is owed where the guests sit by now, though they ordered first elsewhere", async () => {
  notifStore.setState({ notifs: [] });
  const first = await orderAt("Quai 5");
  await orderAt("Quai 7");
  await tellTableRest([first, await orderAt("Quai 7", getDisplayOrderNumber(first))]);
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^1 commande reste au nom de .*Quai 7/),
  ]);
});
