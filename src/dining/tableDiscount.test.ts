import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { LineDiscount } from "@/core/orders/order";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/** A discount on a whole table, and its orders, which a colleague may discount too. */

let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
/** The order whose payment the server cannot book. */
let broken = "";
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url, body }) => {
        if (broken && url === "/api/payments/counter/confirm" && JSON.stringify(body).includes(broken))
          throw Object.assign(new Error("no"), { statusCode: 400 });
      });
    },
  });
});
beforeEach(() => {
  localStorage.clear();
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const orders = () =>
  kinds(backEnd.context.store)
    .orders.list(COMPTOIR.id)
    .filter(({ id }) => isNew(id));
const dish = (menuItemId: string, name: string, price: number) => ({ menuItemId, name, price, quantity: 1 });

async function soupAndSalmon() {
  const page = await openTillPage(backEnd);
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [dish("soupe-oignon", "Soupe", 8.9), dish("saumon", "Saumon", 21.9)]);
  await page.send(() => true);
  return page;
}

/** A colleague edits the order at another till. */
async function giveHalfElsewhere() {
  const [order] = orders();
  const items = order?.items.map(({ productId, quantity }) => ({ productId, quantity }));
  const { status } = await demoClient(backEnd, "claire", "terrace")("PATCH", `/api/orders/${order?.id}/full-edit`, {
    items,
    discount: { type: "percent", value: 50 },
  });

  expect(status).toBe(200);
}

it("leaves an order the larger discount that a colleague gave it at another till", async () => {
  const page = await soupAndSalmon();
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  expect(await page.left()).toBe(27.72);
  await giveHalfElsewhere();
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);
  expect(await page.left()).toBe(19.18);
  page.store().setSessionDiscount(TABLE, null);
  expect(await page.left()).toBe(19.6);
  expect(await page.payAmount(19.6, "CASH")).toBe("closed");
  expect(
    orders()
      .map(({ total }) => total)
      .sort(),
  ).toEqual([15.4, 4.2]);
});

it("asks for the whole bill again once its discount was taken back, and notes each change of it once", async () => {
  const page = await soupAndSalmon();

  for (const [discount, left] of [
    [10, 27.72],
    [10, 27.72],
    [20, 24.64],
    [0, 30.8],
    [0, 30.8],
  ]) {
    page.store().setSessionDiscount(TABLE, discount ? { type: "percent", value: discount } : null);
    expect(await page.left()).toBe(left);
    await page.left();
  }

  const told = kinds(backEnd.context.store)
    .traces.list(COMPTOIR.id)
    .filter(({ action, orderId }) => action === "DISCOUNT_APPLIED" && orderId === orders()[0]?.id);

  expect(told).toHaveLength(3);
});

it("gives an amount once, though only one of the orders could be booked at first", async () => {
  const page = await soupAndSalmon();
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);
  page.store().setSessionDiscount(TABLE, { type: "amount", value: 7 });
  expect(await page.left()).toBe(28);
  broken = orders().find(({ total }) => total < 5)?.id ?? "";
  expect(await page.payAmount(28, "CASH")).not.toBe("closed");
  broken = "";
  expect(await page.left()).toBe(0);
  expect(orders().reduce((sum, { total }) => sum + total, 0)).toBeCloseTo(28);
});

it("gives the better of a discount and the formula that it switches off, as the table goes on", async () => {
  const { formulas } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: false });
  const page = await openTillPage(backEnd);
  const { formulasStore } = await import("@/pricing/formulasStore");
  await formulasStore.getState().load();
  page.store().openSession(TABLE, 2);
  page
    .store()
    .addLinesToTable(TABLE, [
      dish("steak-enfant", "Petit steak", 8.9),
      dish("sirop-enfant", "Sirop", 2),
      dish("glace-enfant", "Glace", 3),
    ]);
  await page.send(() => true);
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  expect(await page.left()).toBe(10.9);
  // Ten percent of a steak are more than the child's menu saves.
  page.store().addLinesToTable(TABLE, [dish("entrecote", "Entrecôte", 26.5)]);
  await page.send(() => true);
  expect(await page.left()).toBe(36.36);
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 5 });
  expect(await page.left()).toBe(37.4);
  expect(await page.payAmount(37.4, "CASH")).toBe("closed");
  expect(orders().reduce((sum, { total }) => sum + total, 0)).toBeCloseTo(37.4, 9);
  formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: true });
});

it("leaves half of a child's menu to pay when its table joins another", async () => {
  const page = await openTillPage(backEnd);
  const [{ formulasStore }, { mergeTables }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("./table/actions/moveTable"),
  ]);

  await formulasStore.getState().load();
  const [child, parent] = ["table-6", TABLE];
  page.store().openSession(child, 1);
  page
    .store()
    .addLinesToTable(child, [
      dish("steak-enfant", "Petit steak", 8.9),
      dish("sirop-enfant", "Sirop", 2),
      dish("glace-enfant", "Glace", 3),
    ]);
  await page.send(() => true, child);
  page.store().setSessionDiscount(child, { type: "percent", value: 50 });
  page.store().openSession(parent, 1);
  page.store().addLinesToTable(parent, [dish("curry", "Curry", 15.9)]);
  await page.send(() => true, parent);
  expect([await page.left(child), await page.left(parent)]).toEqual([5.45, 15.9]);
  expect(await mergeTables(child, parent)).toBe(true);
  expect(await page.left(parent)).toBe(21.35);
  expect(await page.payAmount(21.35, "CASH", parent)).toBe("closed");
  expect(orders().reduce((sum, { total }) => sum + total, 0)).toBeCloseTo(21.35, 9);
});

