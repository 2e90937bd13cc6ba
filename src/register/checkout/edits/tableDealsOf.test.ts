import { afterAll, expect, it, vi } from "vitest";
import { numberOfDay } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchActiveOrders, fetchOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore, cartTotals } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { kinds } from "../../../../server/model";
import { SIMULATOR_SETTING } from "../../../../server/tpe/simulator";
import { processOrder } from "../processOrder";
import { saveEditWithoutPayment } from "./saveEdit";

const backEnd = await openPageOnBackEnd();
afterAll(() => backEnd.dispose());

/** Guests have ordered two beers, and one more. The counter takes up the last order, and adds the fourth. */
async function addFourthBeer(firstStatus?: "AWAITING_PAYMENT") {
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
  const { orders, payments } = kinds(backEnd.context.store);
  if (firstStatus) orders.patch(COMPTOIR.id, first.id, { status: firstStatus });
  await fetchActiveOrders();
  const taken = await fetchOrder(last.id);
  editingOrderStore.getState().enterEditMode(taken);
  loadOrderIntoCart(taken);
  CartStore.getState().addItem({ menuItemId: "blanche", name, price });

  return {
    /** What the table is asked for, in beers. */
    beers: () => [first, last].reduce((sum, { id }) => sum + orders.get(COMPTOIR.id, id).total, 0) / price,
    paid: () => payments.list(COMPTOIR.id, { state: last.id }).map(({ amount }) => amount),
  };
}

it("asks for the part that an order has of its table's deals, and charges that", async () => {
  const table = await addFourthBeer();
  const { total } = cartTotals();
  await processOrder("CARD");
  expect([table.beers(), table.paid()]).toEqual([expect.closeTo(3), [total]]);
});

it("charges no card for an order whose part of the table's deals is another one than the till knows", async () => {
  const table = await addFourthBeer();
  const { editedOrder, setEditedOrder } = CartStore.getState();
  setEditedOrder(editedOrder && { ...editedOrder, ofTable: { before: [], after: [] } });
  await processOrder("CARD");
  expect([table.beers(), table.paid()]).toEqual([expect.closeTo(3), []]);
});

it("changes no price while somebody may be charging a card for it", async () => {
  const table = await addFourthBeer("AWAITING_PAYMENT");
  await processOrder("CARD");
  expect([table.beers(), table.paid()]).toEqual([expect.closeTo(4), [expect.any(Number)]]);
});

it("saves an order of a table without a word of another sum than its guests were told", async () => {
  const table = await addFourthBeer();
  notifStore.setState({ notifs: [] });
  expect(await saveEditWithoutPayment()).toBe(true);
  await vi.waitFor(() => expect(table.beers()).toBeCloseTo(3));
  expect(notifStore.getState().notifs.filter(({ type }) => type === "warning")).toEqual([]);
});
