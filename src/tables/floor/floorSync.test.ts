import { IDBFactory } from "fake-indexeddb";
import { io, type Socket } from "socket.io-client";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { floorPlan } from "@/tables/floor/floorPlan";
import { DEFAULT_ROOM, DEFAULT_TABLES } from "@/tables/store/defaultFloor";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";

let backEnd: BackEnd;
let channel: Socket;
let writes: string[] = [];
/** How the back end treats the next writes: a status to refuse them with, or milliseconds to take for them. */
let treat: (method: string, url: string) => { status?: number; delay?: number } = () => ({});

const store = () => tableStore.getState();
const stored = () => kinds(backEnd.context.store);
const onServer = (id: string) => stored().tables.find(COMPTOIR.id, id);
const table = (id: string) => store().tables.find((each) => each.id === floorPlan.currentFloorId(id));
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const load = () => floorPlan.loadFloorPlanFromBackend();

/** What another till does to a table. */
const elsewhere = (id: string, changes: object) => {
  const before = stored().tables.get(COMPTOIR.id, id);
  return stored().tables.put(COMPTOIR.id, { ...before, ...changes, version: before.version + 1 });
};

beforeAll(async () => {
  globalThis.indexedDB = new IDBFactory();
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request, reply) => {
        if (request.method === "GET" || !request.url.includes("/floor/")) return;

        writes.push(`${request.method} ${request.url.replace("/api/admin/floor/", "")}`);
        const { status, delay = 0 } = treat(request.method, request.url);
        await new Promise((resolve) => setTimeout(resolve, delay));
        if (status) return reply.status(status).send({ message: "Refus" });
      });
    },
  });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  businessStore.setState({ features: { ...businessStore.getState().features, sharedFloorPlan: true }, isLoaded: true });
  channel = io(backEnd.url, { auth: { token }, transports: ["websocket"] });
  channel.onAny((event: string, payload: unknown) => {
    const [, what, change] = event.split(":") as [string, string, "created" | "updated" | "deleted"];
    if (what === "room") floorPlan.applyFloorRoomEvent(change, payload);
    if (what === "table") floorPlan.applyFloorTableEvent(change, payload);
    if (what === "decor") floorPlan.applyFloorDecorEvent(change, payload);
  });
  await new Promise<void>((resolve) => channel.on("connect", resolve));
});
beforeEach(async () => {
  await load();
  writes = [];
});
afterEach(async () => {
  treat = () => ({});
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  tableStore.setState({ sessions: {} });
  await load();
});
afterAll(async () => {
  channel.disconnect();
  await backEnd.dispose();
});

const place = (item: { x: number; y: number } | undefined) => item && [item.x, item.y];

it("leaves a table where it was dragged last, though the network is slow and tells of the first place late", async () => {
  treat = () => ({ delay: 150 });
  floorPlan.moveTable("table-1", 40, 600);
  floorPlan.moveTable("table-1", 200, 600);
  floorPlan.updateTable("table-1", { name: "Un" });
  expect(table("table-1")).toMatchObject({ x: 200, name: "Un" });
  await vi.waitFor(() => expect(place(onServer("table-1"))).toEqual([40, 600]));
  await vi.waitFor(() => expect(onServer("table-1")).toMatchObject({ x: 200, y: 600, name: "Un" }));
  await vi.waitFor(() => expect(table("table-1")).toMatchObject({ x: 200, version: onServer("table-1")?.version }));
  expect([writes, table("table-1")?.unsent, toasts()]).toEqual([
    ["PATCH tables/table-1", "PATCH tables/table-1"],
    undefined,
    [],
  ]);
});

