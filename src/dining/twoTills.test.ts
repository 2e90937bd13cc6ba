import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import { wait } from "@/core/lib/wait";
import { leftToPay } from "@/core/orders/owedFor";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { tableSummary } from "@/tables/rules/takeOver";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, type PaymentRecord } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { chanceOf } from "./testing/chance";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/** A table that changes from one till to another: its guests pay once, and nobody's dish is forgotten. */

const restaurantId = COMPTOIR.id;
const dish = (menuItemId: string, name: string, price: number, quantity = 1) => ({ menuItemId, name, price, quantity });

let backEnd: BackEnd;
let slowAnswer = (_url: string): Promise<void> => Promise.resolve();
let isNew: (orderId: string) => boolean;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    additions: true,
    extend: async (app) => void app.addHook("onSend", ({ url }) => slowAnswer(url)),
  });
  const { setTimeout: later } = globalThis;
  vi.stubGlobal("setTimeout", (work: () => void, delayMs?: number) => {
    const timer = later(work, delayMs);
    if ((delayMs ?? 0) >= 10_000) waiting.push(timer);
    return timer;
  });
});
beforeEach(() => {
  localStorage.clear();
  devices.clear();
  backEnd.faults.dropAnswer = () => false;
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const devices = new Map<string, Record<string, string>>();
/** What a page of before still meant to do later. */
const waiting: Array<ReturnType<typeof setTimeout>> = [];
let current = "";

/** Goes over to another till of the restaurant: each has a storage of its own. */
async function at(device: string) {
  // A table whose dishes are on their way to the kitchen stays where it is until they are there.
  await vi.waitFor(() => expect(localStorage.getItem("caisse_table_sends")).toBeNull());
  // Both tills share this page's storage: what the one before has asked is answered before the other one's is there.
  await new Promise((resolve) => setTimeout(resolve, 150));
  for (const timer of waiting.splice(0)) clearTimeout(timer);
  if (current) devices.set(current, { ...localStorage });
  localStorage.clear();
  for (const [key, value] of Object.entries(devices.get(device) ?? {})) localStorage.setItem(key, value);
  current = device;
  const page = await openTillPage(backEnd);
  const [{ tellTables, tableRests }, { payPlace }, { goOnWithAll }] = await Promise.all([
    import("@/tables/otherTills/tellTables"),
    import("@/tables/otherTills/payPlace"),
    import("@/core/connection/networkRecovery"),
  ]);
  const tell = () => tellTables({ isAsked: true });
  await tell();

  return {
    ...page,
    tell,
    reconnect: goOnWithAll,
    rests: () => tableRests.read(),
    take: (deviceId: string, tableId = TABLE) => payPlace({ tableId, tableName: "5", deviceId }).open(),
  };
}

const orders = () =>
  kinds(backEnd.context.store)
    .orders.list(restaurantId)
    .filter(({ id }) => isNew(id));
const sumOf = (isWanted: (leg: PaymentRecord) => boolean) =>
  round2(
    kinds(backEnd.context.store)
      .payments.list(restaurantId)
      .reduce((sum, leg) => (!isNew(leg.orderId) || !isWanted(leg) ? sum : sum + leg.amount), 0),
  );
const booked = () => sumOf(({ kind }) => kind === "SALE");
const drawerOf = (till: string) => sumOf(({ method, deviceId }) => method === "CASH" && deviceId === till);

async function soupAndSalmon(page: Awaited<ReturnType<typeof at>>) {
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [dish("soupe-oignon", "Soupe", 8.9), dish("saumon", "Saumon", 21.9)]);
  await page.send(() => true);
  expect(await page.left()).toBe(30.8);
}

it.each([{ isBad: false }, { isBad: true }])(
  "asks only for the rest when another till goes on with the table of one that broke (lost answers: $isBad)",
  async ({ isBad }) => {
    const bar = await at("bar");
    await soupAndSalmon(bar);
    expect(await bar.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
    await bar.tell();

    const terrace = await at("terrace");
    expect(terrace.session()).toBeUndefined();
    let lost = 0;
    if (isBad) backEnd.faults.dropAnswer = ({ url }) => url.includes("table-holds") && lost++ < 2;
    await terrace.take(bar.deviceId);
    await vi.waitFor(async () => {
      await terrace.tell();
      expect(terrace.session()?.items).toHaveLength(2);
    });
    expect(await terrace.left()).toBe(21.9);
    expect(await terrace.payAmount(21.9, "CASH")).toBe("closed");
    expect(booked()).toBe(30.8);

    const back = await at("bar");
    expect([back.session(), back.rests()]).toEqual([undefined, []]);
  },
);

/** The server is away while a guest gives 10 €. */
async function payTenUnheard(bar: Awaited<ReturnType<typeof at>>) {
  await backEnd.stop();
  expect(await bar.payAmount(10, "CASH")).toBe("part");
  await backEnd.restart();
}

it("brings the new till what the former one took and keyed while it was cut off", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  // The till hears nothing any more, and its guests go on.
  await backEnd.stop();
  expect(await bar.payAmount(10, "CASH")).toBe("part");
  bar.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await backEnd.restart();

  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  expect(await terrace.left()).toBe(30.8);
  const back = await at("bar");
  expect(back.session()).toBeUndefined();

  const again = await at("terrace");
  expect(again.lineOf("Cola")).toMatchObject({ sent: false, quantity: 1 });
  await again.send(() => true);
  expect(await again.left()).toBe(25);
  expect(await again.payAmount(25, "COUNTER")).toBe("closed");
  expect(booked()).toBe(35);
  expect(orders().map(({ paymentStatus }) => paymentStatus)).toEqual(["SUCCEEDED", "SUCCEEDED"]);
});

it("counts a guest's cash in the drawer that has it, though its till was cut off and another one settles the table", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  await payTenUnheard(bar);
  await (await at("bar")).reconnect();

  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  await terrace.left();
  expect(await terrace.payAmount(20.8, "CASH")).toBe("closed");
  expect([drawerOf(bar.deviceId), drawerOf(terrace.deviceId)]).toEqual([10, 20.8]);
});

