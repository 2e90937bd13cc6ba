import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { decorFromWire } from "@/tables/floor/floorFromServer";
import { floorPlan } from "@/tables/floor/floorPlan";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { mergeSessionDiscounts } from "@/tables/rules/sessionDiscounts";
import { startHandoffTrace, traceStaffHandoffs } from "@/tables/sync/handoffTrace";
import { kinds } from "../../../server/model";
import { normalizeTableData } from "./defaultFloor";
import { tableStore } from "./tableStore";

let server: BackEnd;
beforeAll(async () => {
  server = await openPageOnBackEnd();
});
afterAll(() => server.dispose());
afterEach(() => {
  server.faults.dropAnswer = () => false;
  vi.restoreAllMocks();
});

function signIn(restaurantId: string) {
  const { sessions } = server.context;
  const account = sessions.accounts.get(restaurantId, server.addMember(restaurantId, `${Math.random()}@example.com`));
  const { id, email, role } = account;
  authStore
    .getState()
    .setAuth(sessions.open(restaurantId, account), { id, email, name: email, role, restaurantId }, "");
  return email;
}

const store = () => tableStore.getState();
const line = { menuItemId: "burger", name: "Burger", price: 10, quantity: 2 };

it("keeps each restaurant's open tables apart, and brings them back", () => {
  const ana = signIn("a");
  store().openSession("default-t1", 4);
  store().openSession("default-t1", 9);
  const [discounted] = store().addLinesToTable("default-t1", [
    { ...line, lineDiscount: { type: "percent", value: 10 } },
    line,
  ]);

  expect(discounted).toMatchObject({ price: 9, originalPrice: 10, sent: false, paidQuantity: 0 });
  expect(store().addLinesToTable("default-t2", [line])).toEqual([]);
  expect(store().sessions["default-t1"]).toMatchObject({
    couverts: 4,
    servedBy: { name: ana },
    items: [{ price: 9 }, { price: 10 }],
  });

  signIn("b");
  expect(store()).toMatchObject({ sessions: {}, currentRoomId: "room-default" });
  const leo = signIn("a");
  store().addLinesToTable("default-t1", [line]);
  expect(store().sessions["default-t1"]?.handoffs).toMatchObject([
    { type: "CASHIER_CHANGED", fromName: ana, toName: leo },
  ]);
  expect(JSON.parse(localStorage.getItem("caisse_table_data") ?? "").sessions["default-t1"].items).toHaveLength(3);
});

it("frees a table once all that it ordered is paid or cancelled elsewhere, and keeps what it had taken by then", () => {
  signIn("paying");

  const open = (orderIds: string[]) => {
    store().openSession("default-t1", 2);
    const added = store().addLinesToTable(
      "default-t1",
      orderIds.map(() => line),
    );

    orderIds.forEach((id, index) =>
      store().markSentToKitchen("default-t1", id, [{ id: added[index]?.id ?? "", quantity: 2 }]),
    );
  };

  const session = () => store().sessions["default-t1"];
  open(["order-1", "order-2"]);
  store().setSessionTip("default-t1", 5);
  store().markOrderPaid("order-1", 3);
  store().markOrderPaid("of another till");
  expect(session()).toMatchObject({ orders: [{ id: "order-1", paid: "elsewhere" }, { id: "order-2" }], tip: 2 });
  expect(session()?.items.map(({ quantity, paidQuantity }) => quantity - paidQuantity)).toEqual([
    0,
    session()?.items[1]?.quantity,
  ]);
  store().releaseOrder("order-2");
  store().markOrderPaid("order-1");
  expect(session()?.orders).toEqual([{ id: "order-1", paid: "elsewhere" }]);

  store().closeSession("default-t1");
  open(["order-3"]);
  store().markOrderPaid("order-3");
  expect(session()).toBeUndefined();
  expect(store().history[0]).toMatchObject({ closeReason: "paid" });

  open(["order-4"]);
  const payment = buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 4 }] });
  store().addPayment("default-t1", payment);
  store().markOrderPaid("order-4");
  expect(session()).toBeUndefined();
  expect(store().history[0]?.withMoney?.payments).toEqual([payment]);

  // While the till itself settles the table, the server's news of each order changes nothing.
  open(["order-5"]);
  store().startBooking("default-t1", { orders: [{ orderId: "order-5", method: "CASH", due: 4, tip: 0 }] });
  store().markOrderPaid("order-5");
  expect(session()?.orders).toEqual([{ id: "order-5" }]);
  store().closeSession("default-t1");
});

