import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { formatMoney } from "@/i18n";
import { wholeRest } from "@/tables/rules/lines";
import type { PaymentLeg } from "@/tables/store/tableData";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, type PaymentRecord } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/** Guests who pay a part at their table, and the rest at the counter of a restaurant with a server of its own. */

const OTHER = "table-6";
const COUNTER = "counter-till";
const dish = (menuItemId: string, name: string, price: number, quantity = 1) => ({ menuItemId, name, price, quantity });
const SOUPS = dish("soupe-oignon", "Soupe", 8.9, 2);
const COFFEE = dish("expresso", "Expresso", 2.2);

let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
/** The status with which the server refuses a call; 0 when it does not even arrive. */
let refusalOf: (call: string) => number | undefined | Promise<undefined> = () => undefined;

beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ method, url, raw }) => {
        const statusCode = await refusalOf(`${method} ${url}`);
        if (statusCode === undefined) return;
        if (statusCode === 0) raw.socket.destroy();
        throw Object.assign(new Error("no"), { statusCode: statusCode || 400 });
      });
    },
  });
});
beforeEach(() => {
  localStorage.clear();
  refusalOf = () => undefined;
  backEnd.faults.dropAnswer = () => false;
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const data = () => kinds(backEnd.context.store);
const sumOf = (isWanted: (leg: PaymentRecord) => boolean) =>
  round2(
    data()
      .payments.list(COMPTOIR.id)
      .reduce((sum, leg) => (!isNew(leg.orderId) || !isWanted(leg) ? sum : sum + leg.amount), 0),
  );
const drawerOf = (till: string) => sumOf(({ method, deviceId }) => method === "CASH" && deviceId === till);
const taken = (method: string) => sumOf((leg) => leg.kind === "SALE" && leg.method === method);
const advances = (kind: string) => sumOf((leg) => leg.kind === kind);

/** What the counter asks for an order. */
async function askedAtCounter(orderId: string): Promise<number> {
  const { body } = await demoClient(backEnd)("GET", `/api/admin/cash/deposits?orderIds=${orderId}`);
  const { total, tip } = data().orders.get(COMPTOIR.id, orderId);
  return round2(total + tip - Number(body.balances[orderId] ?? 0));
}

async function payAtCounter(orderId: string, paymentMethod: string, ...payments: PaymentLeg[]) {
  const call = demoClient(backEnd);
  await call("POST", "/api/payments/counter", { orderId });
  await call("POST", "/api/payments/counter/confirm", {
    orderId,
    paymentMethod,
    deviceId: COUNTER,
    ...(payments.length > 0 ? { paymentDetails: { payments } } : {}),
  });
}

/** Each list of dishes is an order of its own. */
async function tableWith(...sends: Array<Array<ReturnType<typeof dish>>>) {
  const page = await openTillPage(backEnd);
  page.store().openSession(TABLE, 2);

  for (const dishes of sends) {
    page.store().addLinesToTable(TABLE, dishes);
    await page.send(() => true);
  }

  const [{ transferTableLine }, { goOnWithAll }, { startTableStatusSync }, { notifStore }] = await Promise.all([
    import("@/tables/server/moveLine"),
    import("@/core/connection/networkRecovery"),
    import("@/tables/sync/tableStatusSync"),
    import("@/core/notify/notifStore"),
  ]);

  onTestFinished(startTableStatusSync());
  const orderIds = page.session()?.orders.map(({ id }) => id) ?? [];

  return {
    ...page,
    transferTableLine,
    reconnect: goOnWithAll,
    orderIds,
    first: orderIds[0] ?? "",
    /** The server announces a change of this order. */
    hearOf: async (orderId: string) => {
      const { fetchOrder } = await import("@/core/orders/service/orderService");
      const order = await fetchOrder(orderId);
      const { ordersStore } = await import("@/orders/ordersStore");
      ordersStore.getState().onOrderUpdated(order);
      await (await import("@/tables/sync/followOrders")).onTableOrderChanged(order);
    },
    /** What is said until somebody has read it. */
    told: () => notifStore.getState().notifs.flatMap(({ about, message }) => (about ? [message] : [])),
  };
}

type Page = Awaited<ReturnType<typeof tableWith>>;

async function serveDeals(): Promise<void> {
  const [{ formulasStore }, { catalogIndexes }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("@/pricing/catalogIndexes"),
  ]);

  catalogIndexes.setState({ categoryIndex: new Map([["blonde", ["bieres"]]]) });
  await formulasStore.getState().load();
}

it.each(["CASH", "COUNTER"])("asks at the counter for what the table has not paid in cash, by %s", async (method) => {
  const page = await tableWith([SOUPS]);
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(8.9));
  await payAtCounter(page.first, method);
  // It hears of the payment with the next bill, or at once from the server.
  await page.left();
  expect([page.session(), page.told()]).toEqual([undefined, []]);
  expect([drawerOf(page.deviceId), drawerOf(COUNTER)]).toEqual([8.9, method === "CASH" ? 8.9 : 0]);
  expect([taken("CASH"), taken("COUNTER")]).toEqual(method === "CASH" ? [17.8, 0] : [8.9, 8.9]);
});