it("counts the first half of a guest's share in the drawer that has it, when another till takes the second", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  const units = { [bar.lineOf("Soupe").id]: 1 };
  bar.store().noteGuestPart(TABLE, { units, legs: [{ method: "CASH", amount: 5 }] });
  await bar.tell();

  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  expect(drawerOf(bar.deviceId)).toBe(5);
  const legs = [5, 3.9].map((amount) => ({ method: "CASH" as const, amount }));
  expect(await terrace.pay(["Soupe"], "CASH", 8.9, undefined, legs)).toBe("part");
  await vi.waitFor(() => expect([drawerOf(bar.deviceId), drawerOf(terrace.deviceId)]).toEqual([5, 3.9]));
  await terrace.tell();

  // It comes back with all that was paid, and the last guest pays there.
  const back = await at("bar");
  await back.take(terrace.deviceId);
  await back.left();
  expect(await back.payAmount(21.9, "CASH")).toBe("closed");
  expect([drawerOf(bar.deviceId), drawerOf(terrace.deviceId), booked()]).toEqual([26.9, 3.9, 30.8]);
});

it("counts a guest's cash in the drawer that has it, though the table had gone on elsewhere by then", async () => {
  const { deviceId } = await at("terrace");
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  await demoClient(backEnd, "claire", deviceId)("POST", "/api/admin/table-holds/take", {
    deviceId,
    fromDeviceId: bar.deviceId,
    tableId: TABLE,
  });
  expect(await bar.pay(["Soupe"], "CASH", 8.9)).toBe("part");

  const terrace = await at("terrace");
  await terrace.left();
  expect(await terrace.payAmount(21.9, "CASH")).toBe("closed");
  expect([drawerOf(bar.deviceId), drawerOf(deviceId)]).toEqual([8.9, 21.9]);
});