it("keeps the tables that another window of the till serves", async () => {
  signIn("two-windows");
  floorPlan.setCurrentRoom("room-default");
  store().openSession("default-t1", 2);
  vi.resetModules();
  const other = (await import("./tableStore")).tableStore;
  other.getState().addLinesToTable("default-t1", [line]);
  other.getState().openSession("default-t2", 3);
  (await import("@/tables/floor/floorPlan")).floorPlan.setCurrentRoom("elsewhere");
  store().addLinesToTable("default-t1", [line, line]);
  expect(store().sessions).toMatchObject({ "default-t1": { items: [{}, {}, {}] }, "default-t2": { couverts: 3 } });
  expect(store().currentRoomId).toBe("room-default");
  // A table that the other window opened a moment ago is not opened again.
  store().openSession("default-t2", 9);
  expect(store().sessions["default-t2"]?.couverts).toBe(3);
});

it("sets tables aside that it cannot read, before it writes", async () => {
  signIn("damaged");
  vi.spyOn(console, "error").mockImplementation(() => undefined);

  for (const damaged of [
    '{"sessions":{"t1":',
    '{"sessions":[]}',
    "null",
    '{"sessions":{"default-t2":{"items":[{}]}}}',
  ]) {
    localStorage.setItem("caisse_table_data", damaged);
    vi.resetModules();
    const { tableStore: reloaded } = await import("./tableStore");
    reloaded.getState().openSession("default-t1", 2);
    expect(localStorage.getItem("caisse_table_data_unreadable")).toBe(damaged);
    expect(Object.keys(JSON.parse(localStorage.getItem("caisse_table_data") ?? "").sessions)).toEqual(["default-t1"]);
  }
});

it("keeps the photos of the rooms out of the record of open tables, each restaurant its own", () => {
  signIn("photos");
  const photo = "data:image/png;base64,room";
  tableStore.setState({ rooms: store().rooms.map((room) => ({ ...room, backgroundUrl: photo })) });
  store().openSession("default-t1", 2);
  expect(localStorage.getItem("caisse_table_data")).not.toContain(photo);
  signIn("no photos");
  expect(store().rooms[0]?.backgroundUrl).toBeUndefined();
  signIn("photos");
  expect(store().rooms[0]?.backgroundUrl).toBe(photo);
});

it("closes a table into the history, and moves tables only where they can go", () => {
  signIn("closing");
  const {
    openSession,
    closeSession,
    transferSession,
    mergeSessions,
    setSessionCreditNote,
    addPayment,
    closePaidSession,
    moveItemToTable,
    addLinesToTable,
  } = store();

  openSession("default-t1", 2);
  openSession("default-t2", 3);
  setSessionCreditNote("default-t1", { code: "A", available: 5 });
  setSessionCreditNote("default-t2", { code: "B", available: 5 });
  expect([
    transferSession("default-t1", "default-t2"),
    transferSession("default-t1", "default-t1"),
    mergeSessions("default-t1", "default-t2"),
    mergeSessions("default-t1", "default-t1"),
  ]).toEqual([false, false, false, false]);
  setSessionCreditNote("default-t2", null);
  expect([transferSession("default-t1", "default-t3"), mergeSessions("default-t3", "default-t2")]).toEqual([
    true,
    true,
  ]);
  expect(store().sessions).toMatchObject({
    "default-t2": { tableId: "default-t2", couverts: 5, creditNote: { code: "A" } },
  });
  expect(store().history).toEqual([]);

  const [burgers] = addLinesToTable("default-t2", [line]);
  if (!burgers) throw new Error("The table took no lines");

  moveItemToTable("default-t2", burgers.id, 1, "default-t4");
  addPayment("default-t2", buildTablePaymentRecord({ legs: [], selection: [{ itemId: burgers.id, quantity: 9 }] }));
  expect(store().sessions["default-t2"]?.items).toMatchObject([{ quantity: 1, paidQuantity: 1 }]);
  closePaidSession("default-t2", []);
  closeSession("default-t4");
  closeSession("default-t4");
  expect(store().history).toMatchObject([
    { tableName: "T4", closeReason: "forced", couverts: 1, itemCount: 1, revenue: 0 },
    { tableName: "T2", closeReason: "paid", couverts: 5, itemCount: 1, revenue: 10 },
  ]);
  tableStore.setState({
    history: Array.from({ length: 500 }, () => store().history[0]).flatMap((entry) => (entry ? [entry] : [])),
    tables: [],
  });
  openSession("gone", 1);
  closeSession("gone");
  expect(store().history).toHaveLength(500);
  expect(store().history[0]?.tableName).toBe("gone");
});