it("asks nobody less at the counter because another guest gave a tip at the table", async () => {
  const page = await tableWith([SOUPS]);
  page.store().setSessionTip(TABLE, 5);
  expect(await page.pay(["Soupe"], "CASH", 13.9)).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(8.9));
  await payAtCounter(page.first, "CASH");
  await page.left();
  expect([page.session(), page.told()]).toEqual([undefined, []]);
  expect([drawerOf(page.deviceId), drawerOf(COUNTER)]).toEqual([13.9, 8.9]);
  expect(data().orders.get(COMPTOIR.id, page.first).tip).toBe(5);
});

it("leaves each order what nobody has paid of its dishes, and the rest of the table to its last guest", async () => {
  const page = await tableWith([SOUPS], [dish("saumon", "Saumon", 21.9), COFFEE]);
  const [first = "", second = ""] = page.orderIds;
  expect(await page.pay(["Expresso"], "CASH", 2.2)).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(second)).toBe(21.9));
  expect(await askedAtCounter(first)).toBe(17.8);
  await payAtCounter(second, "CASH");
  expect(await page.left()).toBe(17.8);
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("closed");
  expect([drawerOf(page.deviceId), drawerOf(COUNTER), taken("COUNTER")]).toEqual([11.1, 21.9, 8.9]);
});

it("asks each of the others for their own dish when the counter was paid an order of which one had paid a dish", async () => {
  const page = await tableWith([SOUPS], [dish("saumon", "Saumon", 21.9), dish("burger-comptoir", "Burger", 16.5)]);
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("part");
  expect(await page.payAmount(10, "CASH")).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(18.9));
  await payAtCounter(page.first, "CASH");
  const salmon = ({ itemId }: { itemId: string }) => itemId === page.lineOf("Saumon").id;
  expect(await page.payUnits(TABLE, salmon, "CASH")).toEqual({ outcome: "part", amount: 21.9 });
  expect(await page.left()).toBe(6.5);
});

it.each(["CASH", "COUNTER"] as const)("pays each dish what it costs in its deal, by %s", async (method) => {
  const page = await tableWith([SOUPS]);
  // Four beers cost what three do.
  await serveDeals();
  page.store().addLinesToTable(TABLE, [dish("blonde", "Blonde", 4, 4)]);
  await page.send(() => true);
  const beers = page.session()?.orders.at(-1)?.id ?? "";
  expect(await page.pay(["Blonde", "Soupe"], method, 11.9)).toBe("part");

  if (method === "CASH") {
    await vi.waitFor(async () => expect(await askedAtCounter(beers)).toBe(9));
    expect(await askedAtCounter(page.first)).toBe(8.9);
    await payAtCounter(beers, "CASH");
  } else await payAtCounter(beers, "MIXED", { method, amount: 3 }, { method: "CASH", amount: 9 });

  expect(await page.left()).toBe(8.9);
});

it("names every payment of an order that was paid in several ways, though cash stood on it", async () => {
  const page = await tableWith([SOUPS]);
  expect(await page.payAmount(5, "CASH")).toBe("part");
  expect(await page.payAmount(5, "COUNTER")).toBe("part");
  expect(await page.payAmount(7.8, "CASH")).toBe("closed");
  expect([taken("CASH"), taken("COUNTER"), drawerOf(page.deviceId), advances("DEPOSIT")]).toEqual([12.8, 5, 12.8, 0]);
});

it("lets a cashier who may give no money back take cash, a card and cash for one order", async () => {
  const page = await tableWith([SOUPS]);
  refusalOf = (write) => (write.endsWith("/refund") ? 403 : undefined);
  expect(await page.payAmount(5, "CASH")).toBe("part");
  expect(await page.payAmount(5, "COUNTER")).toBe("part");
  let isLost = false;
  backEnd.faults.dropAnswer = ({ method, url }) => !isLost && method === "POST" && (isLost = url.endsWith("/deposits"));
  await page.payAmount(7.8, "CASH");
  await page.reconnect();
  await vi.waitFor(() => expect(page.session()).toBeUndefined());
  expect([taken("CASH"), taken("COUNTER"), drawerOf(page.deviceId), advances("DEPOSIT")]).toEqual([12.8, 5, 12.8, 0]);
});

it("asks a guest at the counter for their own order to the cent when a friend has paid another one in cash", async () => {
  const page = await tableWith([dish("saumon", "Saumon", 21.9)], [SOUPS]);
  expect(await page.pay(["Saumon"], "CASH", 21.9)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(21.89));
  const soups = page.orderIds[1] ?? "";
  expect(await askedAtCounter(soups)).toBe(17.8);
  await payAtCounter(soups, "COUNTER");
  expect([await page.left(), page.told()]).toEqual([0, []]);
  expect(await page.payAmount(0, "CASH")).toBe("closed");
  expect([taken("CASH"), taken("COUNTER"), drawerOf(page.deviceId), drawerOf(COUNTER)]).toEqual([21.9, 17.8, 21.9, 0]);
});

it.each(["cancelled", "moved"])("lets them have a dish %s when a friend has paid another one in cash", async (act) => {
  const page = await tableWith([dish("saumon", "Saumon", 21.9)], [COFFEE]);
  refusalOf = (write) => (write.endsWith("/refund") ? 403 : undefined);
  expect(await page.pay(["Saumon"], "CASH", 21.9)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(21.89));
  await page.reconnect();
  const coffee = page.lineOf("Expresso");
  if (act === "cancelled") page.stageCancel("Expresso", "Erreur");
  expect(
    await (act === "cancelled" ? page.sendModifications() : page.transferTableLine(TABLE, coffee, 1, OTHER, "6")),
  ).toBeTruthy();
  expect(await page.payAmount(0, "CASH")).toBe("closed");
  expect([taken("CASH"), drawerOf(page.deviceId), advances("DEPOSIT")]).toEqual([21.9, 21.9, 0]);
});

