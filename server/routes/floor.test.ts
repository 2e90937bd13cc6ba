import { io, type Socket } from "socket.io-client";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
let claire: DemoClient;
let otherTill: Socket;
const heard: Array<[event: string, payload: unknown]> = [];
const floor = (method: string, path: string, body?: unknown) => claire(method, `/api/admin/floor/${path}`, body);

beforeAll(async () => {
  server = await startTestServer();
  claire = demoClient(server);
  otherTill = io(server.url, { auth: { token: demoClient(server, "lea").token }, transports: ["websocket"] });
  otherTill.onAny((event: string, payload: unknown) => heard.push([event, payload]));
  await new Promise<void>((resolve) => otherTill.on("connect", resolve));
});
afterAll(async () => {
  otherTill.disconnect();
  await server.dispose();
});

const table = { name: "12", seats: 4, x: 10, y: 20, width: 110, height: 110, rotation: 0, shape: "round" };

it("shares one plan: what one till changes, the others hear and find again", async () => {
  const rooms = (await floor("GET", "rooms")).body.data;
  expect(rooms.map((room: { name: string; tables: unknown[] }) => [room.name, room.tables.length])).toEqual([
    ["Salle", 12],
    ["Terrasse", 8],
  ]);

  const room = (await floor("POST", "rooms", { name: "Étage", order: 2 })).body.data;
  const created = (await floor("POST", `rooms/${room.id}/tables`, table)).body.data;
  const corners = [
    { x: 0, y: 0 },
    { x: 200, y: 200 },
  ];
  const wall = (
    await floor("POST", `rooms/${room.id}/decor`, {
      kind: "polywall",
      x: 0,
      y: 0,
      width: 200,
      height: 200,
      points: corners,
    })
  ).body.data;

  await floor("PATCH", `rooms/${room.id}`, { canvasWidth: 1800 });
  const moved = (await floor("PATCH", `tables/${created.id}`, { x: 300, version: created.version })).body.data;
  await floor("PATCH", `decor/${wall.id}`, { x: 50 });
  await floor("PUT", "overview", { backgroundImage: "/uploads/plan.png" });

  expect((await floor("GET", "rooms")).body.data[2]).toMatchObject({
    name: "Étage",
    canvasWidth: 1800,
    tables: [{ ...table, x: 300, version: moved.version }],
    decor: [{ kind: "polywall", x: 50, points: corners }],
  });
  expect((await floor("GET", "overview")).body.data).toEqual({ backgroundImage: "/uploads/plan.png" });

  await floor("DELETE", `rooms/${room.id}`);
  expect((await floor("DELETE", `rooms/${room.id}`)).status).toBe(200);
  expect((await floor("PATCH", `tables/${created.id}`, { x: 1, version: 2 })).status).toBe(404);
  await expect
    .poll(() => heard.map(([event]) => event))
    .toEqual([
      "floor:room:created",
      "floor:table:created",
      "floor:decor:created",
      "floor:room:updated",
      "floor:table:updated",
      "floor:decor:updated",
      "floor:overview:updated",
      "floor:room:deleted",
    ]);
  expect(heard[4]?.[1]).toMatchObject({ tableId: created.id, x: 300 });
  expect(heard[5]?.[1]).toMatchObject({ decorId: wall.id, kind: "polywall", width: 200 });
});

it("tells nothing more to a member who was removed", async () => {
  const gone = new Promise((resolve) => otherTill.on("disconnect", resolve));
  await claire("DELETE", "/api/admin/employees/lea");
  expect(await gone).toBe("io server disconnect");
});

it("gives back the table as it stands to whoever changes an old copy of it", async () => {
  const [{ tables }] = (await floor("GET", "rooms")).body.data;
  const { id, version } = tables[0];
  expect((await floor("PATCH", `tables/${id}`, { y: 77, version })).body.data.version).toBe(version + 1);
  const late = await floor("PATCH", `tables/${id}`, { y: 5, version });
  expect([late.status, late.body.data]).toMatchObject([409, { id, y: 77, version: version + 1 }]);
});