it("takes no money at a till that has lost the table, and shows what it took before it knew", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  const call = demoClient(backEnd, "claire", "terrace");
  await call("POST", "/api/admin/table-holds/take", {
    deviceId: "terrace",
    fromDeviceId: bar.deviceId,
    tableId: TABLE,
  });
  expect(await bar.payAmount(10, "CASH")).toBe("refused");
  expect([bar.session(), bar.rests()]).toEqual([undefined, []]);

  expect(await bar.take("terrace")).toBe(`/tables/${TABLE}`);
  await bar.tell();
  await payTenUnheard(bar);
  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  await terrace.left();
  expect(await terrace.payAmount(30.8, "COUNTER")).toBe("closed");
  await terrace.tell();
  const back = await at("bar");
  expect(back.session()).toBeUndefined();
  expect(back.rests()).toMatchObject([
    { tableName: "5", isOver: true, rest: { session: { payments: [{ legs: [{ method: "CASH", amount: 10 }] }] } } },
  ]);
});

it("lets the new till count what a guest has given of a part that the former one did not end", async () => {
  const { deviceId } = await at("terrace");
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  // Cut off, it takes the first half of a guest's share, and has lost the table before the second.
  await backEnd.stop();
  bar.store().noteGuestPart(TABLE, { units: { [bar.lineOf("Soupe").id]: 1 }, legs: [{ method: "CASH", amount: 5 }] });
  await backEnd.restart();
  await demoClient(backEnd, "claire", deviceId)("POST", "/api/admin/table-holds/take", {
    deviceId,
    fromDeviceId: bar.deviceId,
    tableId: TABLE,
  });
  expect(await bar.pay(["Soupe"], "COUNTER", 8.9)).toBe("part");
  expect([bar.session(), bar.rests()]).toEqual([undefined, []]);

  const terrace = await at("terrace");
  await terrace.tell();
  expect(await terrace.left()).toBe(21.9);
  expect(await terrace.payAmount(21.9, "COUNTER")).toBe("closed");
  expect(booked()).toBe(30.8);
});

it.each([
  { how: "without a network", isCut: true },
  { how: "before it hears of it", isCut: false },
])(
  "counts a guest's money once when the former till goes on with the part that was begun there, $how",
  async ({ isCut }) => {
    const { deviceId } = await at("terrace");
    const bar = await at("bar");
    await soupAndSalmon(bar);
    const units = { [bar.lineOf("Soupe").id]: 1 };
    const legs = [
      { method: "CASH" as const, amount: 5 },
      { method: "COUNTER" as const, amount: 3.9 },
    ];

    bar.store().noteGuestPart(TABLE, { units, legs: legs.slice(0, 1) });
    await bar.tell();
    const take = () =>
      demoClient(backEnd, "claire", deviceId)("POST", "/api/admin/table-holds/take", {
        deviceId,
        fromDeviceId: bar.deviceId,
        tableId: TABLE,
      });

    if (isCut) await backEnd.stop();
    else await take();
    bar.store().noteGuestPart(TABLE, { units, legs });
    expect(await bar.pay(["Soupe"], "COUNTER", 8.9, undefined, legs)).toBe("part");

    if (isCut) {
      await backEnd.restart();
      await take();
      await (await at("bar")).reconnect();
    }

    const terrace = await at("terrace");
    await terrace.tell();
    // Nobody has ended the part of which the second half came too late there.
    expect(terrace.session()?.guestPart?.legs).toEqual(isCut ? undefined : legs);
    if (!isCut) expect(await terrace.pay(["Soupe"], "COUNTER", 8.9, undefined, legs)).toBe("part");
    expect(await terrace.left()).toBe(21.9);
    expect(await terrace.payAmount(21.9, "CASH")).toBe("closed");
    expect([drawerOf(bar.deviceId), drawerOf(deviceId), booked()]).toEqual([5, 21.9, 30.8]);
  },
);

it("names what is left at the table to other tills, also where a guest has given a tip with their part", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  bar.store().setSessionTip(TABLE, 5);
  expect(await bar.pay(["Soupe"], "CASH", 13.9)).toBe("part");
  await bar.tell();
  const { fetchOrder } = await import("@/core/orders/service/orderService");
  expect(leftToPay(await fetchOrder(orders()[0]?.id ?? ""))).toBe(21.9);
});