it.each([
  {
    act: "cancelled",
    end: async (page: Awaited<ReturnType<typeof tableWith>>) => (
      page.stageCancel("Expresso", "Erreur"),
      page.sendModifications()
    ),
  },
  {
    act: "moved",
    end: async (page: Awaited<ReturnType<typeof tableWith>>) =>
      page.transferTableLine(TABLE, page.lineOf("Expresso"), 1, OTHER, "6"),
  },
])("keeps the cash on another order when the dish under it is $act", async ({ end }) => {
  const page = await tableWith([COFFEE]);
  // More than the coffee can hold.
  page.store().addLinesToTable(TABLE, [SOUPS]);
  expect(await page.payAmount(5, "CASH")).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(2.19));
  await page.send(() => true);
  expect(await end(page)).toBeTruthy();
  await page.reconnect();
  const soups = page.session()?.orders.at(-1)?.id ?? "";
  await vi.waitFor(async () => expect(await askedAtCounter(soups)).toBe(12.8));
  expect(await page.left()).toBe(12.8);
  expect(drawerOf(page.deviceId)).toBe(5);
});

it("tells the counter of cash that was taken while the server was away, once", async () => {
  const page = await tableWith([SOUPS]);
  refusalOf = (write) => (write.includes("/cash/") ? 0 : undefined);
  expect(await page.payAmount(5, "CASH")).toBe("part");
  await new Promise((resolve) => setTimeout(resolve, 500));
  refusalOf = () => undefined;
  let isLost = false;
  backEnd.faults.dropAnswer = ({ method, url }) => !isLost && method === "POST" && (isLost = url.endsWith("/deposits"));
  await page.reconnect();
  await page.reconnect();
  await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(12.8));
  expect(await page.left()).toBe(12.8);
  expect(drawerOf(page.deviceId)).toBe(5);
});

it.each([
  ["takes deposits", undefined],
  ["takes none", 403],
])("ends a table by card though cash given before has not reached a server that %s", async (_what, refusal) => {
  const page = await tableWith([SOUPS]);
  let isCut = false;

  refusalOf = (call) => {
    isCut ||= call === "POST /api/admin/cash/deposits";
    return isCut ? 0 : undefined;
  };

  expect(await page.payAmount(5, "CASH")).toBe("part");
  await vi.waitFor(() => expect(isCut).toBe(true));
  await new Promise((resolve) => setTimeout(resolve, 200));
  refusalOf = (call) => (call === "POST /api/admin/cash/deposits" ? refusal : undefined);
  if (refusal) await page.reconnect();
  expect(await page.payAmount(12.8, "COUNTER")).toBe("closed");
  expect([drawerOf(page.deviceId), taken("CASH"), taken("COUNTER"), advances("DEPOSIT")]).toEqual([5, 5, 12.8, 0]);
});

it("has the cash in its drawer's figures at a server that takes no deposit for a table", async () => {
  const page = await tableWith([SOUPS]);
  refusalOf = (write) => (write === "POST /api/admin/cash/deposits" ? 403 : undefined);
  expect(await page.payAmount(5, "CASH")).toBe("part");
  await vi.waitFor(() => expect(advances("TABLE_PARTIAL")).toBe(5));
  await page.reconnect();
  expect(await page.payAmount(3, "CASH")).toBe("part");
  await vi.waitFor(() => expect(advances("TABLE_PARTIAL")).toBe(8));
  expect(await page.payAmount(9.8, "COUNTER")).toBe("closed");
  expect([drawerOf(page.deviceId), taken("CASH"), taken("COUNTER")]).toEqual([8, 8, 9.8]);
});

it("has cash in its drawer's figures once when the server refuses the deposit of a part of it", async () => {
  const page = await tableWith([SOUPS], [dish("saumon", "Saumon", 21.9)]);
  let deposits = 0;
  refusalOf = (write) => (write === "POST /api/admin/cash/deposits" && ++deposits === 2 ? 403 : undefined);
  expect(await page.payAmount(30, "CASH")).toBe("part");
  await vi.waitFor(() => expect(advances("TABLE_PARTIAL")).toBeGreaterThan(0));
  expect(drawerOf(page.deviceId)).toBe(30);
  // Somebody who may take deposits is at the till now.
  const later = await openTillPage(backEnd);
  await (await import("@/core/connection/networkRecovery")).goOnWithAll();
  expect([await later.left(), drawerOf(page.deviceId)]).toEqual([9.7, 30]);
  expect(await later.payAmount(9.7, "CASH")).toBe("closed");
  expect([drawerOf(page.deviceId), taken("CASH")]).toEqual([39.7, 39.7]);
});

it("says at once what guests get back who had paid by card what the counter took too", async () => {
  const page = await tableWith([SOUPS], [COFFEE]);
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(page.first, "CASH");
  // It pays for the coffee, and more.
  expect(await page.left()).toBe(-6.7);
  expect(page.told()).toEqual([
    expect.stringMatching(
      /^Table 5 : payée aussi sur une autre caisse\. Rends 6,70\s€ \(depuis le TPE externe\) aux clients\.$/,
    ),
  ]);
  expect(await page.payAmount(0, "CASH")).toBe("closed");
  expect(page.told()).toEqual([]);
});

