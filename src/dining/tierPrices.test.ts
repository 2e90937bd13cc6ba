import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { LineDiscount } from "@/core/orders/order";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { openTillPage, TABLE } from "./testing/tillPage";

/** An oyster costs 2.60, six of them 2.30 each and twelve 2.00: the table says so before the server does. */

let backEnd: BackEnd;
beforeAll(async () => {
  for (const kind of ["log", "error"] as const) vi.spyOn(console, kind).mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
  // The demo restaurant has fewer than are ordered here.
  const stock = { quantity: null, isAvailable: true, temporaryUnavailableUntil: null };
  kinds(backEnd.context.store).products.patch(COMPTOIR.id, "huitres", { stock });
});
beforeEach(() => localStorage.clear());
afterAll(() => backEnd.dispose());

const OTHER = "table-6";
const OYSTER = { menuItemId: "huitres", name: "Huître", price: 2.6 };
const TEN_OFF = { type: "percent", value: 10 } as const;

async function openTable() {
  const page = await openTillPage(backEnd);
  const [{ catalogStore }, { CartStore }, { sellableProduct }, { sendCartToTable }, { tableDue }] = await Promise.all([
    import("@/register/catalog/catalogStore"),
    import("@/register/cart/CartStore"),
    import("@/register/catalog/cartPrices"),
    import("@/register/table/sendCartToTable"),
    import("@/tables/tableDue"),
  ]);

  await catalogStore.getState().loadMenu();
  for (const tableId of [TABLE, OTHER]) page.store().openSession(tableId, 2);
  const lines = (tableId = TABLE) => page.session(tableId)?.items ?? [];

  return {
    page,
    lines,
    due: (tableId = TABLE) => tableDue(page.session(tableId)!),
    tap: (count: number, tableId = TABLE) => {
      for (let tapped = 0; tapped < count; tapped += 1) page.store().addItem(tableId, OYSTER);
    },
    more: (count: number) => page.store().updateItemQty(TABLE, lines()[0]?.id ?? "", count),
    /** `isHeld`: they wait at the table for somebody to send them. */
    fromCounter: async (quantity: number, isHeld: boolean) => {
      const product = catalogStore.getState().menuItemById.get(OYSTER.menuItemId);
      const { price } = sellableProduct(product!, "DINE_IN");
      for (let count = 0; count < quantity; count += 1) CartStore.getState().addItem({ ...OYSTER, price });
      const [line] = CartStore.getState().items;
      if (isHeld) CartStore.getState().setItemHold(line?.cartId ?? "", true);
      expect(await sendCartToTable({ id: TABLE, name: "5" }, 2)).toBe(true);
    },
  };
}

type Table = Awaited<ReturnType<typeof openTable>>;

it.each<{ way: string; act: (table: Table) => unknown; due: number }>([
  { way: "are tapped one by one", act: ({ tap }) => tap(12), due: 24 },
  {
    way: "are counted up and down",
    act: ({ tap, more }) => {
      tap(1);
      more(12);
      more(-6);
    },
    due: 16.1,
  },
  {
    way: "come from the counter, and one more is tapped",
    act: async ({ fromCounter, lines, page, tap }) => {
      await fromCounter(11, true);
      page.store().setItemHold(TABLE, lines()[0]?.id ?? "", false);
      tap(1);
    },
    due: 24,
  },
  {
    way: "join those of another table",
    act: ({ tap, page }) => {
      tap(6);
      tap(6, OTHER);
      page.store().mergeSessions(OTHER, TABLE);
    },
    due: 24,
  },
  {
    way: "go to another table in part",
    act: ({ tap, lines, page }) => {
      tap(12);
      page.store().moveItemToTable(TABLE, lines()[0]?.id ?? "", 7, OTHER);
    },
    due: 13,
  },
  {
    way: "get a discount in part",
    act: ({ tap, lines, page }) => {
      tap(12);
      page.store().setItemLineDiscount(TABLE, lines()[0]?.id ?? "", TEN_OFF, 6);
    },
    // Six at 2.07, and six at 2.30.
    due: 26.22,
  },
  {
    way: "have a discount, and get more",
    act: ({ tap, more, lines, page }) => {
      tap(6);
      page.store().setItemLineDiscount(TABLE, lines()[0]?.id ?? "", TEN_OFF);
      more(6);
    },
    due: 21.6,
  },
  {
    way: "get other options",
    act: ({ tap, lines, page }) => {
      tap(12);
      page.store().setItemOptions(TABLE, lines()[0]?.id ?? "", [], OYSTER.price);
    },
    due: 24,
  },
])("shows what oysters cost before they are sent when they $way", async ({ act, due }) => {
  const table = await openTable();
  await act(table);
  expect(table.due()).toBeCloseTo(due);
  await table.page.send(() => true);
  expect(table.lines().every(({ sent }) => sent)).toBe(true);
  expect(await table.page.left()).toBeCloseTo(due);
});

