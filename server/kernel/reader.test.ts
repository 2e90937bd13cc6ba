/*
 * Checks the export of orders and the payment statistics over HTTP, then the Reader behind long
 * answers by itself. Both tests share one server and its data, so orders made in the first are
 * still there in the second. The first goes through rights, separation of restaurants and
 * refusals; the second fills the store, sells and asks while a file is under way, then closes a
 * reader in the middle of one.
 */
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { indexOrder } from "../orders/search";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { Reader, type SentFile } from "./reader";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

const EXPORT = "/api/admin/orders/export";

it("answers with the rights, the restaurant and the refusals of any other endpoint", async () => {
  const owner = demoClient(server);
  const { sessions } = server.context;
  // Puts "Thé" into this restaurant's export, which gives the check on the other restaurant's file
  // something to miss.
  await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "the", quantity: 1 }] });
  const file = await fetch(server.url + EXPORT, { headers: { authorization: `Bearer ${owner.token}` } });
  expect(file.headers.get("content-disposition")).toMatch(/^attachment; filename="commandes-.*csv"$/);
  // `[^]*` also crosses line breaks, which `.` would not: the heading and the sale stand on
  // different lines.
  expect(await file.text()).toMatch(/Numéro;Date[^]*Thé/);

  expect((await fetch(server.url + EXPORT)).status).toBe(401);
  expect(
    (await demoClient(server, "hugo")("GET", "/api/admin/stats/payment-methods?from=2026-01-01&to=2026-01-31")).status,
  ).toBe(403);
  expect(await owner("GET", "/api/admin/stats/payment-methods?from=soon&to=2026-01-31")).toMatchObject({
    status: 400,
    body: { code: "VALIDATION_ERROR", message: "Période invalide" },
  });
  const adele = sessions.open("kiosque-des-quais", sessions.accounts.get("kiosque-des-quais", "adele"));
  expect(
    await (await fetch(server.url + EXPORT, { headers: { authorization: `Bearer ${adele}` } })).text(),
  ).not.toContain("Thé");
});

it("writes a long file while others sell and ask, and never passes off a part of it as the whole", async () => {
  const owner = demoClient(server);
  const { store, sessions } = server.context;
  const { order } = (
    await owner("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [],
      customItems: [{ name: "Menu ".repeat(40), price: 9, quantity: 1 }],
    })
  ).body as { order: { id: string } };
  const sold = kinds(store).orders.get(COMPTOIR.id, order.id);
  const most = 12_000;
  // One transaction means one commit for all 12,000 copies instead of one for each.
  store.transaction(() => {
    for (let index = 0; index < most; index++) {
      const copy = { ...sold, id: `copy-${index}`, orderNumber: `copy-${index}` };
      kinds(store).orders.put(COMPTOIR.id, copy);
      indexOrder(store, COMPTOIR.id, copy);
    }
  });
  // `fetch` resolves with the headers. The body stays unread until `answer.text()`, so the sale
  // and the statistics below come while the file is still open.
  const answer = await fetch(server.url + EXPORT, { headers: { authorization: `Bearer ${owner.token}` } });
  expect(
    (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "the", quantity: 1 }] }))
      .status,
  ).toBe(200);
  expect((await owner("GET", "/api/admin/stats/payment-methods?from=2026-01-01&to=2026-01-31")).status).toBe(200);
  const lines = (await answer.text()).split("\r\n");
  // Counts distinct order numbers in the first column: a single lost copy would give 11,999.
  expect(new Set(lines.filter((line) => line.startsWith("copy-")).map((line) => line.split(";")[0])).size).toBe(most);

  const reader = new Reader(server.dataDir);
  const now = new Date();
  const session = { account: sessions.accounts.get(COMPTOIR.id, "claire"), restaurantId: COMPTOIR.id };
  // Resolves once the thread has named the file, with its content still to come.
  const ask = async () =>
    (
      (await reader.ask({
        name: `GET ${EXPORT}`,
        question: { session, restaurantId: COMPTOIR.id, params: {}, query: {}, now },
        now,
      })) as SentFile
    ).content;
  // Awaited before it can fail: it may break off while the thread is still ending.
  const isCut = expect(text(await ask())).rejects.toThrow(/ended/);
  // The thread's exit hands the waiting file a failure, "The reading thread ended", which destroys
  // the stream and makes `text` reject.
  await reader.close();
  await isCut;
  // The next question finds another thread.
  expect(await text(await ask())).toContain("copy-0");
  await reader.close();
}, 60_000);