it("has all that was paid here go back when the counter takes the whole table while its last guest is paying", async () => {
  const page = await tableWith([SOUPS]);
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  const legs = [{ method: "COUNTER", amount: 8.9 }] as const;
  page.store().noteGuestPart(TABLE, { units: {}, legs: [...legs], payer: null, redeem: null });
  await payAtCounter(page.first, "CASH");
  expect(await page.left()).toBe(-17.8);
  expect(page.told()).toEqual([
    expect.stringMatching(
      /^Table 5 : payée aussi sur une autre caisse\. Rends 17,80\s€ \(depuis le TPE externe\) aux clients\.$/,
    ),
  ]);
});

it.each([
  ["CASH", /^Table 5 : si un collègue vient de l’encaisser aussi, rends 4,40\s€ aux clients\.$/],
  ["COUNTER", /^Table 5 : payée aussi sur une autre caisse\. Rends 4,40\s€ aux clients\.$/],
])("says what goes back when the counter collects an order while the table is being booked: %s", async (way, told) => {
  const page = await tableWith([SOUPS], [COFFEE], [COFFEE]);
  const [, ...coffees] = page.orderIds;

  refusalOf = async (call) => {
    if (!call.endsWith("/counter/confirm")) return;
    refusalOf = () => undefined;
    for (const coffee of coffees) await payAtCounter(coffee, way);
  };

  expect(await page.payAmount(22.2, "CASH")).toBe("closed");
  expect(page.told()).toEqual([expect.stringMatching(told)]);
});

it.each<{ ways: string; paid: [string, ...PaymentLeg[]] }>([
  { ways: "cash and terminal", paid: ["MIXED", { method: "COUNTER", amount: 8.9 }, { method: "CASH", amount: 8.9 }] },
  { ways: "terminal alone", paid: ["COUNTER"] },
])("has nobody give back a card part that the counter may have counted: $ways", async ({ paid }) => {
  const page = await tableWith([SOUPS], [COFFEE]);
  const [soups = "", coffee = ""] = page.orderIds;
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(soups, ...paid);
  await page.left();
  const ifNotCounted = / aux clients si cet argent n’y a pas été compté\.$/;
  expect(page.told()).toEqual([expect.stringMatching(ifNotCounted)]);
  // It is still in doubt when the coffee is paid in one way.
  await payAtCounter(coffee, "CASH");
  await page.left();
  expect(page.session()).toBeUndefined();
  expect(page.told()).toEqual([expect.stringMatching(ifNotCounted)]);
});

const tillPaysRest = (page: Page) => page.pay(["Expresso"], "CASH", 2.2);
const counterPaysRest = (_page: Page, coffee: string) => payAtCounter(coffee, "CASH");
it.each([
  { isNoted: false, end: "at the table", pay: tillPaysRest },
  { isNoted: true, end: "at the table", pay: tillPaysRest },
  { isNoted: true, end: "at the counter", pay: counterPaysRest },
])("asks for it until somebody has noted it, also once the rest is paid $end: noted $isNoted", async (guests) => {
  const page = await tableWith([SOUPS], [COFFEE]);
  const { notifStore } = await import("@/core/notify/notifStore");
  const [soups = "", coffee = ""] = page.orderIds;
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(soups, "MIXED", { method: "COUNTER", amount: 8.9 }, { method: "CASH", amount: 8.9 });
  await page.left();
  const [told] = notifStore.getState().notifs.filter(({ about }) => about);
  if (guests.isNoted) notifStore.getState().removeNotif(told?.id ?? "");
  await guests.pay(page, coffee);
  await page.left();
  expect([page.session(), page.told()]).toEqual([undefined, guests.isNoted ? [] : [told?.message]]);
});

it("still has nobody give it back once its guests have joined another table", async () => {
  const page = await tableWith([SOUPS], [COFFEE]);
  const [soups = "", coffee = ""] = page.orderIds;
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(soups, "MIXED", { method: "COUNTER", amount: 8.9 }, { method: "CASH", amount: 8.9 });
  await page.left();
  page.store().openSession(OTHER, 2);
  expect(page.store().mergeSessions(TABLE, OTHER)).toBe(true);
  await payAtCounter(coffee, "CASH");
  await page.left(OTHER);
  expect(page.told().at(-1)).toMatch(/ aux clients si cet argent n’y a pas été compté\.$/);
});

it("asks the next guests for all that they have, though those before them had paid twice", async () => {
  const page = await tableWith([SOUPS], [COFFEE]);
  const [soups = "", coffee = ""] = page.orderIds;
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(soups, "CASH");
  await page.left();
  // Nobody gives it any more.
  page.store().setSessionTip(TABLE, 5);
  await payAtCounter(coffee, "CASH");
  await page.left();
  expect(page.session()).toBeUndefined();
  const toReturn = [expect.stringMatching(/Rends 8,90\s€ \(depuis le TPE externe\) aux clients\.$/)];
  expect(page.told()).toEqual(toReturn);
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [SOUPS]);
  await page.send(() => true);
  expect(await page.left()).toBe(17.8);
  expect(await page.payAmount(17.8, "CASH")).toBe("closed");
  expect(page.told()).toEqual(toReturn);
});