it("shows what oysters cost that are ordered while the first ones are on their way", async () => {
  const { page, tap, due } = await openTable();
  tap(6);
  const sending = page.send(() => true);
  tap(6);
  await sending;
  expect(due()).toBeCloseTo(2 * 13.8);
  await page.send(() => true);
  expect(await page.left()).toBeCloseTo(2 * 13.8);
});

const HALF = { type: "percent", value: 50 } as const;
const FREE = { type: "free", value: 0 } as const;

it.each<{
  what: string;
  steps: ReadonlyArray<[discount: LineDiscount | null, quantity: number]>;
  due: number;
  sent: number;
}>([
  { what: "ten percent off four", steps: [[TEN_OFF, 4]], due: 24, sent: 23.2 },
  { what: "nothing off four", steps: [[{ type: "percent", value: 0 }, 4]], due: 24, sent: 24 },
  { what: "one offered", steps: [[FREE, 1]], due: 24, sent: 22 },
  { what: "half off four", steps: [[HALF, 4]], due: 23.6, sent: 20 },
  {
    what: "half off four, taken back",
    steps: [
      [HALF, 4],
      [null, 4],
    ],
    due: 24,
    sent: 24,
  },
  {
    what: "half off four, then off the others",
    steps: [
      [HALF, 4],
      [HALF, 8],
    ],
    due: 12,
    sent: 12,
  },
  {
    what: "ten percent off all, and one offered",
    steps: [
      [TEN_OFF, 12],
      [FREE, 1],
    ],
    due: 21.6,
    sent: 19.8,
  },
  {
    what: "ten percent off all, then off four alone",
    steps: [
      [TEN_OFF, 12],
      [TEN_OFF, 4],
    ],
    due: 24,
    sent: 23.2,
  },
  {
    what: "ten percent off all, taken back from eight",
    steps: [
      [TEN_OFF, 12],
      [null, 8],
    ],
    due: 24,
    sent: 23.2,
  },
])("nobody pays more for twelve oysters because of a discount: $what", async ({ steps, due, sent }) => {
  /** The line of which so many get the discount, or lose theirs. */
  const lineFor = <Line extends { quantity: number; lineDiscount?: LineDiscount | null }>(
    lines: readonly Line[],
    [discount, quantity]: (typeof steps)[number],
  ) => lines.find((line) => line.quantity >= quantity && !line.lineDiscount === (discount !== null)) ?? lines[0];

  for (const isSent of [false, true]) {
    const table = await openTable();
    const { discountDishes } = await import("./table/discountDishes");
    table.tap(12);
    if (isSent) await table.page.send(() => true);
    for (const step of steps)
      await discountDishes(TABLE, [{ id: lineFor(table.lines(), step)?.id ?? "", quantity: step[1] }], step[0]);
    expect(table.due()).toBe(isSent ? sent : due);
    table.page.store().closeSession(TABLE);
  }

  const { CartStore, cartTotals } = await import("@/register/cart/CartStore");
  CartStore.getState().clear();
  for (let count = 0; count < 12; count += 1) CartStore.getState().addItem(OYSTER);

  for (const step of steps) {
    const { items, setLineDiscount } = CartStore.getState();
    setLineDiscount(lineFor(items, step)?.cartId ?? "", ...step);
  }

  expect(cartTotals().total).toBe(due);
});

it("says beforehand what some oysters and their line cost with a discount", async () => {
  const { page, tap, lines } = await openTable();
  const { pricesWith } = await import("./table/discountDishes");
  const told = (units: number) => pricesWith(page.session()!, lines()[0]!, HALF, units);
  tap(12);
  expect([4, 3, 12].map(told)).toEqual([
    { price: 1.3, total: 23.6 },
    // Without a discount they cost less.
    { price: 2, total: 24 },
    { price: 1, total: 12 },
  ]);
  await page.send(() => true);
  expect(told(3)).toEqual({ price: 1, total: 21 });
});

it("says why some oysters get no discount, until the server has their price", async () => {
  const { page, tap, lines } = await openTable();
  const [{ discountDishes }, { notifStore }] = await Promise.all([
    import("./table/discountDishes"),
    import("@/core/notify/notifStore"),
  ]);

  tap(12);
  await discountDishes(TABLE, [{ id: lines()[0]?.id ?? "", quantity: 4 }], TEN_OFF);
  expect(notifStore.getState().notifs.at(-1)?.message).toMatch(/au prix par quantité/);
  await page.send(() => true);
  expect(await page.left()).toBe(24);
});
