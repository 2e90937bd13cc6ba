/*
 * Puts one customer's details into many kinds of record through the API, has her forgotten, and
 * checks that the files on disk no longer hold them. Each set-up write is kept as a closure with
 * its own idempotency key and sent again after the deletion, which must add no records. The steps
 * depend on their order: write, restart, prove the data is there, delete, repeat, stop, search,
 * then restart to check that the books survived.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.dispose());

const PHONE = "06 39 98 77 41";
const ZOE = {
  name: "Zoe Quenneville",
  phone: PHONE,
  email: "zq@poste.example",
  addressLine1: "9 impasse des Tilleuls",
  notes: "Sonner chez Aubertin",
};
/**
 * The optional spaces let one pattern find the number as 0639987741, as typed in PHONE and in the
 * +33 form.
 */
const HER_DATA = /quenneville|98 ?77 ?41|zq@poste|tilleuls|aubertin/gi;

/**
 * Reading as latin1 turns each byte into one character, so a binary file can be searched as text.
 * A file without a match gives null, and a Set made of null is empty.
 */
const foundInFolder = () =>
  readdirSync(server.dataDir)
    .filter((name) => name.startsWith("varno."))
    .flatMap((name) => [...new Set(readFileSync(join(server.dataDir, name), "latin1").match(HER_DATA))]);

it("leaves nothing of a forgotten customer in the data file, and does no repeated call twice", async () => {
  const repeats: Array<() => Promise<{ status: number }>> = [];

  async function write(method: string, path: string, body: object) {
    // The key counts the writes already kept, so writes must be awaited one after another: two at
    // once would share a key. A repeat sends the key of its first call.
    const headers = { "idempotency-key": `write-${repeats.length}` };
    const send = () => demoClient(server, "claire", "till-1", headers)(method, path, body);
    const answer = await send();
    expect([path, answer.status < 300 || answer.body]).toEqual([path, true]);
    repeats.push(send);
    return answer.body;
  }

  const order = async (more: object) =>
    (
      await write("POST", "/api/orders", {
        restaurantId: COMPTOIR.id,
        items: [{ productId: "the", quantity: 5 }],
        ...more,
      })
    ).order.id as string;

  async function pay(orderId: string) {
    await write("POST", "/api/payments/counter", { orderId });
    await write("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "till-1" });
    return orderId;
  }

  // Created under another name and then renamed, so the stored answer to this call holds a name
  // that the record no longer has.
  const { id } = (await write("POST", "/api/admin/customers", { ...ZOE, name: "Zoe Quenneville-Roy" })).customer;
  await write("PUT", `/api/admin/customers/${id}`, { name: ZOE.name });
  const own = await pay(await order({ customerId: id }));
  const phoned = await pay(await order({ customerName: ZOE.name, customerPhone: "+33 6 39 98 77 41" }));
  for (const orderId of [own, phoned])
    await write("POST", "/api/admin/credit-notes", { orderId, amount: 2, reason: "Froid" });
  const account = kinds(server.context.store).loyaltyAccounts.findByRef("0639987741")?.record.id;
  await write("POST", `/api/admin/loyalty/accounts/${account}/adjust`, { points: 300, reason: "Geste" });
  // Camille's order, paid in part with Zoe's points: forgetting Zoe may drop the redemption but
  // not Camille's name.
  const friends = await pay(await order({ customerId: "camille-roux", loyaltyRedeem: { phone: PHONE, points: 100 } }));
  const shared = { orderIds: [await order({})], shareKeys: ["tbl:4:noon:0639987741:0"] };
  await write("POST", "/api/admin/table-loyalty-shares", {
    shareKey: shared.shareKeys[0],
    orderIds: shared.orderIds,
    phone: PHONE,
    customerName: ZOE.name,
    amountPaid: 19.5,
  });
  await write("POST", "/api/admin/table-loyalty-shares/allocate", shared);
  await pay(shared.orderIds[0] ?? "");
  await write("POST", "/api/admin/table-loyalty-shares/settle", shared);
  await write("POST", "/api/admin/reservations", {
    customerName: "Mme Quenneville",
    customerEmail: ZOE.email,
    date: new Date(server.context.now().getTime() + 86_400_000).toISOString(),
    partySize: 2,
  });
  expect(
    (await write("POST", "/api/admin/assistant/chat", { message: "Qui sont mes meilleurs clients de l'année ?" }))
      .answer,
  ).toContain(ZOE.name);
  await server.restart();
  // Without this check, a search that never matches would make the empty result at the end
  // meaningless.
  expect(foundInFolder()).toContain("Quenneville");

  expect((await demoClient(server)("DELETE", `/api/admin/customers/${id}`)).status).toBe(200);
  const count = () =>
    server.context.store.db
      .prepare("SELECT kind, COUNT(*) FROM records WHERE kind <> 'session' GROUP BY kind")
      .raw()
      .all();
  const before = count();
  for (const repeat of repeats) expect((await repeat()).status).toBeLessThan(300);
  expect(count()).toEqual(before);
  // The erasure is asked for with eraseAtStop, so the files are searched after the stop.
  await server.stop();
  expect(foundInFolder()).toEqual([]);

  await server.restart();
  const owner = demoClient(server);
  // The discount outlives the points: 100 of them at 5 euros per hundred bring 19.5 down to 14.5.
  expect((await owner("GET", `/api/admin/orders/${friends}`)).body.order).toMatchObject({
    customerName: "Camille Roux",
    total: 14.5,
  });
  expect(JSON.stringify((await owner("GET", "/api/admin/fiscal/chain-status")).body)).toContain('"valid":true');
});
