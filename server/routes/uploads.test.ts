import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
let token = "";

beforeAll(async () => {
  server = await startTestServer();
  const { sessions } = server.context;
  token = sessions.open(
    "bistro",
    sessions.accounts.create("bistro", {
      email: "ana@bistro.test",
      name: "Ana",
      role: "CASHIER",
      active: true,
      passwordDigest: "",
      createdAt: "2026-01-01",
    }),
  );
});
afterAll(() => server.dispose());

const PNG = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

async function upload(
  content: string | Buffer,
  {
    name = "photo.png",
    type = "image/png",
    field = "image",
    headers = { authorization: `Bearer ${token}` } as Record<string, string>,
  } = {},
) {
  const form = new FormData();
  form.append(field, new File([new Uint8Array(Buffer.from(content))], name, { type }));
  const response = await fetch(`${server.url}/api/upload`, { method: "POST", headers, body: form });
  return { status: response.status, body: (await response.json()) as { url?: string } };
}

it("stores a photo under a name of its own and shows it to everyone", async () => {
  const { body } = await upload(PNG, { name: "../../varno.db", type: "image/jpeg" });
  expect(body.url).toMatch(/^\/uploads\/[0-9a-f-]{36}\.png$/);
  expect(existsSync(join(server.dataDir, body.url ?? ""))).toBe(true);
  await server.restart();
  const shown = await fetch(`${server.url}${body.url}`);
  expect([shown.headers.get("content-type"), shown.headers.get("x-content-type-options")]).toEqual([
    "image/png",
    "nosniff",
  ]);
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(PNG);
});

it("takes no photo beyond what a restaurant's photos may fill", async () => {
  const { store } = server.context;
  const used = store.setting("bistro", "upload-bytes", 0);
  expect(used).toBeGreaterThan(0);
  store.saveSetting("bistro", "upload-bytes", 2 * 1024 ** 3);
  expect((await upload(PNG)).status).toBe(413);
  store.saveSetting("bistro", "upload-bytes", used);
  expect((await upload(PNG)).status).toBe(200);
});

it("takes nothing but photos of people who are signed in, and gives out nothing else", async () => {
  const script = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>';
  expect((await upload(script)).status).toBe(415);
  expect((await upload(PNG, { field: "file" })).status).toBe(400);
  expect((await upload(PNG, { headers: {} })).status).toBe(401);
  expect((await upload(Buffer.concat([PNG, Buffer.alloc(20 * 1024 * 1024)]))).status).toBe(413);
  expect((await upload(Buffer.concat([PNG, Buffer.alloc(8 * 1024 * 1024)]))).status).toBe(200);
  for (const path of ["..%2fvarno.db", "%2e%2e%2fvarno.db", "varno.db"])
    expect((await fetch(`${server.url}/uploads/${path}`)).status).toBe(404);
});