it("does not say that nothing was taken when another till takes the table over while its last guest pays", async () => {
  const { deviceId } = await at("terrace");
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  const [{ getClient }, { notifStore }] = await Promise.all([
    import("@/core/http/client"),
    import("@/core/notify/notifStore"),
  ]);

  let isTaken = false;

  // The other till is quicker than the answer that says what is owed.
  const client = getClient();
  const { send } = client;

  client.send = async (call) => {
    const answer = await send(call);

    if (!isTaken && call.method === "GET" && call.path.includes("/orders")) {
      isTaken = true;
      await demoClient(backEnd, "claire", deviceId)("POST", "/api/admin/table-holds/take", {
        deviceId,
        fromDeviceId: bar.deviceId,
        tableId: TABLE,
      });
      await bar.tell();
    }

    return answer;
  };

  expect(await bar.pay(["Soupe", "Saumon"], "CASH", 30.8)).toBe("part");
  expect(notifStore.getState().notifs.at(-1)?.message).toMatch(/la table continue sur .*, avec les 30,80.€ reçus ici/);

  const terrace = await at("terrace");
  expect(terrace.session()?.guestPart?.legs).toEqual([{ method: "CASH", amount: 30.8 }]);
  expect(drawerOf(bar.deviceId)).toBe(30.8);
});

it("brings the same guests together whom two waiters seated at once, each at a till of their own", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  const terrace = await at("terrace");
  terrace.store().openSession(TABLE, 3);
  terrace.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await terrace.send(() => true);
  await terrace.tell();
  await terrace.take(bar.deviceId);
  expect(terrace.session()?.couverts).toBe(3);
  expect(await terrace.left()).toBe(35);
  expect(await terrace.payAmount(35, "CASH")).toBe("closed");
  const back = await at("bar");
  expect([back.session(), back.rests()]).toEqual([undefined, []]);
});

it("keeps a table whose dishes are on their way to the kitchen until they are there, also when its guests have moved", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  bar.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url === "/api/orders";
  expect(await bar.send(() => true)).toBeNull();
  expect(bar.store().transferSession(TABLE, "table-6")).toBe(true);
  await bar.tell();
  const call = demoClient(backEnd, "claire", "veranda");
  const taken = { deviceId: "veranda", fromDeviceId: bar.deviceId, tableId: "table-6" };
  await call("POST", "/api/admin/table-holds/take", taken);
  await bar.tell();
  expect(bar.session("table-6")?.items).toHaveLength(3);
  backEnd.faults.dropAnswer = () => false;
  await bar.send(() => true, "table-6");
  await vi.waitFor(async () => {
    await bar.tell();
    expect(bar.session("table-6")).toBeUndefined();
  });
  expect(orders().flatMap(({ items }) => items)).toHaveLength(3);
});

it.each([
  { sentThere: ["Soupe", "Saumon"], sentHere: ["cola"] },
  { sentThere: ["Soupe"], sentHere: ["saumon", "cola"] },
  { sentThere: [], sentHere: ["soupe-oignon", "saumon", "cola"] },
  { sentThere: "over", sentHere: ["cola"] },
])(
  "sends by itself, once the network is back, only what the till that took the table over has not sent: $sentThere",
  async ({ sentThere, sentHere }) => {
    const bar = await at("bar");
    bar.store().openSession(TABLE, 2);
    bar.store().addLinesToTable(TABLE, [dish("soupe-oignon", "Soupe", 8.9), dish("saumon", "Saumon", 21.9)]);
    await bar.tell();
    await backEnd.stop();
    bar.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
    expect(await bar.send(() => true)).toBeNull();
    await backEnd.restart();

    const call = demoClient(backEnd, "claire", "veranda");
    const taken = { deviceId: "veranda", fromDeviceId: bar.deviceId, tableId: TABLE };
    const { session } = (await call("POST", "/api/admin/table-holds/take", taken)).body.data;
    const items = session.items.map((line: { name: string }) => ({ ...line, sent: sentThere.includes(line.name) }));
    const isOver = sentThere === "over";
    const table = { ...tableSummary({ ...session, items }), tableId: TABLE, tableName: "5", revision: 1, left: 0 };
    const told = await call("PUT", "/api/admin/table-holds", {
      deviceId: "veranda",
      tables: isOver ? [] : [{ ...table, session: { ...session, items } }],
      closed: isOver ? [table.sessionId] : [],
      known: [],
      givenUp: [],
      received: [],
      revision: 0,
    });

    expect(told.status).toBe(200);

    const { resumeTableSends } = await import("@/kitchen/table/sendTableItems");
    await resumeTableSends();
    expect(orders().flatMap((order) => order.items.map(({ productId }) => productId))).toEqual(sentHere);
    await bar.tell();
    expect(bar.session()).toBeUndefined();
  },
);

