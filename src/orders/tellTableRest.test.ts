import { afterAll, beforeAll, expect, it } from "vitest";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import { cacheOrder } from "@/core/orders/service/orderCaches";
import { createOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { createDeposit } from "@/payments/credits/deposits";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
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

it.each([
  ["sends guests to what they have ordered before, and not paid", 10, 1],
  ["sends nobody to pay the cent that a deposit leaves", 15.89, 0],
])("%s", async (_what, deposit, told) => {
  notifStore.setState({ notifs: [] });
  const table = `Terrasse ${told}`;
  const first = await orderAt(table);
  await createDeposit(first.id, deposit);
  await tellTableRest(await orderAt(table, getDisplayOrderNumber(first)));
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual(
    told ? [expect.stringContaining("encore 1 commande à régler")] : [],
  );
});
