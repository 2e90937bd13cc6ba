// @vitest-environment node
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestServer, type TestServer } from "../testing/testServer";
import { playWaiter } from "./waiterApp";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

it("serves a table from the command line", async () => {
  const lines: string[] = [];
  const play = (...args: string[]) => playWaiter(args, { url: server.url, say: (line) => lines.push(line) });
  await play("order", "t3", "2xfrites", "burger-comptoir:saignant=sans sel");
  await play("cancel", "T3", "frites");
  await play("bill", "T3");
  await play("move", "T3", "T5");
  lines.length = 0;
  await play("tables");
  expect(lines.filter((line) => /^T[35] /.test(line))).toEqual([
    "T3          -",
    "T5          bill asked for, 2 guests, 21.40 to pay",
  ]);
  await expect(play("order", "T99", "frites")).rejects.toThrow("There is no table");
});
