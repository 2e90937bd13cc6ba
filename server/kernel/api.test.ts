import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

it("answers its health, and survives a restart on the same port", async () => {
  expect(await (await fetch(`${server.url}/health`)).json()).toMatchObject({ status: "ok", db: "connected" });
  await server.restart();
  expect((await fetch(`${server.url}/health`)).status).toBe(200);
});

it("loses an answer when told to", async () => {
  server.faults.dropAnswer = ({ url }) => url === "/health";
  await expect(fetch(`${server.url}/health`)).rejects.toThrow();
  server.faults.dropAnswer = () => false;
});
