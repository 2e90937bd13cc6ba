import { afterAll, expect, it, vi } from "vitest";
import { numberOfDay } from "@/core/business/displayOrderNumber";
import { createOrder, fetchActiveOrders, fetchOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { kinds } from "../../../../server/model";
import { SIMULATOR_SETTING } from "../../../../server/tpe/simulator";
import { processOrder } from "../processOrder";

const backEnd = await openPageOnBackEnd();
afterAll(() => backEnd.dispose());

it("charges no card for an order of a table before it has its part of the table's deals", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  await Promise.all([catalogStore.getState().loadMenu(), formulasStore.getState().load()]);
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  const { name = "", price = 0 } = catalogStore.getState().menuItemById.get("blanche") ?? {};

  const order = async (quantity: number, former: string[] = []) => {
    const items = [{ menuItemId: "blanche", name, price, quantity }];
    return (await createOrder({ restaurantId: COMPTOIR.id, items, kitchenNote: tableNote("9", "vite", former) })).order;
  };

  const first = await order(2);
  const last = await order(1, [numberOfDay(first)]);
  await fetchActiveOrders();
  const taken = await fetchOrder(last.id);
  editingOrderStore.getState().enterEditMode(taken);
  loadOrderIntoCart(taken);
  CartStore.getState().addItem({ menuItemId: "blanche", name, price });
  await processOrder("CARD");

  const { orders, payments } = kinds(backEnd.context.store);
  const total = [first, last].reduce((sum, { id }) => sum + orders.get(COMPTOIR.id, id).total, 0);
  const paid = payments.list(COMPTOIR.id, { state: last.id }).map(({ amount }) => amount);
  expect([total, paid]).toEqual([expect.closeTo(3 * price), []]);
});