it("brings what was moved and made offline to the server before it reads the plan", async () => {
  await backEnd.stop();
  floorPlan.moveTable("table-2", 60, 640);
  const room = floorPlan.addRoom("Étage");
  const made = floorPlan.addTable({ name: "E1", seats: 2, roomId: room }) ?? "";
  store().openSession(made, 3);
  floorPlan.moveTable(made, 500, 500);
  await vi.waitFor(() => expect(table("table-2")?.pendingSync).toBe(true));
  await load();
  expect([place(table("table-2")), place(table(made))]).toEqual([
    [60, 640],
    [500, 500],
  ]);
  await backEnd.restart();
  await vi.waitFor(async () => {
    await load();
    expect(place(onServer(floorPlan.currentFloorId(made)))).toEqual([500, 500]);
  });
  await load();
  const id = floorPlan.currentFloorId(made);
  expect(id).not.toContain("offline-temp");
  expect([place(onServer("table-2")), store().sessions[id], store().sessions[made]]).toMatchObject([
    [60, 640],
    { couverts: 3, tableId: id },
    undefined,
  ]);
  expect(store().tables.filter(({ name }) => name === "E1")).toHaveLength(1);
  expect(store().rooms.map(({ name }) => name)).toEqual(["Salle", "Terrasse", "Étage"]);
  store().closeSession(id);
  floorPlan.removeRoom(room);
  await vi.waitFor(() => expect(stored().rooms.list(COMPTOIR.id)).toHaveLength(2));
});

it("makes a table once, moved before its creation was answered, and takes its guests to the server's id", async () => {
  treat = (method) => ({ delay: method === "POST" ? 150 : 0 });
  let isLost = false;
  backEnd.faults.dropAnswer = ({ method, url }) =>
    method === "POST" && url.includes("/floor/") && !isLost && (isLost = true);
  const id = floorPlan.addTable({ name: "N1", seats: 2, roomId: "salle" }) ?? "";
  store().openSession(id, 2);
  floorPlan.moveTable(id, 700, 600);
  await vi.waitFor(async () => {
    await load();
    expect(place(onServer(floorPlan.currentFloorId(id)))).toEqual([700, 600]);
  });
  expect(
    stored()
      .tables.list(COMPTOIR.id)
      .filter(({ name }) => name === "N1"),
  ).toHaveLength(1);
  expect(store().tables.filter(({ name }) => name === "N1")).toHaveLength(1);
  expect(Object.keys(store().sessions)).toEqual([floorPlan.currentFloorId(id)]);

  // Guests sit there: it cannot be taken away under them.
  expect(floorPlan.removeTable(id)).toBe(false);
  store().closeSession(floorPlan.currentFloorId(id));
  const before = table(id);
  expect(floorPlan.removeTable(id)).toBe(true);
  await vi.waitFor(() => expect(onServer(before?.id ?? "")).toBeUndefined());
  if (before) floorPlan.restoreTable(before);
  await vi.waitFor(() => expect(onServer(floorPlan.currentFloorId(id))).toMatchObject({ name: "N1", x: 700 }));
  expect(floorPlan.removeTable(id)).toBe(true);
  expect(store().tables.some(({ name }) => name === "N1")).toBe(false);
});

it("lets whoever was first have the field that both changed, and says so", async () => {
  elsewhere("table-4", { name: "Quatre", seats: 8 });
  floorPlan.moveTable("table-4", 500, 640);
  await vi.waitFor(() => expect(onServer("table-4")).toMatchObject({ name: "Quatre", seats: 8, x: 500, y: 640 }));
  await vi.waitFor(() => expect(table("table-4")).toMatchObject({ name: "Quatre", x: 500 }));
  expect(toasts()).toEqual([]);

  elsewhere("table-4", { x: 660 });
  floorPlan.moveTable("table-4", 500, 660);
  await vi.waitFor(() => expect(place(table("table-4"))).toEqual([660, 640]));
  expect(toasts()).toEqual(["Cette table a été modifiée sur un autre appareil."]);
});

it("keeps a colleague's place whole when the table was moved on, straight down, before the answer came", async () => {
  treat = () => {
    if (writes.length === 1) floorPlan.moveTable("table-7", 220, 260);
    if (writes.length === 2) elsewhere("table-7", { x: 230 });
    return {};
  };

  floorPlan.moveTable("table-7", 220, 250);
  await vi.waitFor(() => expect(toasts()).toEqual(["Cette table a été modifiée sur un autre appareil."]));
  expect([place(table("table-7")), place(onServer("table-7"))]).toEqual([
    [230, 250],
    [230, 250],
  ]);
});

it("says what the server refused", async () => {
  treat = () => ({ status: 403 });
  floorPlan.moveTable("table-5", 900, 640);
  floorPlan.addDecor({ type: "plant", roomId: "salle" });
  await vi.waitFor(() => expect(toasts()).toEqual(["Refus", "Refus"]));
  treat = () => ({});
  await load();
  expect([place(table("table-5")), store().decor.filter(({ type }) => type === "plant").length]).toEqual([
    [680, 40],
    4,
  ]);
});

