import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import type { TableLine } from "@/tables/store/tableData";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, type OrderRecord } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { chanceOf } from "./testing/chance";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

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
    page,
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
it.each([9, 12, 25, 55, 75, 91, 3143, 5031])(
  "asks nobody for more because somebody else has paid (table %i)",
  async (seed) => {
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
  },
);

const OTHER = "table-6";
const OFFERED = { type: "free", value: 0 } as const;

const withoutOffered = (orders: readonly OrderRecord[]): OrderRecord[] =>
  orders.map((order) => ({ ...order, items: order.items.filter(({ lineDiscount }) => !lineDiscount) }));

/** What the dishes of these orders cost that are not offered. */
function costOf(all: readonly OrderRecord[]): number {
  const orders = withoutOffered(all);
  return round2(fullPrice(orders) - BEER.price * freeBeers(orders));
}

/** A table whose dishes are cancelled, offered, or go to another one. */
async function openChangingTable() {
  const isNew = newOrders(backEnd);
  const { page, ...table } = await openTable();
  const [{ cancelTableLine }, { transferTableLine }, { discountDishes }] = await Promise.all([
    import("@/tables/server/cancelLine"),
    import("@/tables/server/moveLine"),
    import("./table/discountDishes"),
  ]);
  const { orders } = kinds(backEnd.context.store);

  return {
    ...table,
    page,
    ordersAt: (tableId: string) =>
      orders
        .list(COMPTOIR.id)
        .filter(
          ({ id, status }) =>
            isNew(id) && status !== "CANCELLED" && page.session(tableId)?.orders.some((own) => own.id === id),
        ),
    unpaidLines: () =>
      page
        .session()
        ?.items.filter(({ quantity, paidQuantity, lineDiscount }) => paidQuantity < quantity && !lineDiscount) ?? [],
    change: {
      cancel: (line: TableLine, quantity: number) => cancelTableLine(TABLE, line, quantity, "Erreur de saisie"),
      move: (line: TableLine, quantity: number) => transferTableLine(TABLE, line, quantity, OTHER, OTHER),
      offer: ({ id }: TableLine, quantity: number) => discountDishes(TABLE, [{ id, quantity }], OFFERED),
    },
  };
}

const CHANGES = ["cancel", "move", "offer"] as const;

it.each([1, 2, 3, 9])("asks what the dishes cost that are left after soups were paid (table %i)", async (seed) => {
  const { upTo, pick } = chanceOf(seed * 7919);
  const table = await openChangingTable();
  const { page } = table;
  /** At the table, in cash. */
  let given = 0;

  /** An order of soups alone, for which nobody has given anything yet. */
  const soups = () => {
    const touched = page.session()?.items.filter(({ name, paidQuantity }) => name !== SOUP.name || paidQuantity > 0);
    const open = table.ordersAt(TABLE).filter(isOwed);
    return pick(open.filter(({ id }) => !touched?.some(({ backendOrderId }) => backendOrderId === id)))?.id;
  };

  for (let step = 0; step < STEPS; step += 1) {
    const line = pick(table.unpaidLines());
    const quantity = upTo(line ? line.quantity - line.paidQuantity : 1);
    const any = pick(["order", "order", "collect", "pay", ...CHANGES] as const) ?? "order";
    const act = step < 2 || !line ? "order" : step === 2 ? "collect" : any;

    if (act === "order") await table.order(step === 0 ? SOUP : (pick([BEER, BEER, SOUP]) ?? BEER), upTo(5));
    else if (act === "collect") {
      const orderId = soups();
      if (orderId) await table.collect(orderId);
    } else if (act === "pay") {
      given += (await page.payUnits(TABLE, ({ itemId }) => itemId === line?.id, "CASH")).amount;
      // That was the last of it.
      if (!page.session()) given = 0;
    } else if (line) await table.change[act](line, quantity);

    for (const [tableId, paid] of [
      [TABLE, given],
      [OTHER, 0],
    ] as const) {
      const where = `step ${step}, ${act}, ${tableId}`;
      const owed = () => table.ordersAt(tableId).filter(isOwed);
      // What the counter asks for, before anybody looks at the bill.
      await vi.waitFor(() => expect(sumOf(owed()), where).toBeCloseTo(costOf(owed())), { interval: 10 });
      expect(await page.left(tableId), where).toBeCloseTo(costOf(owed()) - paid);
    }

    await table.hear();
  }
});

