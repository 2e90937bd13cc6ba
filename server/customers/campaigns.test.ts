/*
 * Exercises bulk offers and payment reminders over HTTP, with small functions standing in for the
 * messengers. Each test starts its own server with the messengers it needs and `afterEach`
 * disposes of it, so a test has to assign `server` itself. What the messenger received is compared
 * with what the API answers, because a repeated request may report a sending without causing
 * another one.
 */
import { randomUUID } from "node:crypto";
import { afterEach, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import type { Message } from "../kernel/api";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
afterEach(() => server.dispose());

const CAMPAIGNS = "/api/admin/campaigns";
const offer = { name: "Rentrée", channel: "EMAIL", segment: "all", subject: "Un café offert", message: "À bientôt" };

it("sends nothing without an account to send with, and says so", async () => {
  server = await startTestServer();
  const owner = demoClient(server);
  expect((await owner("GET", `${CAMPAIGNS}/channels`)).body).toEqual({ email: false, sms: false });
  expect((await owner("POST", CAMPAIGNS, offer)).body.code).toBe("CHANNEL_NOT_CONFIGURED");
  expect((await owner("GET", CAMPAIGNS)).body.data).toEqual([]);
  expect((await demoClient(server, "lea")("GET", CAMPAIGNS)).status).toBe(403);
});

it("reaches each customer who agreed once, however often a lost answer is asked for again", async () => {
  const sent: Message[] = [];
  server = await startTestServer({
    messengers: {
      EMAIL: async (message) => {
        // The wait stretches the delivery over several turns of the event loop, so that other
        // requests can arrive while it runs.
        await new Promise((done) => setTimeout(done, 5));
        // Recorded before the result is returned: the refused message to nadia counts in `sent`
        // too.
        sent.push(message);
        return !message.to.startsWith("nadia");
      },
    },
  });
  const owner = demoClient(server);
  await owner("PATCH", "/api/admin/customers/yuki-tanaka/consent", { consentGiven: false });
  await owner("DELETE", "/api/admin/customers/samuel-okoye");
  const { recipients } = (await owner("POST", `${CAMPAIGNS}/preview`, { channel: "EMAIL", segment: "all" })).body;
  // "regular" needs more than two orders, which no customer has on a fresh server.
  expect((await owner("POST", `${CAMPAIGNS}/preview`, { channel: "EMAIL", segment: "regular" })).body.recipients).toBe(
    0,
  );

  const key = randomUUID();
  const send = () =>
    fetch(server.url + CAMPAIGNS, {
      method: "POST",
      headers: { authorization: `Bearer ${owner.token}`, "content-type": "application/json", "idempotency-key": key },
      body: JSON.stringify(offer),
    });

  // The server does the work but its answer is lost, so the client cannot know whether the
  // campaign left. Repeating with the same key has to be harmless.
  server.faults.dropAnswer = ({ method }) => method === "POST";
  await expect(send()).rejects.toThrow();
  server.faults.dropAnswer = () => false;
  const answers = await Promise.all([send(), send()]).then((all) =>
    Promise.all(all.map((answer) => answer.json() as Promise<{ data: object }>)),
  );

  // Both repeats get the finished counts. The one failure is nadia, for whom the messenger
  // returned false.
  for (const { data } of answers) expect(data).toMatchObject({ sentCount: recipients - 1, failedCount: 1 });
  expect(new Set(sent.map(({ to }) => to)).size).toBe(recipients);
  expect(sent).toHaveLength(recipients);
  expect(sent.map(({ to }) => to)).not.toContain("yuki.tanaka@example.com");
  expect((await owner("GET", CAMPAIGNS)).body.data).toHaveLength(1);
});

it("reminds the customer of an unpaid order once, and of nothing that is paid", async () => {
  const sent: Message[] = [];
  let now = new Date("2026-03-10T12:00:00Z");
  let works = false;
  server = await startTestServer({
    // `push` returns the new length, so this is true once `works` is set; until then nothing is
    // recorded and the sending fails.
    now: () => now,
    messengers: { SMS: async (message) => works && sent.push(message) > 0 },
  });
  const owner = demoClient(server);
  const items = [{ productId: "entrecote", quantity: 1 }];
  const order = async (more: object) =>
    (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items, paymentDeferred: true, ...more })).body
      .order;
  const due = await order({ customerId: "camille-roux" });
  const nobody = await order({ customerName: "Zoé" });
  await owner("POST", "/api/admin/cash/deposits", { orderId: due.id, amount: 6 });
  // The same order is named twice on purpose: it must give one message, or one skipped entry.
  const remind = async () =>
    (await owner("POST", "/api/admin/customer-reminders", { orderIds: [due.id, nobody.id, due.id] })).body;
  const unreachable = { orderId: nobody.id, reason: "NO_CHANNEL" };
  expect(await remind()).toEqual({ sent: 0, skipped: [{ orderId: due.id, reason: "FAILED" }, unreachable] });
  works = true;
  // Two calls at once and one after them, all at the same frozen time: each reports the reminder
  // as sent, yet one message leaves. The earlier failure did not use up the attempt.
  const answers = [...(await Promise.all([remind(), remind()])), await remind()];
  for (const answer of answers) expect(answer).toEqual({ sent: 1, skipped: [unreachable] });
  // An entrecote at 26.50 less the deposit of 6 leaves 20.50.
  expect(sent).toMatchObject([
    {
      to: "06 39 98 01 12",
      text: expect.stringMatching(
        /^Le Comptoir du Marché : il reste 20,50\s€ à régler pour votre commande n° 1 du 10\/03\/2026\.$/,
      ),
    },
  ]);
  // Half an hour later the same request is a new reminder, not a repeat.
  now = new Date("2026-03-10T12:30:00Z");
  await remind();
  expect(sent).toHaveLength(2);
});