it("cooks once what both tills have sent, however slowly the network comes back", async () => {
  const bar = await at("bar");
  bar.store().openSession(TABLE, 2);
  bar.store().addLinesToTable(TABLE, [dish("soupe-oignon", "Soupe", 8.9)]);
  await bar.tell();
  await backEnd.stop();
  expect(await bar.send(() => true)).toBeNull();
  await backEnd.restart();
  const call = demoClient(backEnd, "claire", "veranda");
  const taken = { deviceId: "veranda", fromDeviceId: bar.deviceId, tableId: TABLE };
  const { session } = (await call("POST", "/api/admin/table-holds/take", taken)).body.data;
  // The colleague sends it too, under another key: something else is with it.
  const items = ["soupe-oignon", "cola"].map((productId) => ({ productId, quantity: 1 }));
  await call("POST", "/api/orders", { restaurantId, items });
  const sent = { ...session, items: session.items.map((line: object) => ({ ...line, sent: true })) };
  await call("PUT", "/api/admin/table-holds", {
    deviceId: "veranda",
    tables: [{ ...tableSummary(sent), tableId: TABLE, tableName: "5", revision: 1, left: 0, session: sent }],
    closed: [],
    known: [],
    givenUp: [],
    received: [],
    revision: 0,
  });

  slowAnswer = (url) => wait(url.includes("table-holds") ? 2500 : 0);
  const { resumeTableSends } = await import("@/kitchen/table/sendTableItems");
  await resumeTableSends();
  slowAnswer = () => Promise.resolve();
  expect(orders()).toHaveLength(1);
  await bar.tell();
  expect([bar.session(), bar.rests()]).toEqual([undefined, []]);
});

it("keeps a table until the cancellation that was pressed there during an outage is through", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  await backEnd.stop();
  bar.stageCancel("Soupe", "Froide");
  expect(await bar.sendModifications()).toBe(0);
  await backEnd.restart();

  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  const back = await at("bar");
  expect(back.session()?.items).toHaveLength(2);
  const { resumeTableSends } = await import("@/kitchen/table/sendTableItems");
  await resumeTableSends();
  expect(orders()).toMatchObject([{ items: [{ productId: "saumon" }] }]);
  await back.tell();
  expect(back.session()).toBeUndefined();
});

it("takes no more than is left when the former till's money turns up at that moment", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  await payTenUnheard(bar);
  const terrace = await at("terrace");
  await terrace.take(bar.deviceId);
  expect(await terrace.left()).toBe(30.8);
  // The till at the bar is back, and the one on the terrace has not heard of it.
  const call = demoClient(backEnd, "claire", bar.deviceId);
  const session = { payments: [buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 10 }] })] };
  await call("PUT", "/api/admin/table-holds", {
    deviceId: bar.deviceId,
    tables: [],
    closed: [],
    known: [],
    givenUp: [{ id: "rest", sessionId: terrace.session()?.visitId, tableName: "5", rest: { items: [], session } }],
    received: [],
    revision: 0,
  });
  expect(await terrace.payAmount(25, "CASH")).toBe("refused");
  expect(await terrace.left()).toBe(20.8);
});

