import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/**
 * A till that has a table open, and a colleague elsewhere who changes the same dish: whoever comes second looks again.
 */

let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({ additions: true });
});
beforeEach(() => {
  localStorage.clear();
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const orders = () =>
  kinds(backEnd.context.store)
    .orders.list(COMPTOIR.id)
    .filter(({ id, status }) => isNew(id) && status !== "CANCELLED");
const COLA = { menuItemId: "cola", name: "Cola", price: 4.2 };
const BURGER = {
  menuItemId: "burger-comptoir",
  name: "Burger",
  price: 16.5,
  quantity: 1,
  selectedOptions: [{ id: "saignant", name: "Saignant", price: 0 }],
};
const HALF = { type: "percent", value: 50 } as const;
const ON_THE_HOUSE = { type: "free", value: 0 } as const;

const optionNames = (options: readonly object[] = []) =>
  options.map((option) => ("name" in option ? option.name : "")).join();
/** The bill as the server has it: "2 cola 4.2". */
const billed = () =>
  orders().flatMap(({ items }) =>
    items.map(({ productId, quantity, subtotal, selectedOptions }) =>
      [quantity, productId, subtotal, optionNames(selectedOptions)].join(" ").trim(),
    ),
  );

async function openTable(colas: number) {
  const page = await openTillPage(backEnd);
  const [{ notifStore }, changes, cancel, discount, move] = await Promise.all([
    import("@/core/notify/notifStore"),
    import("@/kitchen/table/tableChanges"),
    import("@/tables/server/cancelLine"),
    import("@/tables/server/discountLine"),
    import("@/tables/server/moveLine"),
  ]);

  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [{ ...COLA, quantity: colas }, BURGER]);
  await page.send(() => true);
  notifStore.setState({ notifs: [] });
  const [order] = orders();
  const call = demoClient(backEnd, "claire", "terrace");
  const atServer = (productId: string) => order?.items.find((line) => line.productId === productId)?.id;

  return {
    ...page,
    ...changes,
    ...cancel,
    ...discount,
    ...move,
    cola: () => page.lineOf("Cola"),
    burger: () => page.lineOf("Burger"),
    shown: () => page.session()?.items.map(({ quantity, menuItemId, price }) => `${quantity} ${menuItemId} ${price}`),
    isToldOfColleague: () =>
      notifStore.getState().notifs.some(({ message }) => message.includes("un collègue l’a modifié entre-temps")),
    /** What the colleague does, on what is the order at that moment. */
    colleague: async (method: string, path: string, body: object) =>
      expect((await call(method, `/api/orders/${order?.id}/${path}`, body)).status).toBe(200),
    atServer,
  };
}

type Table = Awaited<ReturnType<typeof openTable>>;

interface Case {
  what: string;
  colas: number;
  /** Waits on the table, maybe for minutes, until it is sent. */
  staged?: (table: Table) => void;
  colleague: (table: Table) => Promise<void>;
  act: (table: Table) => Promise<unknown>;
  /** On the bill and on the table, once the second of them was sent back to look. */
  stays: string[];
  /** After they have looked, and want it all the same. */
  again: string[];
}

const BURGER_LINE = "1 burger-comptoir 16.5 Saignant";
const takeOneOff = {
  staged: (table: Table) => table.stageCancel("Cola", "Erreur de saisie"),
  act: (table: Table) => table.sendModifications(),
};
const cases: Case[] = [
  {
    what: "both take one of three off",
    colas: 3,
    ...takeOneOff,
    colleague: (table) =>
      table.colleague("POST", `items/${table.atServer("cola")}/cancel`, { quantity: 1, reason: "Erreur de saisie" }),
    stays: ["2 cola 8.4", BURGER_LINE],
    again: ["1 cola 4.2", BURGER_LINE],
  },
  {
    what: "the colleague has rung the dish up anew, one less",
    colas: 3,
    ...takeOneOff,
    colleague: (table) =>
      table.colleague("PATCH", "items", {
        remove: [table.atServer("cola")],
        add: [{ productId: "cola", quantity: 2 }],
      }),
    stays: [BURGER_LINE, "2 cola 8.4"],
    again: [BURGER_LINE, "1 cola 4.2"],
  },
  {
    what: "one more is ordered while all of them go to another table",
    colas: 2,
    act: (table) => table.transferTableLine(TABLE, table.cola(), table.cola().quantity, "table-6", "6"),
    colleague: (table) =>
      table.colleague("PATCH", "full-edit", {
        items: [
          { productId: "cola", quantity: 3 },
          { productId: "burger-comptoir", quantity: 1, selectedOptions: [{ id: "saignant" }] },
        ],
      }),
    stays: ["3 cola 12.6", BURGER_LINE],
    again: [BURGER_LINE, "3 cola 12.6"],
  },
  {
    what: "a discount for a dish that is on the house by now",
    colas: 2,
    act: (table) => table.discountTableLine(TABLE, table.cola(), HALF),
    colleague: (table) =>
      table.colleague("PATCH", `items/${table.atServer("cola")}/discount`, { discount: ON_THE_HOUSE }),
    stays: ["2 cola 0", BURGER_LINE],
    again: ["2 cola 4.2", BURGER_LINE],
  },
  {
    what: "other options for a dish that has a discount by now",
    colas: 1,
    staged: (table) => table.stageLineOptions(TABLE, table.burger(), [{ id: "bleu", name: "Bleu", price: 0 }], 16.5),
    act: (table) => table.sendModifications(),
    colleague: (table) =>
      table.colleague("PATCH", `items/${table.atServer("burger-comptoir")}/discount`, { discount: HALF }),
    stays: ["1 cola 4.2", "1 burger-comptoir 8.25 Saignant"],
    again: ["1 cola 4.2", "1 burger-comptoir 8.25 Bleu"],
  },
];

it.each(cases)(
  "sends the second of two people back to look: $what",
  async ({ colas, staged, colleague, act, stays, again }) => {
    const table = await openTable(colas);
    staged?.(table);
    await colleague(table);
    await act(table);
    expect(billed()).toEqual(stays);
    expect(table.isToldOfColleague()).toBe(true);
    const total = (lines: readonly string[]) => lines.reduce((sum, line) => sum + Number(line.split(" ")[2]), 0);
    expect(await table.left()).toBeCloseTo(total(stays));

    // The options that were chosen wait still; a dish that was to go must be chosen again.
    if (table.countPendingModifications(table.session()?.items ?? []) === 0) staged?.(table);
    await act(table);
    expect(billed()).toEqual(again);
  },
);

it("does not take the twin of a dish that a colleague has cancelled already", async () => {
  const table = await openTable(2);
  await table.discountTableLine(TABLE, table.cola(), ON_THE_HOUSE, 1);
  table.stageCancel("Cola", "Erreur de saisie");
  await table.colleague("POST", `items/${table.cola().backendLineId}/cancel`, {
    quantity: 1,
    reason: "Erreur de saisie",
  });
  await table.sendModifications();
  expect(billed()).toEqual(["1 cola 0", BURGER_LINE]);
  expect(table.shown()).toEqual(["1 cola 0", "1 burger-comptoir 16.5"]);
});

it("takes the money for both colas that are left, when a cancellation still waited at the payment", async () => {
  const table = await openTable(3);
  table.stageCancel("Cola", "Erreur de saisie");
  await table.colleague("POST", `items/${table.atServer("cola")}/cancel`, { quantity: 1, reason: "Erreur de saisie" });
  expect(await table.payUnits(TABLE, () => true, "COUNTER")).toEqual({ outcome: "closed", amount: 24.9 });
  expect([billed(), orders().map(({ paymentStatus }) => paymentStatus)]).toEqual([
    ["2 cola 8.4", BURGER_LINE],
    ["SUCCEEDED"],
  ]);
});

it("follows a waiter who was faster", async () => {
  const page = await openTillPage(backEnd);
  const { reconcileTableBills } = await import("@/tables/sync/reconcileBills");
  const waiter = demoClient(backEnd, "claire", "phone");
  const { bill } = (await waiter("POST", "/api/waiter/bills", { tableName: "5", tableId: TABLE, covers: 2 })).body.data;
  const { order } = (
    await waiter("POST", `/api/waiter/bills/${bill.id}/orders`, {
      idempotencyKey: "one",
      items: [{ productId: "cola", quantity: 3 }],
    })
  ).body;

  page.store().openSession(TABLE, 2);
  await vi.waitFor(async () => {
    await reconcileTableBills();
    expect(page.session()?.items).toHaveLength(1);
  });
  page.stageCancel("Cola", "Erreur de saisie");
  await waiter("POST", `/api/waiter/bills/${bill.id}/orders/${order.id}/items/${order.items[0].id}/cancel`, {
    quantity: 1,
  });
  await page.sendModifications();
  expect(billed()).toEqual(["2 cola 8.4"]);
  await vi.waitFor(() => expect(page.lineOf("Cola")).toMatchObject({ quantity: 2, pendingCancel: null }));
});