it.each<{ act: string; others?: Array<typeof COFFEE>; begin: (page: Page) => unknown }>([
  { act: "a dish is still to be sent", begin: (page) => page.store().addLinesToTable(TABLE, [COFFEE]) },
  {
    act: "a guest is paying",
    begin: (page) =>
      page
        .store()
        .noteGuestPart(TABLE, { units: {}, legs: [{ method: "CASH", amount: 5 }], payer: null, redeem: null }),
  },
  {
    act: "an order was paid here only",
    others: [COFFEE],
    begin: (page) => page.pay(["Expresso"], "COUNTER", 2.2),
  },
])("keeps a table that the counter has paid while $act", async ({ others, begin }) => {
  const page = await tableWith([SOUPS], ...(others ? [others] : []));
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await begin(page);
  await payAtCounter(page.first, "CASH");
  await page.left();
  expect(page.session()?.payments[0]).toMatchObject({ legs: [{ amount: 8.9 }] });
});

it("says what was cancelled or changed at a table, and was paid at the counter before it was sent", async () => {
  const page = await tableWith([SOUPS, dish("burger-comptoir", "Burger", 16.5)]);
  page.stageCancel("Soupe", "Erreur");
  const { stageLineOptions } = await import("@/kitchen/table/tableChanges");
  stageLineOptions(TABLE, page.lineOf("Burger"), [{ id: "bleu", name: "Bleu", price: 0 }], 16.5);
  await payAtCounter(page.first, "CASH");
  await page.left();
  expect(page.session()).toBeUndefined();
  expect(page.told()).toEqual([expect.stringContaining("(1 × Soupe annulé, Burger modifié)")]);
});

it("takes a discount off what is left of a dish, and nothing off what a friend has paid of it", async () => {
  const page = await tableWith([SOUPS]);
  const { discountTableLine } = await import("@/tables/server/discountLine");
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("part");
  expect(await discountTableLine(TABLE, page.lineOf("Soupe"), { type: "percent", value: 50 }, 1)).toBe(true);
  expect(await page.left()).toBe(4.45);
  expect(data().orders.get(COMPTOIR.id, page.first).total).toBe(13.35);
});

it("asks a friend at the counter for no more because somebody gave a cash tip for another order too", async () => {
  const page = await tableWith([SOUPS], [dish("saumon", "Saumon", 21.9), dish("burger-comptoir", "Burger", 16.5)]);
  page.store().setSessionTip(TABLE, 5);
  expect(await page.pay(["Soupe"], "CASH", 13.9)).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(8.9));
  expect(await askedAtCounter(page.orderIds[1] ?? "")).toBe(38.4);
});

it("lets a waiter who may give no money back end a table whose last unpaid dish was cancelled", async () => {
  const page = await tableWith([dish("soupe-oignon", "Soupe", 8.9), COFFEE]);
  refusalOf = (write) => (write.endsWith("/refund") ? 403 : undefined);
  expect(await page.pay(["Expresso"], "CASH", 2.2)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(2.2));
  page.stageCancel("Soupe", "Erreur");
  expect(await page.sendModifications()).toBeTruthy();
  expect(await page.left()).toBe(0);
  expect(await page.payAmount(0, "CASH")).toBe("closed");
  expect([taken("CASH"), drawerOf(page.deviceId), advances("DEPOSIT")]).toEqual([2.2, 2.2, 0]);
});

it("frees a table by itself whose guests have all paid, some of them at the counter", async () => {
  const page = await tableWith([dish("saumon", "Saumon", 21.9)], [SOUPS]);
  expect(await page.pay(["Saumon"], "CASH", 21.9)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(21.89));
  await payAtCounter(page.orderIds[1] ?? "", "COUNTER");
  await page.left();
  await page.reconnect();
  await vi.waitFor(() => expect(page.session()).toBeUndefined());
  expect([taken("CASH"), taken("COUNTER"), drawerOf(page.deviceId), drawerOf(COUNTER)]).toEqual([21.9, 17.8, 21.9, 0]);
});

it("gives back in cash what was paid in cash at a table, though the rest of the order was paid by card", async () => {
  const page = await tableWith([COFFEE, dish("saumon", "Saumon", 21.9)]);
  const [{ fetchOrder }, { giveBack }, { cashSessionStore }] = await Promise.all([
    import("@/core/orders/service/orderService"),
    import("@/orders/money/refunds"),
    import("@/payments/session/cashSessionStore"),
  ]);

  await cashSessionStore.getState().openSession(50);
  expect(await page.pay(["Saumon"], "CASH", 21.9)).toBe("part");
  expect(await page.pay(["Expresso"], "COUNTER", 2.2)).toBe("closed");
  const order = await fetchOrder(page.first);
  await giveBack(
    order,
    order.items.flatMap(({ id, name }) => (name.includes("aumon") ? [id] : [])),
  );
  const { notifStore } = await import("@/core/notify/notifStore");
  expect(notifStore.getState().notifs.map(({ message }) => message)).toContainEqual(
    expect.stringMatching(/^21,90\s€ à rendre en espèces$/),
  );
  expect(drawerOf(page.deviceId)).toBe(0);
});

