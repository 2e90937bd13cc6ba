import { afterAll, expect, it, vi } from "vitest";
import { numberOfDay } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import {
  createOrder,
  fetchActiveOrders,
  fetchOrder,
  reapplyFormulas,
  setOrderDiscount,
} from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore, cartTotals } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { kinds, type OrderRecord } from "../../../../server/model";
import { SIMULATOR_SETTING } from "../../../../server/tpe/simulator";
import { processOrder } from "../processOrder";
import { saveEditWithoutPayment } from "./saveEdit";

const backEnd = await openPageOnBackEnd();
afterAll(() => backEnd.dispose());

interface Before {
  beers?: [number, number];
  hasCancelled?: true;
  /** What has become of the first of them. */
  first?: Pick<Partial<OrderRecord>, "status" | "paymentStatus">;
  /** What the counter has taken off the last order, in percent. */
  off?: number;
}

/** Guests have ordered two beers, and one more. The counter takes up the last order, and adds the fourth. */
async function addFourthBeer({ beers = [2, 1], hasCancelled, first: become, off }: Before = {}) {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  await Promise.all([catalogStore.getState().loadMenu(), formulasStore.getState().load()]);
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  const { name = "", price = 0 } = catalogStore.getState().menuItemById.get("blanche") ?? {};

  const order = async (quantity: number, former: string[] = []) => {
    const items = [{ menuItemId: "blanche", name, price, quantity }];
    return (await createOrder({ restaurantId: COMPTOIR.id, items, kitchenNote: tableNote("9", "vite", former) })).order;
  };

  const { orders, payments } = kinds(backEnd.context.store);
  const wrong = hasCancelled && (await order(1));
  const first = await order(beers[0], wrong && [numberOfDay(wrong)]);
  const last = await order(beers[1], [numberOfDay(first)]);
  await reapplyFormulas([first.id, last.id]);
  if (wrong) orders.patch(COMPTOIR.id, wrong.id, { status: "CANCELLED" });
  if (become) orders.patch(COMPTOIR.id, first.id, become);
  if (off) await setOrderDiscount(last.id, { type: "percent", value: off });
  await Promise.all([fetchActiveOrders(), fetchOrder(first.id)]);
  const taken = await fetchOrder(last.id);
  editingOrderStore.getState().enterEditMode(taken);
  loadOrderIntoCart(taken);
  const { items, updateQuantity } = CartStore.getState();
  updateQuantity(items[0]?.cartId ?? "", (items[0]?.quantity ?? 0) + 1);

  return {
    /** What the table is asked for, in beers. */
    beers: () => [first, last].reduce((sum, { id }) => sum + orders.get(COMPTOIR.id, id).total, 0) / price,
    paid: () => payments.list(COMPTOIR.id, { state: last.id }).map(({ amount }) => amount),
  };
}

it.each<{ act: string; before: Before; beers: number }>([
  { act: "nobody has paid", before: {}, beers: 3 },
  { act: "an earlier order was cancelled", before: { hasCancelled: true }, beers: 3 },
  { act: "something was taken off it", before: { off: 50 }, beers: 2.5 },
  // One of four was free, and there is a fifth.
  { act: "the others are paid", before: { beers: [2, 2], first: { paymentStatus: "SUCCEEDED" } }, beers: 4 },
])(
  "asks for the part that an order has of its table's deals, and charges that, when $act",
  async ({ before, beers }) => {
    const table = await addFourthBeer(before);
    const { total } = cartTotals();
    await processOrder("CARD");
    expect([table.beers(), table.paid()]).toEqual([expect.closeTo(beers), [total]]);
  },
);

it("charges no card for an order whose part of the table's deals is another one than the till knows", async () => {
  const table = await addFourthBeer();
  const { editedOrder, setEditedOrder } = CartStore.getState();
  setEditedOrder(editedOrder && { ...editedOrder, ofTable: { before: [], after: [] } });
  await processOrder("CARD");
  expect([table.beers(), table.paid()]).toEqual([expect.closeTo(3), []]);
});

it("changes no price while somebody may be charging a card for it", async () => {
  const table = await addFourthBeer({ first: { status: "AWAITING_PAYMENT" } });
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