it("tells the server once who took a table over, as soon as the table has an order", async () => {
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
  signIn("c");
  const { orders, traces } = kinds(server.context.store);
  orders.put("c", { id: "order-1", status: "PENDING", createdAt: "2026-03-02T10:00:00.000Z" } as never);
  store().openSession("default-t1", 2);
  signIn("c");
  store().addLinesToTable("default-t1", [line]);
  await traceStaffHandoffs();
  expect(localStorage.getItem("caisse_handoffs_traced")).toBeNull();

  const session = store().sessions["default-t1"];
  if (!session) throw new Error("no session");

  tableStore.setState({ sessions: { "default-t1": { ...session, orders: [{ id: "order-1" }] } } });
  // The write is done, its answer lost: the next run must not trace it a second time.
  server.faults.dropAnswer = ({ url }) => url.endsWith("/handoffs");
  await traceStaffHandoffs();
  server.faults.dropAnswer = () => false;
  const stop = startHandoffTrace();
  await Promise.all([traceStaffHandoffs(), traceStaffHandoffs()]);
  stop();
  expect(traces.list("c", { state: "order-1" })).toMatchObject([{ action: "CASHIER_CHANGED", label: "T1" }]);
  expect(JSON.parse(localStorage.getItem("caisse_handoffs_traced") ?? "[]")).toHaveLength(1);
});

it("merges the discounts of two bills", () => {
  const part = (total: number, type?: "percent" | "amount", value = 0) => ({
    items: [{ price: total, quantity: 1 }],
    ...(type ? { discount: { type, value } } : {}),
  });

  expect(mergeSessionDiscounts(part(50, "percent", 10), part(30, "percent", 10)).discount).toEqual({
    type: "percent",
    value: 10,
  });
  expect(mergeSessionDiscounts(part(50, "percent", 10), part(30, "amount", 5)).discount).toEqual({
    type: "amount",
    value: 10,
  });
  expect(mergeSessionDiscounts(part(50), part(30)).discount).toBeNull();
  expect(mergeSessionDiscounts(part(50), part(3, "amount", 5)).discount).toEqual({ type: "amount", value: 3 });
});

it("mends a stored floor without touching its sessions", () => {
  const sessions = { gone: { tableId: "gone", odd: true } };
  const data = normalizeTableData({
    rooms: [{ id: "r", name: "R", order: 0 }],
    tables: [{ id: "t", name: "T", seats: 2, roomId: "gone", x: 5, y: 6, width: 1, height: 1, shape: "round" }],
    sessions,
  });

  expect(data).toMatchObject({ tables: [{ roomId: "r", x: 5, shape: "round" }], currentRoomId: "r", history: [] });
  expect(data.sessions).toBe(sessions);
});

it("finds the corners of a drawn wall, however they are written", () => {
  const corners = [
    { x: 0, y: 0 },
    { x: 200, y: 50 },
  ];

  for (const points of [corners, corners.map(({ x, y }) => [x, y]), corners.flatMap(({ x, y }) => [x, y])]) {
    expect(normalizeTableData({ decor: [{ id: "wall", points }] }).decor[0]?.points).toEqual(corners);
    expect(decorFromWire({ id: "wall", kind: "polywall", points }).points).toEqual(corners);
  }
});

it("follows the shared floor plan only where it is shared", () => {
  signIn("d");
  floorPlan.applyFloorTableEvent("created", { tableId: "new", name: "Terrasse" });
  expect(store().tables).toHaveLength(10);
  businessStore.getState().applyFeaturesUpdate({ sharedFloorPlan: true });
  floorPlan.applyFloorTableEvent("created", { tableId: "new", name: "Terrasse" });
  expect(store().tables.at(-1)).toMatchObject({ id: "new", seats: 1, width: 110, shape: "rect" });
  floorPlan.applyFloorTableEvent("updated", { tableId: "new", x: 70 });
  expect(store().tables.at(-1)).toMatchObject({ name: "Terrasse", x: 70, pendingSync: false });
  floorPlan.applyFloorRoomEvent("deleted", { roomId: "room-default" });
  expect(store().rooms).toHaveLength(1);
  floorPlan.applyFloorDecorEvent("created", { decorId: "bar", kind: "bar" });
  floorPlan.applyFloorDecorEvent("updated", { decorId: "bar", x: 5 });
  expect(store().decor).toMatchObject([{ type: "wall", x: 5, y: 0, width: 200, height: 12, roomId: "room-default" }]);
});