it("asks nobody at the counter less because a friend from another table gave a cash tip there", async () => {
  const page = await tableWith([dish("saumon", "Saumon", 21.9), dish("burger-comptoir", "Burger", 16.5)]);
  page.store().openSession(OTHER, 2);
  page.store().addLinesToTable(OTHER, [SOUPS]);
  await page.send(() => true, OTHER);
  page.store().setSessionTip(OTHER, 5);
  const soups = page.session(OTHER)?.orders[0]?.id ?? "";
  const { payTableSelection } = await import("./settlement/service/payTable");
  const selection = [{ itemId: page.lineOf("Soupe", OTHER).id, quantity: 1 }];
  const other = { tableId: OTHER, kitchenNote: "", vatRateOf: () => 10 };
  expect(await payTableSelection(other, { selection, method: "CASH", shown: 13.9 })).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(soups)).toBe(8.9));
  expect(page.store().mergeSessions(OTHER, TABLE)).toBe(true);
  expect(await page.pay(["Burger"], "CASH", 16.5)).toBe("part");
  await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(21.9));
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBeGreaterThan(39));
  expect(await askedAtCounter(page.first)).toBe(21.9);
});

it.each([
  { way: "CASH", payments: [] },
  {
    way: "MIXED",
    payments: [
      { method: "CASH" as const, amount: 8.9 },
      { method: "COUNTER" as const, amount: 8.9 },
    ],
  },
])("frees the table of a guest who has paid when the others pay at the counter, by $way", async ({ way, payments }) => {
  const page = await tableWith([COFFEE], [SOUPS]);
  expect(await page.pay(["Expresso"], "CASH", 2.2)).toBe("part");
  await vi.waitFor(() => expect(advances("DEPOSIT")).toBe(2.19));
  await payAtCounter(page.orderIds[1] ?? "", way, ...payments);
  await page.left();
  await page.reconnect();
  await vi.waitFor(() => expect(page.session()).toBeUndefined());
});

it.each<{ then: string; act?: (page: Page) => Promise<unknown>; told?: RegExp; cash: number; card: number }>([
  { then: "ends it by itself", cash: 10, card: 8.8 },
  {
    then: "ends it by itself, also after a reload",
    act: () => openTillPage(backEnd),
    cash: 10,
    card: 8.8,
  },
  {
    then: "has somebody see to it, where a colleague has added a dish",
    act: ({ first }) =>
      demoClient(backEnd)("PATCH", `/api/orders/${first}/items`, {
        remove: [],
        add: [{ productId: "expresso", quantity: 1 }],
      }),
    told: /^Table 5 : Serveur injoignable/,
    cash: 0,
    card: 0,
  },
  {
    then: "has it given back, where the counter has taken it too",
    act: ({ first }) => payAtCounter(first, "CASH"),
    told: /^Table 5 : payée aussi sur une autre caisse\. Rends 18,80\s€ \(dont 8,80\s€ depuis le TPE externe\) aux clients/,
    cash: 17.8,
    card: 0,
  },
])("takes a whole table's money while the server is away, and $then", async ({ act, told = /^$/, cash, card }) => {
  const page = await tableWith([SOUPS]);
  const legs: PaymentLeg[] = [
    { method: "CASH", amount: 10 },
    { method: "COUNTER", amount: 8.8 },
  ];

  page.store().setSessionTip(TABLE, 1);
  refusalOf = () => 0;
  const { payTableSelection } = await import("./settlement/service/payTable");
  const table = { tableId: TABLE, kitchenNote: "", vatRateOf: () => 10 };
  const payment = { selection: wholeRest(page.session()!), method: "COUNTER", legs, shown: 18.8 } as const;
  expect(await payTableSelection(table, payment)).toBe("refused");
  expect(page.told()).toEqual([
    expect.stringMatching(/^Table 5 : Serveur injoignable : 18,80\s€ comptent comme reçus/),
  ]);
  refusalOf = () => undefined;
  await act?.(page);
  const { goOnWithAll } = await import("@/core/connection/networkRecovery");
  await goOnWithAll();
  await goOnWithAll();
  expect([taken("CASH"), taken("COUNTER"), page.told().join()]).toEqual([cash, card, expect.stringMatching(told)]);
});

it("settles a table that has paid while the server was away, also where its bill is still open", async () => {
  const page = await tableWith([COFFEE], [dish("soupe-oignon", "Soupe", 8.9)]);
  const { renderHook } = await import("@testing-library/react");
  const { useTableOpen } = await import("./settlement/service/openTables");
  const screen = renderHook(() => useTableOpen(TABLE));
  refusalOf = () => 0;
  expect(await page.pay(["Expresso", "Soupe"], "CASH", 11.1)).toBe("refused");
  refusalOf = () => undefined;
  await vi.waitFor(async () => expect((await page.reconnect(), page.session())).toBeUndefined());
  expect([taken("CASH"), page.told()]).toEqual([11.1, []]);
  screen.unmount();
});

it("says what is left of two tables that have joined, where the counter has taken one of them", async () => {
  const page = await tableWith([SOUPS]);
  page.store().openSession(OTHER, 2);
  page.store().addLinesToTable(OTHER, [COFFEE]);
  await page.send(() => true, OTHER);
  const coffee = page.session(OTHER)?.orders[0]?.id ?? "";
  expect(page.store().mergeSessions(OTHER, TABLE)).toBe(true);
  await payAtCounter(page.first, "CASH");
  expect(await page.left()).toBe(2.2);
  expect(page.told()).toEqual([expect.stringMatching(/^Table 5 : .* il reste 2,20\s€\.$/)]);
  await payAtCounter(coffee, "CASH");
  expect([await page.left(), page.told()]).toEqual([0, []]);
});

