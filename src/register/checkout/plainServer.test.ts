import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { createOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { editingOrderStore } from "../editing/editingOrderStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: async (app) =>
      void app.addHook("onSend", async ({ url }, _reply, answer) =>
        url === "/api/payments/counter" ? String(answer).replace(/"tip":[\d.]+,/, "") : answer,
      ),
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
afterAll(() => backEnd.dispose());

it("collects an edited order at a plain server, which only names its group and does not repeat its tip", async () => {
  const items = ["saumon", "expresso"].map((menuItemId) => ({ menuItemId, quantity: 1 }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, customerGroupId: "equipe", tip: 3 });
  expect(order.groupDiscountAmount).toBeGreaterThan(0);
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  await vi.waitFor(
    () => expect(CartStore.getState().customerGroup).toMatchObject({ id: "equipe", scope: "SELECTION" }),
    10_000,
  );
  await processOrder("COUNTER");
  expect(kinds(backEnd.context.store).orders.get(COMPTOIR.id, order.id)).toMatchObject({
    paymentStatus: "SUCCEEDED",
    total: order.totalAmount,
    tip: 3,
  });
});
