import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, type OrderRecord } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { chanceOf } from "./testing/chance";
import { openTillPage, TABLE } from "./testing/tillPage";

/** Four beers cost what three do, whoever pays first, and whatever the counter does with the table's orders. */

let backEnd: BackEnd;
beforeAll(async () => {
  for (const kind of ["log", "error"] as const) vi.spyOn(console, kind).mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
});
beforeEach(() => localStorage.clear());
afterAll(() => backEnd.dispose());

const BEER = { menuItemId: "blonde", name: "Blonde", price: 4 };
const SOUP = { menuItemId: "soupe-oignon", name: "Soupe", price: 8.9 };
const STEPS = 12;
const A_CENT = 0.015;

const isOwed = ({ status, paymentStatus }: OrderRecord) => status !== "CANCELLED" && paymentStatus !== "SUCCEEDED";
const sumOf = (orders: readonly OrderRecord[]) => round2(orders.reduce((sum, { total }) => sum + total, 0));

const freeBeers = (orders: readonly OrderRecord[]) => {
  const beers = orders.flatMap(({ items }) => items).filter(({ productId }) => productId === BEER.menuItemId);
  return Math.floor(beers.reduce((sum, { quantity }) => sum + quantity, 0) / 4);
};

const fullPrice = (orders: readonly OrderRecord[]) =>
  orders.flatMap(({ items }) => items).reduce((sum, line) => sum + line.grossUnitPrice * line.quantity, 0);

async function openTable() {
  const page = await openTillPage(backEnd);
  const [
    { formulasStore },
    { catalogStore },
    { tellPrices },
    { hearOfOrder },
    { fetchOrder },
    { editingOrderStore },
    { loadOrderIntoCart },
    { saveEditWithoutPayment },
    { CartStore },
  ] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("@/register/catalog/catalogStore"),
    import("./shared/tellPrices"),
    import("@/app/realtime/serverEvents"),
    import("@/core/orders/service/orderService"),
    import("@/register/editing/editingOrderStore"),
    import("@/register/page/editedOrder"),
    import("@/register/checkout/edits/saveEdit"),
    import("@/register/cart/CartStore"),
  ]);

  await Promise.all([formulasStore.getState().load(), catalogStore.getState().loadMenu()]);
  const { orders } = kinds(backEnd.context.store);
  const counter = demoClient(backEnd, "claire", "counter");
  const ids: string[] = [];

  return {
    orders: () => ids.map((id) => orders.get(COMPTOIR.id, id)),
    left: async () => (page.session() ? page.left() : 0),
    order: async (dish: typeof BEER, quantity: number) => {
      page.store().openSession(TABLE, 2);
      page.store().addLinesToTable(TABLE, [{ ...dish, quantity }]);
      await page.send(() => true);
      ids.push(page.session()?.orders.at(-1)?.id ?? "");
    },
    collect: async (orderId: string) => {
      await counter("POST", "/api/payments/counter", { orderId });
      await counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
    },
    cancel: (orderId: string) => counter("POST", "/api/payments/counter/reject", { orderId }),
    add: async (orderId: string, dish: typeof BEER) => {
      const taken = await fetchOrder(orderId);
      editingOrderStore.getState().enterEditMode(taken);
      loadOrderIntoCart(taken);
      CartStore.getState().addItem(dish);
      expect(await saveEditWithoutPayment()).toBe(true);
    },
    hear: async () => {
      (await Promise.all(ids.map(fetchOrder))).forEach(hearOfOrder);
      await tellPrices();
    },
  };
}

// Each has once asked somebody for more, or for what is free.
it.each([9, 12, 25, 55, 75, 91])("asks nobody for more because somebody else has paid (table %i)", async (seed) => {
  const { upTo, pick } = chanceOf(seed * 7919);
  const table = await openTable();
  let paidAt = 0;
  let isChanged = false;

  for (let step = 0; step < STEPS; step += 1) {
    const before = table.orders().filter(isOwed);
    const one = pick(before);
    const act = one ? pick(["order", "order", "order", "collect", "collect", "cancel", "add", "add"]) : "order";
    const dish = pick([BEER, BEER, BEER, SOUP]) ?? BEER;
    const quantity = act === "order" ? upTo(3) : 1;

    if (act === "order") await table.order(dish, quantity);
    else if (act === "collect") await table.collect(one?.id ?? "");
    else if (act === "cancel") await table.cancel(one?.id ?? "");
    else await table.add(one?.id ?? "", dish);

    const asked = sumOf(table.orders().filter(isOwed));
    await table.hear();
    const left = await table.left();
    const all = table.orders();
    const owed = all.filter(isOwed);
    const where = `step ${step}, ${act}`;
    expect(left, where).toBeCloseTo(sumOf(owed));
    // Whoever adds something at the counter collects it at once.
    if (act === "add") expect(left, where).toBeCloseTo(asked);
    const more = act === "order" || act === "add" ? dish.price * quantity : 0;
    if (act === "collect") paidAt = all.length;
    if (act !== "cancel")
      expect(left, where).toBeLessThan(sumOf(before) + more - (act === "collect" ? (one?.total ?? 0) : 0) + A_CENT);
    const since = all.slice(paidAt).filter(isOwed);
    expect(left, where).toBeLessThan(fullPrice(owed) - BEER.price * freeBeers(since) + A_CENT);
    // Whatever the counter changes has the deals of its own dishes too, also of those that have one with paid dishes.
    isChanged ||= act === "add";
    if (!isChanged) expect(sumOf(all), where).toBeGreaterThan(fullPrice(all) - BEER.price * freeBeers(all) - A_CENT);
  }
});