it("asks for no order beside the table of another till, though it was announced first", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  const { fetchOrder } = await import("@/core/orders/service/orderService");
  const announced = await fetchOrder(bar.session()?.orders[0]?.id ?? "");
  await bar.tell();
  await at("terrace");
  const [{ renderHook, waitFor }, { cacheOrder }, { useOwedElsewhere }, { useOtherTills }] = await Promise.all([
    import("@testing-library/react"),
    import("@/core/orders/service/orderCaches"),
    import("@/payments/credits/useOwedElsewhere"),
    import("@/tables/otherTills/useOtherTills"),
  ]);

  cacheOrder(announced);
  const { result, unmount } = renderHook(() => {
    useOtherTills();
    return useOwedElsewhere().flatMap(({ orders: owed }) => owed.map(({ id }) => id));
  });

  expect(result.current).toContain(announced.id);
  await waitFor(() => expect(result.current).not.toContain(announced.id), { timeout: 10_000 });
  unmount();
});

it("leaves a table to the till that serves it while somebody is only practising here", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  const terrace = await at("terrace");
  const { trainingModeStore } = await import("@/core/training/trainingMode");
  trainingModeStore.getState().toggle();
  expect(await terrace.take(bar.deviceId)).toBeNull();
  trainingModeStore.getState().toggle();
  const back = await at("bar");
  expect(back.session()?.items).toHaveLength(2);
});

it("hands on once what was paid at a table that it had lost, though two of its windows hear of that at the same moment", async () => {
  const bar = await at("bar");
  await soupAndSalmon(bar);
  await bar.tell();
  await payTenUnheard(bar);
  await demoClient(backEnd, "claire", "terrace")("POST", "/api/admin/table-holds/take", {
    deviceId: "terrace",
    fromDeviceId: bar.deviceId,
    tableId: TABLE,
  });
  await openTillPage(backEnd);
  const { tellTables } = await import("@/tables/otherTills/tellTables");
  await Promise.all([bar.tell(), tellTables({ isAsked: true })]);
  await Promise.all([bar.tell(), tellTables({ isAsked: true })]);
  expect(
    backEnd.context.store.kind<{ id: string; deviceId: string }>("table-rest").list(restaurantId, { state: "terrace" }),
  ).toHaveLength(1);
});

it("follows what another till changes on an order of its table, and asks for that", async () => {
  const page = await at("bar");
  await soupAndSalmon(page);
  expect(await page.pay(["Soupe"], "CASH", 8.9)).toBe("part");
  const [order] = orders();
  const salmon = order?.items.find(({ productName }) => productName.includes("aumon"));
  const call = demoClient(backEnd, "claire", "terrace");
  await call("POST", `/api/orders/${order?.id}/items/${salmon?.id}/cancel`, {
    quantity: 1,
    reason: "Erreur de saisie",
  });
  const { body } = await call("PATCH", `/api/orders/${order?.id}/items`, {
    remove: [],
    add: [{ productId: "cola", quantity: 2 }],
  });
  const { onTableOrderChanged } = await import("@/tables/sync/followOrders");
  await onTableOrderChanged(normalizeOrder(body.order));
  expect(page.session()?.items.map(({ name, quantity, paidQuantity }) => [name, quantity, paidQuantity])).toEqual([
    ["Soupe", 1, 1],
    [expect.stringContaining("Co"), 2, 0],
  ]);
  expect(page.session()?.cancelledItems).toMatchObject([{ name: "Saumon", quantity: 1 }]);
  expect(await page.left()).toBe(8.4);
  expect(await page.payAmount(8.4, "COUNTER")).toBe("closed");
  expect(booked()).toBe(17.3);
});

