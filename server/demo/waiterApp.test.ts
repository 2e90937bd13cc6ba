// @vitest-environment node
import { afterAll, beforeAll, expect, it } from "vitest";
import { kinds, optionNames } from "../model";
import { startTestServer, type TestServer } from "../testing/testServer";
import { longId } from "./comptoir";
import { COMPTOIR } from "./signIn";
import { playWaiter } from "./waiterApp";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

it("serves a table from the command line", async () => {
  const lines: string[] = [];
  const play = (...args: string[]) => playWaiter(args, { url: server.url, say: (line) => lines.push(line) });
  // One run goes through an amount ("2x"), an option after the colon and a note after the equals
  // sign; "t3" and "T3" have to mean the same table.
  await play("order", "t3", "2xfrites", "burger-comptoir:saignant=sans sel");
  await play("cancel", "T3", "frites");
  await play("bill", "T3");
  await play("move", "T3", "T5");
  // Drops what the earlier commands said, so that the lines checked below come from "tables"
  // alone.
  lines.length = 0;
  await play("tables");
  // The bill has moved with its guests: T3 is left with a dash, and T5 shows what remains after
  // one of the two frites was cancelled.
  expect(lines.filter((line) => /^T[35] /.test(line))).toEqual([
    "T3          -",
    "T5          bill asked for, 2 guests, 21.40 to pay",
  ]);
  await expect(play("order", "T99", "frites")).rejects.toThrow("There is no table");
});

it("orders a dish with what it usually has, unless something else of it is named", async () => {
  await playWaiter(["order", "T4", "pita", "pita:tomates,harissa"], { url: server.url, say: () => undefined });
  const pitas = kinds(server.context.store)
    .orders.list(COMPTOIR.id)
    .flatMap(({ items }) => items)
    .filter(({ productId }) => productId === longId("pita"));

  // Naming tomatoes and harissa turns the usual salad and onions into "Sans ...", while harissa
  // simply takes the place of the white sauce.
  expect(pitas.map(optionNames)).toEqual([
    ["Salade", "Tomates", "Oignons rouges", "Sauce blanche"],
    ["Tomates", "Sans Salade", "Sans Oignons rouges", "Harissa"],
  ]);
});