it("gives no discount on dishes that would cost more than their formula", async () => {
  const page = await openTillPage(backEnd);
  const { formulasStore } = await import("@/pricing/formulasStore");
  const { discountDishes } = await import("./table/discountDishes");
  await formulasStore.getState().load();
  page.store().openSession(TABLE, 2);
  page
    .store()
    .addLinesToTable(TABLE, [
      dish("steak-enfant", "Petit steak", 8.9),
      dish("sirop-enfant", "Sirop", 2),
      dish("glace-enfant", "Glace", 3),
    ]);
  await page.send(() => true);
  const lines = () => page.store().sessions[TABLE]?.items ?? [];
  const give = (value: number, count: number) =>
    discountDishes(
      TABLE,
      lines()
        .slice(0, count)
        .map(({ id }) => ({ id, quantity: 1 })),
      { type: "percent", value },
    );

  expect(await give(30, 1)).toBe(true);
  expect([await page.left(), lines()[0]?.lineDiscount ?? null]).toEqual([10.9, null]);
  // Thirty percent of all three are more than the menu saves.
  await give(30, 3);
  expect(await page.left()).toBe(9.73);
  // What was too much is corrected, to less than the formula saves.
  await give(10, 3);
  expect(await page.left()).toBe(10.9);
});

it.each([
  ["a restaurant's own server", false],
  ["our back end", true],
])("tells %s of a table's discount by itself, whatever becomes of it and of the dishes", async (_, isOurs) => {
  if (isOurs) backEnd.knowAdditions();
  const page = await soupAndSalmon();
  const [{ startTellingPrices }, { goOnWithWorks }] = await Promise.all([
    import("./shared/tellPrices"),
    import("@/core/connection/openWork"),
  ]);
  const stop = startTellingPrices();
  const isAskedElsewhere = (...totals: number[]) =>
    vi.waitFor(() => expect(orders().map(({ total }) => total)).toEqual(totals), 8000);

  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  await isAskedElsewhere(27.72);
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);
  await isAskedElsewhere(27.72, 3.78);

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("discount");
  page.store().setSessionDiscount(TABLE, { type: "amount", value: 7 });
  await isAskedElsewhere(24.64, 3.78);
  backEnd.faults.dropAnswer = () => false;
  await goOnWithWorks();
  await isAskedElsewhere(24.64, 3.36);

  page.store().setSessionDiscount(TABLE, null);
  await isAskedElsewhere(30.8, 4.2);
  stop();
});

/** Only the owner may discount. They give this on the table and leave, and a waiter sends one more dish. */
async function colaAfterDiscount(discount: { type: "percent" | "amount"; value: number }) {
  const page = await soupAndSalmon();
  const [{ tellPrices }, { readTableBill }, { authStore }] = await Promise.all([
    import("./shared/tellPrices"),
    import("./settlement/service/tableBillStore"),
    import("@/core/session/authStore"),
  ]);
  const { store, sessions } = backEnd.context;
  store.saveSetting(COMPTOIR.id, "sales-rules", { discountRoles: "OWNER" });
  onTestFinished(() => void store.saveSetting(COMPTOIR.id, "sales-rules", {}));
  const owner = authStore.getState();
  page.store().setSessionDiscount(TABLE, discount);
  await tellPrices();

  const token = sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, "lea"), page.deviceId);
  authStore.setState({ token, user: owner.user && { ...owner.user, id: "lea", role: "CASHIER" } });
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);
  await tellPrices();

  return {
    ownerIsBack: () => {
      authStore.setState(owner);
      return tellPrices();
    },
    /** What whoever is at the till can have the guests pay; null where the server refuses. */
    bill: async () => (await readTableBill(TABLE))?.map(({ total }) => total) ?? null,
  };
}

it.each([
  ["once the owner is back", true],
  ["once the counter has given it", false],
])("has an owner's 10 %% on what a waiter without that right has sent, %s", async (_when, isBack) => {
  const { ownerIsBack, bill } = await colaAfterDiscount({ type: "percent", value: 10 });
  expect(orders().map(({ total }) => total)).toEqual([27.72, 4.2]);
  expect(await bill()).toBeNull();

  const discount = { type: "percent", value: 10 };
  if (isBack) await ownerIsBack();
  else await demoClient(backEnd, "claire", "counter")("PATCH", `/api/orders/${orders()[1]?.id}/discount`, { discount });
  expect(orders().map(({ total }) => total)).toEqual([27.72, 3.78]);
  expect(await bill()).toEqual([27.72, 3.78]);
});