it("says what the last guest gets back when the counter has taken the same order at that moment", async () => {
  const page = await tableWith([SOUPS]);
  let isTaken = false;

  refusalOf = async (call) => {
    if (isTaken || call !== "POST /api/payments/counter/confirm") return undefined;
    isTaken = true;
    await payAtCounter(page.first, "CASH");
    return undefined;
  };

  await page.left();
  expect(await page.payAmount(17.8, "COUNTER")).toBe("closed");
  expect(page.told()).toEqual([expect.stringMatching(/Rends 17,80\s€ \(depuis le TPE externe\) aux clients\.$/)]);
});

it.each([
  { act: "taken off its order", method: "CASH", way: "" },
  { act: "cancelled with its order", method: "COUNTER", way: " (depuis le TPE externe)" },
])(
  "says what goes back of a dish that was paid at the table, and $act at the counter",
  async ({ act, method, way }) => {
    const [salmon, burger] = [dish("saumon", "Saumon", 21.9), dish("burger-comptoir", "Burger", 16.5)];
    const isWhole = act.startsWith("cancelled");
    const page = await tableWith(...(isWhole ? [[salmon], [burger]] : [[salmon, burger]]));
    expect(await page.pay(["Saumon"], method as "CASH", 21.9)).toBe("part");
    if (!isWhole) await vi.waitFor(async () => expect(await askedAtCounter(page.first)).toBe(16.5));
    const call = demoClient(backEnd);
    const [line] = data().orders.get(COMPTOIR.id, page.first).items;
    const { status, body } = isWhole
      ? await call("POST", "/api/payments/counter/reject", { orderId: page.first })
      : await call("PATCH", `/api/orders/${page.first}/items`, { remove: [line?.id], add: [] });

    expect([status, body]).toMatchObject([200, {}]);
    await page.hearOf(page.first);
    const { tableDue } = await import("@/tables/tableDue");
    // Before anybody has opened the bill, and after.
    const shown = () => page.session() && tableDue(page.session()!);
    expect([shown(), await page.left(), shown()]).toEqual([0, -5.4, 0]);
    const toReturn = [expect.stringContaining(`Rends ${formatMoney(5.4)}${way} aux clients.`)];
    expect(page.told()).toEqual(toReturn);
    // It is still to be given to guests who change tables.
    expect(page.store().transferSession(TABLE, OTHER) && page.store().transferSession(OTHER, TABLE)).toBe(true);
    expect(page.told()).toEqual(toReturn);
    expect(await page.payAmount(0, "CASH")).toBe("closed");
    expect([drawerOf(page.deviceId), taken("COUNTER"), page.told()]).toEqual(isWhole ? [0, 16.5, []] : [16.5, 0, []]);
  },
);

it.each([
  { act: "cancelled", end: (page: Page) => (page.stageCancel("Soupe", "Erreur"), page.sendModifications()) },
  {
    act: "offered",
    end: async (page: Page) =>
      (await import("@/tables/server/discountLine")).discountTableLine(TABLE, page.lineOf("Soupe"), {
        type: "free",
        value: 0,
      }),
  },
])("frees a table by itself once its last unpaid dish is $act, and nobody has it open", async ({ end }) => {
  const page = await tableWith([COFFEE], [dish("soupe-oignon", "Soupe", 8.9)]);
  const { renderHook } = await import("@testing-library/react");
  const { useTableOpen } = await import("./settlement/service/openTables");
  const screen = renderHook(() => useTableOpen(TABLE));
  expect(await page.pay(["Expresso"], "COUNTER", 2.2)).toBe("part");
  expect(await end(page)).toBeTruthy();
  await page.reconnect();
  // The waiter is about to add something.
  page.store().addLinesToTable(TABLE, [COFFEE]);
  screen.unmount();
  await vi.waitFor(async () => expect((await page.reconnect(), page.session()?.items.at(-1)?.sent)).toBe(false));
  page.store().removeItem(TABLE, page.lineOf("Expresso").id);
  await vi.waitFor(async () => expect((await page.reconnect(), page.session())).toBeUndefined());
  expect([taken("CASH"), taken("COUNTER")]).toEqual([0, 2.2]);
});

it("is in the Z of a drawer that is closed from the screen of a table that has paid all", async () => {
  const page = await tableWith([COFFEE], [dish("soupe-oignon", "Soupe", 8.9)]);
  const { renderHook } = await import("@testing-library/react");
  const { useTableOpen } = await import("./settlement/service/openTables");
  const { sendUnsentMoney } = await import("@/payments/closing/unsentMoney");
  const screen = renderHook(() => useTableOpen(TABLE));
  expect(await page.pay(["Expresso"], "CASH", 2.2)).toBe("part");
  page.stageCancel("Soupe", "Erreur");
  expect(await page.sendModifications()).toBeTruthy();
  await page.reconnect();
  expect([page.session() !== undefined, taken("CASH")]).toEqual([true, 0]);
  expect([await sendUnsentMoney(), page.session(), taken("CASH")]).toEqual([0, undefined, 2.2]);
  screen.unmount();
});

it("owes less as soon as the counter has given a discount, and as much as before once it is taken back", async () => {
  const page = await tableWith([SOUPS]);
  const { tableDue } = await import("@/tables/tableDue");
  const shown = () => page.session() && tableDue(page.session()!);

  const give = async (discount: object | null) => {
    await demoClient(backEnd)("PATCH", `/api/orders/${page.first}/discount`, { discount });
    await page.hearOf(page.first);
  };

  expect(shown()).toBe(17.8);
  await give({ type: "percent", value: 10 });
  // Before anybody has opened the bill, and after.
  expect([shown(), await page.left(), shown()]).toEqual([16.02, 16.02, 16.02]);
  await give(null);
  expect([shown(), await page.left()]).toEqual([17.8, 17.8]);
});

