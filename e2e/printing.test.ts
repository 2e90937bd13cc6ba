import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { COMPTOIR, demoPassword } from "../server/demo/signIn";
import { desktopShell } from "../shell/desktopShell";
import { printerPortsOfThisMachine } from "../shell/printer/network";
import { fetchedAhead, openCash, openTill, signIn, startTill, type Till, unlock } from "./harness";

const dataDir = mkdtempSync(join(tmpdir(), "varno-printing-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const spool = (printer: string) => join(dataDir, "printers", printer);
const tickets = (printer: string) =>
  readdirSync(spool(printer))
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .map((name) => readFileSync(join(spool(printer), name), "utf8"));
const setState = (printer: string, state: string) => writeFileSync(join(spool(printer), "state"), state);
beforeEach(() => setState("cuisine", "ok"));

/** An order that a customer placed at the table, as the server announces it to every till. */
async function orderFromTable(dish: string): Promise<void> {
  const send = async (path: string, body: unknown, token?: string) => {
    const headers = { "content-type": "application/json", ...(token ? { authorization: `Bearer ${token}` } : {}) };

    return (await (
      await fetch(till.server.url + path, { method: "POST", headers, body: JSON.stringify(body) })
    ).json()) as { token?: string; order?: object };
  };

  const { token } = await send("/api/auth/login", {
    email: COMPTOIR.members[0]?.email,
    password: demoPassword(),
    clientApp: "caisse-app",
    deviceId: "test",
  });
  const { order } = await send(
    "/api/orders",
    {
      restaurantId: COMPTOIR.id,
      items: [],
      customItems: [{ name: dish, price: 9, quantity: 2 }],
      kitchenNote: "Table 4 — sans sel",
    },
    token,
  );

  till.server.context.realtime.emit(COMPTOIR.id, "order:created", { ...order, source: "TABLE_QR" });
}

/** Sells one dish for cash. */
async function sell(page: Page): Promise<void> {
  await page
    .getByText(/terrine de campagne/i)
    .first()
    .click();
  await page
    .getByRole("button", { name: /^Encaisser/ })
    .first()
    .click();
  await page
    .getByRole("button", { name: /Espèces/ })
    .first()
    .click();
  await page
    .getByRole("button", { name: /Valider/ })
    .last()
    .click();
}

it("opens the drawer and prints the receipt and the kitchen ticket of a sale", async () => {
  const page = await openTill(till);
  await sell(page);
  await vi.waitFor(() => expect([tickets("comptoir").length, tickets("cuisine").length]).toEqual([2, 1]), 10_000);
  expect(tickets("comptoir").join()).toMatch(
    /tiroir-caisse ouvert[\s\S]*Le Comptoir du Marché[\s\S]*1x Terrine de campagne[\s\S]*TOTAL TTC: +8\.50 €/,
  );
  for (const name of readdirSync(spool("cuisine")).filter((file) => file !== "state"))
    rmSync(join(spool("cuisine"), name));
  await page.context().close();
});

it("sells and prints on a page whose files are gone, because the program was updated meanwhile", async () => {
  const page = await openTill(till);
  await page.goto(`${till.server.url}#/more`);
  await page.reload();
  await fetchedAhead(page);
  await page.route("**/assets/**", (route) => route.fulfill({ status: 404 }));
  const before = [tickets("comptoir").length, tickets("cuisine").length];
  await page.evaluate(() => {
    window.location.hash = "#/manual";
  });
  await sell(page);
  await vi.waitFor(
    () =>
      expect([tickets("comptoir").length, tickets("cuisine").length]).toEqual([
        (before[0] ?? 0) + 2,
        (before[1] ?? 0) + 1,
      ]),
    10_000,
  );
  for (const name of readdirSync(spool("cuisine")).filter((file) => file !== "state"))
    rmSync(join(spool("cuisine"), name));
  await page.context().close();
});

it("brings out an order from a table once, with two tills open, and says when a ticket may be missing", async () => {
  const pages = await Promise.all([openTill(till), openTill(till)]);
  const isTold = (text: RegExp) => Promise.any(pages.map((page: Page) => page.getByText(text).first().waitFor()));
  // The order is only announced: a till that does not listen yet never hears of it.
  await expect.poll(() => till.server.context.realtime["io"]?.sockets.sockets.size, { timeout: 30_000 }).toBe(2);
  await orderFromTable("Gratin");
  await vi.waitFor(() => expect(tickets("cuisine")).toHaveLength(1), 10_000);
  expect(tickets("cuisine")[0]).toMatch(/TABLE 4[\s\S]*2x {2}Gratin[\s\S]*sans sel/);

  // It fails in the middle of a ticket: no till prints it again by itself.
  setState("cuisine", "maybe-sent");
  await orderFromTable("Quenelles");
  await isTold(/Imprimante sans confirmation pour : Cuisine/);
  setState("cuisine", "ok");
  await orderFromTable("Tarte");
  await vi.waitFor(() => expect(tickets("cuisine").at(-1)).toContain("2x  Tarte"), 10_000);
  expect(tickets("cuisine")).toHaveLength(3);

  setState("cuisine", "off");
  await orderFromTable("Salade");
  await isTold(/Imprimante injoignable pour la commande .* : le bon sortira automatiquement/);
  setState("cuisine", "ok");
  await vi.waitFor(() => expect(tickets("cuisine").at(-1)).toContain("2x  Salade"), 45_000);
  expect(tickets("cuisine")).toHaveLength(4);
  expect(await pages[0]?.evaluate(() => Object.keys(globalThis.varnoShell ?? {}))).toEqual([
    "backend",
    "config",
    "system",
    "printer",
  ]);
});

it("is a plain browser's till for everybody but this machine: receipts go to the browser's own dialogue", async () => {
  const device = await till.newDevice();
  await device.addInitScript(() => {
    globalThis.print = () => {
      (globalThis.top as Window & { printed?: string }).printed = document.body.innerText;
    };
  });
  const page = await device.newPage();
  await page.goto(till.server.url.replace("127.0.0.1", "till.test"));
  await signIn(page);
  await unlock(page);
  await openCash(page);
  const before = tickets("comptoir").length;
  await sell(page);
  const printed = await page.waitForFunction(() => (globalThis as typeof globalThis & { printed?: string }).printed);
  expect(await printed.jsonValue()).toMatch(/Le Comptoir du Marché[\s\S]*1x Terrine de campagne[\s\S]*8\.50€/);
  expect([await page.evaluate(() => typeof globalThis.varnoShell), tickets("comptoir").length]).toEqual([
    "undefined",
    before,
  ]);
});

it("leaves the whole payment free, whatever is still said of the sale before", async () => {
  setState("cuisine", "off");
  const page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 } });

  const ring = async () => {
    await page
      .getByText(/terrine de campagne/i)
      .first()
      .click();
    await page.getByRole("button", { name: /^Encaisser/ }).click();
  };

  await ring();
  await page.getByRole("button", { name: /^TPE externe/ }).click();
  await ring();
  const payment = page.getByRole("dialog", { name: "Encaisser" });
  await payment.getByRole("button", { name: /^Espèces/ }).waitFor();
  await page.getByText(/^Bon cuisine non imprime/).waitFor();

  const covered = await payment.getByRole("button").evaluateAll((buttons) =>
    buttons
      .filter((button) => {
        const { left, top, width, height } = button.getBoundingClientRect();
        return !button.contains(document.elementFromPoint(left + width / 2, top + height / 2));
      })
      .map((button) => button.textContent),
  );

  expect(covered).toEqual([]);
  await page.context().close();
});