it("keeps a table that was deleted elsewhere for as long as guests sit at it", async () => {
  store().openSession("table-t1", 2);
  stored().tables.remove(COMPTOIR.id, "table-t1");
  await load();
  expect(table("table-t1")).toMatchObject({ name: "T1", isGone: true, roomId: "terrasse" });
  floorPlan.applyFloorRoomEvent("deleted", { roomId: "terrasse" });
  expect(table("table-t1")).toMatchObject({ roomId: "salle" });
  await load();
  store().closeSession("table-t1");
  expect([table("table-t1"), store().history[0]?.tableName]).toEqual([undefined, "T1"]);
});

it("shows the table of guests who were being seated, or moved there, when it was deleted elsewhere", () => {
  for (const tableId of ["table-t4", "table-t5"]) floorPlan.applyFloorTableEvent("deleted", { tableId });
  expect([table("table-t4"), table("table-t5")]).toEqual([undefined, undefined]);
  store().openSession("table-t4", 2);
  expect(table("table-t4")).toMatchObject({ name: "T4", isGone: true });
  expect(store().transferSession("table-t4", "table-t5")).toBe(true);
  expect([table("table-t4"), table("table-t5")?.name]).toEqual([undefined, "T5"]);
});

it("has a table back whose guests are served at another till", async () => {
  const status = { id: "table-t3", status: "OPEN", openedAt: "", covers: 2, total: 40, deviceId: "another-till" };
  const statuses = backEnd.context.store.kind<typeof status>("table-status", { state: ({ deviceId }) => deviceId });
  statuses.put(COMPTOIR.id, status);
  expect(floorPlan.removeTable("table-t3")).toBe(true);
  await vi.waitFor(() =>
    expect(toasts()).toEqual(["Cette table a une addition ouverte : encaisse-la avant de la supprimer."]),
  );
  await vi.waitFor(() => expect(table("table-t3")).toBeDefined());
  statuses.remove(COMPTOIR.id, "table-t3");
});

it("takes a room away and brings it back with its guests", async () => {
  backEnd.knowAdditions();
  const reserved = stored().reservations.create(COMPTOIR.id, {
    customerName: "Martin",
    customerPhone: null,
    customerEmail: null,
    date: "2030-01-01T19:00:00.000Z",
    partySize: 2,
    status: "CONFIRMED",
    source: "PHONE",
    notes: null,
    tableId: "table-t3",
    createdAt: "",
  });

  store().openSession("table-t2", 4);
  const room = store().rooms[1];
  const [tables, decor] = [
    store().tables.filter(({ roomId }) => roomId === "terrasse"),
    store().decor.filter(({ roomId }) => roomId === "terrasse"),
  ];

  floorPlan.removeRoom("terrasse");
  expect(table("table-t2")).toMatchObject({ roomId: "salle", isGone: true });
  if (room) floorPlan.restoreRoom(room, 1, tables, decor);
  await vi.waitFor(() =>
    expect(
      stored()
        .rooms.list(COMPTOIR.id)
        .map(({ name }) => name)
        .sort(),
    ).toEqual(["Salle", "Terrasse"]),
  );
  await vi.waitFor(() =>
    expect(stored().tables.list(COMPTOIR.id, { state: floorPlan.currentFloorId("terrasse") })).toHaveLength(
      tables.length,
    ),
  );
  expect(stored().reservations.get(COMPTOIR.id, reserved.id).tableId).toBe(floorPlan.currentFloorId("table-t3"));
  const id = floorPlan.currentFloorId("table-t2");
  expect([store().sessions[id]?.couverts, table("table-t2")?.isGone, Object.keys(store().sessions)]).toEqual([
    4,
    undefined,
    [id],
  ]);
});

it("keeps the till's own plan for when the restaurant shares none any more", async () => {
  storage.remove("caisse_floor_own_plan");
  tableStore.setState({ rooms: [{ ...DEFAULT_ROOM, name: "Chez nous" }], tables: [...DEFAULT_TABLES], decor: [] });
  await load();
  expect(store().rooms[0]?.name).toBe("Salle");
  const { features } = businessStore.getState();
  businessStore.setState({ features: { ...features, sharedFloorPlan: false } });
  await load();
  businessStore.setState({ features });
  expect([store().rooms[0]?.name, store().tables.length]).toEqual(["Chez nous", 10]);
});