it.each([12, 15, 27])("makes nothing dearer by taking a dish off, whoever has paid (table %i)", async (seed) => {
  const { upTo, pick } = chanceOf(seed * 7919);
  const table = await openChangingTable();

  for (let step = 0; step < STEPS; step += 1) {
    const before = table.ordersAt(TABLE).filter(isOwed);
    const paid = pick(before);
    const line = pick(table.unpaidLines());
    const act = (line && pick(["order", "order", "collect", ...CHANGES] as const)) ?? "order";
    const dish = pick([BEER, BEER, BEER, SOUP]) ?? BEER;
    const quantity = upTo(act === "order" ? 3 : (line?.quantity ?? 1));

    if (act === "order") await table.order(dish, quantity);
    else if (act === "collect") await table.collect(paid?.id ?? "");
    else if (line) await table.change[act](line, quantity);

    await table.hear();
    const left = await table.left();
    const all = table.ordersAt(TABLE);
    const owed = all.filter(isOwed);
    const where = `step ${step}, ${act}`;
    const more = act === "order" ? dish.price * quantity : 0;
    const less = act === "collect" ? (paid?.total ?? 0) : 0;
    expect(left, where).toBeCloseTo(sumOf(owed));
    expect(left, where).toBeLessThan(sumOf(before) + more - less + A_CENT);
    const free = freeBeers(withoutOffered(all));
    expect(left, where).toBeGreaterThan(fullPrice(withoutOffered(owed)) - BEER.price * free - A_CENT);
  }
});

const CREPES = { menuItemId: "crepes", name: "Crêpes", price: 7.5 };
const COFFEE = { menuItemId: "expresso", name: "Expresso", price: 2.2 };

it.each([3, 16, 28, 47])("has nobody pay for the deal that a friend had (table %i)", async (seed) => {
  const { upTo, pick } = chanceOf(seed * 7919);
  const table = await openChangingTable();
  const { tableDue } = await import("@/tables/tableDue");
  const { page } = table;
  let given = 0;
  let isAnyGone = false;
  await table.order(BEER, 3 + upTo(5));

  for (let step = 0; step < STEPS && page.session(); step += 1) {
    const [line, other] = [pick(table.unpaidLines()), pick(table.unpaidLines())];
    const act = step === 0 ? "pay" : (pick(["order", "order", "pay", "pay", "cancel", ...CHANGES] as const) ?? "pay");
    const quantity = upTo(line ? line.quantity - line.paidQuantity : 3);

    if (!line || act === "order") await table.order(pick([BEER, BEER, SOUP, CREPES, COFFEE]) ?? BEER, upTo(3));
    else if (act === "pay")
      given += (
        await page.payUnits(TABLE, ({ itemId }) => itemId === line.id || itemId === other?.id, "COUNTER", quantity)
      ).amount;
    else {
      await table.change[act](line, quantity);
      isAnyGone = true;
    }

    await table.hear();
    const session = page.session();
    if (!session) return;

    const where = `step ${step}, ${act}`;
    const shown = tableDue(session);
    const owed = table.ordersAt(TABLE).filter(isOwed);
    const price = session.items.reduce((sum, dish) => sum + dish.price * (dish.quantity - dish.paidQuantity), 0);
    expect(shown, where).toBeLessThan(price + A_CENT);
    // The counter asks for the same, before anybody has looked at the bill.
    expect(Math.max(0, sumOf(owed) - given), where).toBeCloseTo(shown);
    expect(Math.max(0, await table.left()), where).toBeCloseTo(shown);
    if (!isAnyGone)
      expect(
        owed.every(({ discountAmount }) => discountAmount === 0),
        where,
      ).toBe(true);
  }
});
