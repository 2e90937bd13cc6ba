import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { followSessionWithHeartbeat, heartbeatPlatform, sendDeviceHeartbeat, stopDeviceHeartbeat } from "./heartbeat";

let server: BackEnd;
const clashes = { left: 0 };
const beats: string[] = [];
beforeAll(async () => {
  server = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request, reply) => {
        if (request.url !== "/api/device/heartbeat") return;
        beats.push((request.body as { identifier: string }).identifier);
        if (clashes.left-- > 0) return reply.status(409).send({ code: "DEVICE_DUPLICATE", message: "" });
      });
    },
  });
});
afterAll(() => server.dispose());
afterEach(() => {
  stopDeviceHeartbeat();
  authStore.getState().logout();
  beats.length = 0;
  vi.restoreAllMocks();
});

function signIn() {
  const { sessions } = server.context;
  const account = sessions.accounts.get("bistro", server.addMember("bistro", `${Math.random()}@example.com`));
  authStore
    .getState()
    .setAuth(
      sessions.open("bistro", account),
      { id: account.id, email: account.email, name: null, role: "ADMIN", restaurantId: "bistro" },
      "",
    );
}

it("beats while a restaurant is signed in, and lists the till with the server", async () => {
  const stopFollowing = followSessionWithHeartbeat();
  await sendDeviceHeartbeat();
  expect(beats).toEqual([]);
  signIn();
  await vi.waitFor(() =>
    expect(server.context.store.kind("device").list("bistro")).toMatchObject([
      { identifier: getDeviceId(), type: "CAISSE", appVersion: "1.2.28" },
    ]),
  );
  stopFollowing();
});

it("takes a new identifier after one clash, and keeps quiet after two", async () => {
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
  signIn();
  const first = getDeviceId();
  clashes.left = 1;
  await sendDeviceHeartbeat();
  expect(getDeviceId()).not.toBe(first);
  expect(beats).toEqual([first, getDeviceId()]);
  expect(storage.get("caisse_device_heartbeat_conflict_identifier")).toBeNull();

  clashes.left = 2;
  await sendDeviceHeartbeat();
  expect(storage.get("caisse_device_heartbeat_conflict_identifier")).toBe(getDeviceId());
  const sent = beats.length;
  await sendDeviceHeartbeat();
  expect(beats).toHaveLength(sent);
});

it("refuses a second machine under the same identifier", async () => {
  signIn();
  const token = authStore.getState().token;

  const beat = async (hardwareId: string) => {
    const body = {
      type: "CAISSE",
      identifier: "copied",
      hardwareId,
      name: "Caisse",
      platform: "linux",
      appVersion: "1",
    };
    const { request } = await import("node:http");

    return new Promise((resolve) =>
      request(
        `${server.url}/api/device/heartbeat`,
        { method: "POST", headers: { authorization: `Bearer ${token}`, "content-type": "application/json" } },
        (answer) => resolve(answer.statusCode),
      ).end(JSON.stringify(body)),
    );
  };

  expect([await beat("A"), await beat("A"), await beat("B")]).toEqual([200, 200, 409]);
});

it.each([
  ["Mozilla/5.0 (Linux; Android 14)", "android"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X)", "macos"],
  ["Mozilla/5.0 (Windows NT 10.0)", "windows"],
  ["Something else", "web"],
])("names the platform of %s", (agent, platform) => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(agent);
  expect(heartbeatPlatform()).toBe(platform);
});