it("shows at its table a dish that another till keeps back, and calls for it there, once", async () => {
  const page = await at("bar");
  await soupAndSalmon(page);
  const [order] = orders();
  const salmon = order?.items.find(({ productName }) => productName.includes("aumon"));
  const { onTableOrderChanged } = await import("@/tables/sync/followOrders");
  const { callKeptDish } = await import("./table/cart/callKeptDish");
  const kept = () => page.session()?.items.filter(({ isKeptBack }) => isKeptBack) ?? [];
  const isHeld = () =>
    orders()
      .flatMap(({ items }) => items)
      .map((item) => Boolean(item.isHeld));
  const call = demoClient(backEnd, "claire", "terrace");
  const { body } = await call("PATCH", `/api/orders/${order?.id}/full-edit`, {
    items: order?.items.map(({ id, productId, quantity }) => ({
      productId,
      quantity,
      ...(id === salmon?.id ? { isHeld: true } : {}),
    })),
  });

  expect(isHeld()).toEqual([false, true]);
  await onTableOrderChanged(normalizeOrder(body.order));
  expect(kept()).toMatchObject([{ name: expect.stringContaining("aumon"), sent: true }]);

  const [line] = kept();
  if (line) await Promise.all([callKeptDish(line), callKeptDish(line)]);
  expect(isHeld()).toEqual([false, false]);
  expect(kept()).toEqual([]);
  expect(page.session()?.items).toHaveLength(2);
  expect(await page.left()).toBe(30.8);
});

const isOpenOn = (device: string, table: string): boolean =>
  backEnd.context.store
    .kind<{ id: string; tableId: string; deviceId: string }>("table-hold")
    .list(restaurantId, { state: "OPEN" })
    .some(({ tableId, deviceId }) => tableId === table && deviceId === device);

it.each([3, 8])(
  "loses no cent and no dish while two tills take tables from each other, cut off now and then (%i)",
  async (seed) => {
    const { next } = chanceOf(seed);
    const tables = ["table-1", "table-2"];
    const tills = ["bar", "terrace"] as const;
    const ids = new Map<string, string>();
    let keyed = 0;
    let handedOver = 0;
    backEnd.faults.dropAnswer = ({ url }) => url.includes("table-holds") && next() < 0.3;

    for (let step = 0; step < 16; step += 1) {
      const name = tills[next() < 0.5 ? 0 : 1];
      const other = tills[name === "bar" ? 1 : 0];
      const page = await at(name);
      ids.set(name, page.deviceId);
      const table = tables[next() < 0.5 ? 0 : 1]!;
      const former = ids.get(other);
      const isTheirs = former !== undefined && isOpenOn(former, table);
      if (isTheirs && former) await page.take(former, table);
      else page.store().openSession(table, 2);
      // Its answer was lost: the table comes with the next one.
      if (!page.session(table)) continue;

      const isCutOff = next() < 0.4;
      if (isCutOff) await backEnd.stop();
      page.store().addLinesToTable(table, [dish("soupe-oignon", "Soupe", 8.9, 2)]);
      keyed += 2;
      if (!isCutOff) await page.send(() => true, table);
      const left = isCutOff ? 10 : await page.left(table);
      const amount = Math.round((1 + next() * 4) * 100) / 100;
      if (left > amount && (await page.payAmount(amount, "CASH", table)) !== "refused") handedOver += amount;

      if (isCutOff) {
        await page.tell();
        await backEnd.restart();
      }
    }

    backEnd.faults.dropAnswer = () => false;
    // Everybody is back and has heard of everything, and the guests leave.
    for (const name of [...tills, ...tills]) await at(name);

    for (const name of [...tills, ...tills]) {
      const page = await at(name);

      for (const id of Object.keys(page.store().sessions)) {
        await page.send(() => true, id);
        const { outcome, amount } = await page.payUnits(id, () => true, "COUNTER");
        expect(outcome).toBe("closed");
        handedOver += amount;
      }

      await page.tell();
      expect(page.rests()).toEqual([]);
    }

    expect(booked()).toBe(Math.round(handedOver * 100) / 100);
    expect(
      orders().reduce((sum, { items }) => sum + items.reduce((count, { quantity }) => count + quantity, 0), 0),
    ).toBe(keyed);
    expect(orders().every(({ paymentStatus }) => paymentStatus === "SUCCEEDED")).toBe(true);
  },
  120_000,
);