it("goes on selling while tickets wait for a printer without paper", async () => {
  const sockets: Socket[] = [];
  const jammed = createServer((socket) => sockets.push(socket.pause().on("error", () => undefined)));
  const port = await new Promise<number>((resolve) =>
    jammed.listen(0, "127.0.0.1", () => resolve((jammed.address() as AddressInfo).port)),
  );

  printerPortsOfThisMachine.add(port);
  const page = await openTill(till);

  try {
    const waited = await page.evaluate(async (printerPath) => {
      const ticket = { orderNumber: "1", items: [], total: 0, date: new Date().toISOString(), printerPath };
      for (let count = 0; count < 10; count += 1) void globalThis.varnoShell?.printer?.print(ticket);
      await new Promise((resolve) => setTimeout(resolve, 500));
      const since = Date.now();
      await fetch("/", { cache: "no-store" });
      return Date.now() - since;
    }, `tcp://127.0.0.1:${port}`);

    expect(waited).toBeLessThan(10_000);
  } finally {
    await page.context().close();
    jammed.close();
    sockets.forEach((socket) => socket.destroy());
    printerPortsOfThisMachine.delete(port);
  }
});

it.each([
  "before the ticket has reached the printer's program",
  "before its answer comes",
  "and that program is started anew",
])("a receipt comes out once though the page is loaded anew %s", async (when) => {
  const isAnswerLost = when.startsWith("before its");
  const page = await openTill(till);
  const receipts = () => tickets("comptoir").filter((ticket) => ticket.includes("TOTAL TTC"));
  const known = receipts().length;
  let isHandedOver = false;
  // This page never gets an answer.
  await page.route("**/shell-bridge/printer/print", async (route) => {
    isHandedOver ||= route.request().postData()?.includes("comptoir") === true;
    if (isAnswerLost) await route.fetch().catch(() => undefined);
  });
  await sell(page);
  await page
    .getByText(/^Commande encaissee/)
    .first()
    .waitFor();
  await expect.poll(() => isHandedOver).toBe(true);
  await vi.waitFor(() => expect(receipts()).toHaveLength(known + Number(isAnswerLost)));
  if (when.endsWith("anew")) await till.server.restart();
  const address = page.url();
  await page.goto("about:blank");
  await page.unroute("**/shell-bridge/printer/print");
  await page.goto(address);
  // Nobody knows then whether it came out: somebody looks.
  if (when.endsWith("anew"))
    await page
      .getByRole("alert")
      .or(page.getByRole("status"))
      .filter({ hasText: /Ticket \d+ non imprimé/ })
      .getByRole("button", { name: "Imprimer" })
      .click();
  await vi.waitFor(() => expect(receipts()).toHaveLength(known + 1), 10_000);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(receipts()).toHaveLength(known + 1);
  await page.context().close();
});