it("lets a waiter without that right settle a table that has an amount off, whatever it has ordered since", async () => {
  const { bill } = await colaAfterDiscount({ type: "amount", value: 5 });
  expect(await bill()).toEqual([25.8, 4.2]);
});

it("has an amount off that took the place of a percentage, though it came to the same", async () => {
  const page = await soupAndSalmon();

  for (const [type, value] of [
    ["percent", 10],
    ["amount", 3.08],
  ] as const) {
    page.store().setSessionDiscount(TABLE, { type, value });
    expect(await page.left()).toBe(27.72);
    expect(orders()[0]?.discountType).toBe(type);
  }
});

const OFFERED = { type: "free", value: 0 } as const;
const WITHOUT_EFFECT = "Remise sans effet : avec la formule, le client paie le même prix.";

it("says that a beer offered out of four for three takes nothing off, and offers the next one", async () => {
  const page = await openTillPage(backEnd);
  const [{ formulasStore }, { catalogIndexes }, { discountDishes }, { notifStore }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("@/pricing/catalogIndexes"),
    import("./table/discountDishes"),
    import("@/core/notify/notifStore"),
  ]);

  catalogIndexes.setState({ categoryIndex: new Map([["blonde", ["bieres"]]]) });
  await formulasStore.getState().load();
  page.store().openSession(TABLE, 4);
  page.store().addLinesToTable(TABLE, [{ ...dish("blonde", "Blonde", 4), quantity: 4 }, dish("curry", "Curry", 15.9)]);
  await page.send(() => true);
  expect(await page.left()).toBe(27.9);

  const give = async (names: readonly string[], discount: LineDiscount | null) => {
    notifStore.setState({ notifs: [] });
    const lines = page.store().sessions[TABLE]?.items ?? [];
    const chosen = names.flatMap((name) => lines.find((line) => line.name === name && !line.lineDiscount) ?? []);
    expect(
      await discountDishes(
        TABLE,
        chosen.map(({ id }) => ({ id, quantity: 1 })),
        discount,
      ),
    ).toBe(true);
    return [await page.left(), notifStore.getState().notifs.map(({ message }) => message)];
  };

  expect(await give(["Blonde", "Curry"], OFFERED)).toEqual([12, [WITHOUT_EFFECT]]);
  expect(await give(["Blonde"], OFFERED)).toEqual([8, []]);
});

const TENTH = { type: "percent", value: 10 } as const;

it.each([
  ["four that were offered, on their line", OFFERED, true, 12.6],
  ["four that were offered, among the table's dishes", OFFERED, false, 12.6],
  ["four at ten percent off, on their line", TENTH, true, 12.6],
  ["four at ten percent off, among the table's dishes", TENTH, false, 11.34],
])("offers one drink of %s", async (_, before, isOfLine, left) => {
  const page = await openTillPage(backEnd);
  const { discountDishes } = await import("./table/discountDishes");
  page.store().openSession(TABLE, 4);
  page.store().addLinesToTable(TABLE, [{ ...dish("cola", "Cola", 4.2), quantity: 4 }]);
  await page.send(() => true);
  const { id } = page.lineOf("Cola");
  await discountDishes(TABLE, [{ id, quantity: 4 }], before);
  expect(await discountDishes(TABLE, [{ id, quantity: 1 }], OFFERED, isOfLine)).toBe(true);
  expect(await page.left()).toBe(left);
  expect(orders()[0]?.total).toBe(left);
});

it("charges what the table showed, also where its guests pay later", async () => {
  const { formulas } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: false });
  onTestFinished(() => void formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: true }));
  const page = await openTillPage(backEnd);
  const [{ formulasStore }, { deferTableAsUnpaid }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("./table/actions/closeTable"),
  ]);

  await formulasStore.getState().load();
  page.store().openSession(TABLE, 2);
  page
    .store()
    .addLinesToTable(TABLE, [
      dish("steak-enfant", "Petit steak", 8.9),
      dish("sirop-enfant", "Sirop", 2),
      dish("glace-enfant", "Glace", 3),
    ]);
  await page.send(() => true);
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  expect(await page.left()).toBe(10.9);
  expect(await deferTableAsUnpaid(TABLE, { reason: "Paiera plus tard", customerName: "Ana" }, "")).toBe(true);
  expect(orders().map(({ total }) => total)).toEqual([10.9]);
});

it("takes nothing more off for what was paid when other guests join the table", async () => {
  const page = await openTillPage(backEnd);
  page.store().openSession(TABLE, 2);
  page.store().openSession("table-6", 2);

  for (const [tableId, line] of [
    [TABLE, dish("saumon", "Saumon", 21.9)],
    [TABLE, dish("soupe-oignon", "Soupe", 8.9)],
    ["table-6", dish("cola", "Cola", 4.2)],
  ] as const) {
    page.store().addLinesToTable(tableId, [line]);
    await page.send(() => true, tableId);
  }

  const [salmon] = page.session()?.orders ?? [];
  page.store().markOrderPaid(salmon?.id ?? "");
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  const { mergeTables } = await import("./table/actions/moveTable");
  expect(await mergeTables("table-6", TABLE)).toBe(true);
  expect(page.session()?.discount).toEqual({ type: "amount", value: 0.89 });
});