it.each([
  {
    guests: "two guests",
    parts: [
      { dishes: ["Soupe"], sum: 8.9 },
      { dishes: ["Saumon"], sum: 10.95 },
    ],
  },
  { guests: "one guest", parts: [{ dishes: ["Soupe", "Saumon"], sum: 19.85 }] },
])(
  "takes what the counter gives on one order off its own dishes, and off nobody else's: $guests",
  async ({ parts }) => {
    const page = await tableWith([SOUPS], [dish("saumon", "Saumon", 21.9), dish("burger-comptoir", "Burger", 16.5)]);
    const [first = "", second = ""] = page.orderIds;
    await demoClient(backEnd)("PATCH", `/api/orders/${second}/discount`, { discount: { type: "percent", value: 50 } });
    await page.hearOf(second);
    expect(await page.left()).toBe(37);
    for (const { dishes, sum } of parts) expect(await page.pay(dishes, "CASH", sum)).toBe("part");
    await vi.waitFor(async () =>
      expect([await askedAtCounter(first), await askedAtCounter(second)]).toEqual([8.9, 8.25]),
    );
  },
);

it("asks for the dishes that are left when the counter has counted a card of the table in one of its orders", async () => {
  const page = await tableWith([SOUPS], [dish("burger-comptoir", "Burger", 16.5, 2)]);
  expect(await page.pay(["Soupe", "Burger"], "COUNTER", 25.4)).toBe("part");
  await payAtCounter(page.first, "MIXED", { method: "COUNTER", amount: 8.9 }, { method: "CASH", amount: 8.9 });
  await page.hearOf(page.first);
  expect(await page.left()).toBe(16.5);
  expect(await page.pay(["Burger"], "CASH", 16.5)).toBe("closed");
  expect([drawerOf(page.deviceId), drawerOf(COUNTER), taken("COUNTER")]).toEqual([16.5, 8.9, 25.4]);
});

it.each([
  // The bill counts the card.
  { way: "CASH", left: 9.8, told: [] },
  // It may have been counted at the counter.
  { way: "COUNTER", left: 18.7, told: [expect.stringMatching(/Rends 8,90.* si cet argent n’y a pas été compté\.$/)] },
])("never lets money go both ways when guests order on after a payment by $way", async ({ way, left, told }) => {
  const page = await tableWith([dish("soupe-oignon", "Soupe", 8.9)], [COFFEE]);
  expect(await page.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  await payAtCounter(page.first, way);
  await page.left();
  expect(page.told()).toHaveLength(1);
  page.store().addLinesToTable(TABLE, [dish("burger-comptoir", "Burger", 16.5)]);
  expect([await page.left(), page.told()]).toEqual([left, told]);
  expect(await page.payAmount(left, "CASH")).toBe("closed");
});

it("lists what the counter adds to an order that has moved to another table", async () => {
  const page = await tableWith([SOUPS]);
  expect(await page.transferTableLine(TABLE, page.lineOf("Soupe"), 2, OTHER, "6")).toBe(true);
  const moved = page.session(OTHER)?.orders[0]?.id ?? "";
  const add = [{ productId: COFFEE.menuItemId, quantity: 1, selectedOptions: [] }];
  await demoClient(backEnd)("PATCH", `/api/orders/${moved}/items`, { remove: [], add });
  await page.hearOf(moved);
  expect(page.session(OTHER)?.items.map(({ name, quantity }) => [name, quantity])).toEqual([
    ["Soupe", 2],
    [expect.stringMatching(/^Expresso/), 1],
  ]);
});

it("names the tip of a card that is in no report, once the counter has taken everything", async () => {
  const page = await tableWith([SOUPS]);
  page.store().setSessionTip(TABLE, 5);
  expect(await page.pay(["Soupe"], "COUNTER", 13.9)).toBe("part");
  await payAtCounter(page.first, "CASH");
  await page.left();
  expect(page.told()).toEqual([
    expect.stringMatching(/Rends 8,90\s€ \(depuis le TPE externe\) aux clients\. Les 5,00\s€ de pourboire sont à .+ :/),
  ]);
});

it("keeps a table whose guests have only had something on the house", async () => {
  const page = await tableWith([COFFEE]);
  const { discountTableLine } = await import("@/tables/server/discountLine");
  expect(await discountTableLine(TABLE, page.lineOf("Expresso"), { type: "free", value: 0 })).toBe(true);
  await page.reconnect();
  expect(page.session()?.items).toHaveLength(1);
});

it("gives money back once, though the server refuses what is left", async () => {
  const page = await tableWith([COFFEE], [dish("soupe-oignon", "Soupe", 8.9)]);
  expect(await page.payAmount(5, "COUNTER")).toBe("part");
  page.stageCancel("Soupe", "Erreur");
  expect(await page.sendModifications()).toBeTruthy();
  expect(await page.left()).toBe(-2.8);
  refusalOf = (call) => (call.endsWith("/counter/confirm") ? 400 : undefined);
  expect(await page.payAmount(0, "CASH")).not.toBe("closed");
  refusalOf = () => undefined;
  expect(await page.left()).toBe(0);
  expect(await page.payAmount(0, "CASH")).toBe("closed");
  expect([taken("CASH"), taken("COUNTER")]).toEqual([0, 2.2]);
});
