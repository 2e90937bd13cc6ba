import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR, demoPassword } from "../server/demo/signIn";
import { kinds } from "../server/model";
import {
  fetchedAhead,
  keptOnDevice,
  openProfile,
  openTill,
  signIn,
  startTill,
  type Till,
  unlock,
  watchErrors,
} from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("opens under the page's own content policy without an error", async () => {
  const page = await (await till.newDevice()).newPage();
  const errors = watchErrors(page);
  await page.goto(till.server.url);
  await page.getByText("VARNO").first().waitFor();
  expect(errors).toEqual([]);
});

it("asks for its files once, and for what an update changes each time", async () => {
  const ask = (path: string) =>
    fetch(`${till.server.url}/${path}`).then(({ ok, headers }) => ok && headers.get("cache-control"));
  const files = (await (await fetch(`${till.server.url}/assets.json`)).json()) as string[];
  expect(files.length).toBeGreaterThan(100);
  expect([...new Set(await Promise.all(files.map(ask)))]).toEqual(["public, max-age=31536000, immutable"]);
  const changing = ["", "index.html", "sw.js", "assets.json", "manifest.webmanifest"];
  expect([...new Set(await Promise.all(changing.map(ask)))]).toEqual(["public, max-age=0"]);
});

it("brings the licences of other people's code and fonts along", async () => {
  const text = await (await fetch(`${till.server.url}/licenses.txt`)).text();
  const named = Array.from(text.matchAll(/^## (\S+) - /gm), ([, name]) => name);
  const { dependencies } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8")) as {
    dependencies: Record<string, string>;
  };
  // Those of the back end, and of a crash-report service, which this build has not.
  const elsewhere = /^(@fastify\/.*|@sentry\/browser|fastify|libsql|socket\.io|tsx)$/;
  const inTheTill = Object.keys(dependencies).filter((name) => !elsewhere.test(name));
  expect(named).toEqual(expect.arrayContaining([...inTheTill, "tailwindcss"]));
  expect(text).toMatch(/SIL OPEN FONT LICENSE/);
});

it("keeps every file on the device but the reader of iPhone photos, and that one from its first use on", async () => {
  const page = await (await till.newDevice()).newPage();
  await page.goto(till.server.url);
  await keptOnDevice(page);
  const away = () =>
    page.evaluate(async () => {
      const files = (await (await fetch("assets.json")).json()) as string[];
      const kept = await Promise.all(files.map((file) => caches.match(file)));
      return files.filter((_, index) => !kept[index]);
    });

  const [reader = "", ...others] = await away();
  expect([reader, others]).toEqual([expect.stringMatching(/heic/), []]);
  await page.evaluate(async (file) => void (await (await fetch(file)).blob()), reader);
  await expect.poll(away).toEqual([]);
});

it("has its menu without a network though its register was never opened", async () => {
  const device = await till.newDevice();
  const page = await device.newPage();
  await page.goto(till.server.url);
  await signIn(page);
  await unlock(page);
  await page.getByRole("dialog", { name: "Ouverture de caisse" }).waitFor();
  await Promise.all([keptOnDevice(page), fetchedAhead(page)]);

  await device.setOffline(true);
  await page.reload();
  await page.getByRole("button", { name: "Caisse", exact: true }).click();
  await page.getByRole("button", { name: /^Desserts/i }).waitFor();
  await device.close();
});

it("comes by itself when the server went away while the page was loading", async () => {
  const page = await (await till.newDevice()).newPage();
  let lost = 0;
  await page.route(/\/assets\/.*\.js$/, (route) => (lost++ === 0 ? route.abort() : route.continue()));
  await page.goto(till.server.url);
  await page.getByLabel("Email").waitFor();
  expect(lost).toBeGreaterThan(1);
});

it("reports failures over other connections than its calls, so that a silent line cannot take them all", async () => {
  const reports = new Set<number | undefined>();
  const calls = new Set<number | undefined>();
  let isIll = false;
  const watched = await startTill({
    extend: (app) =>
      void app.addHook("onRequest", async ({ url, socket }, reply) => {
        (url === "/api/client-errors" ? reports : calls).add(socket.remotePort);
        if (isIll && url.startsWith("/api/admin/")) return reply.status(500).send({});
      }),
  });

  try {
    const page = await openTill(watched);
    isIll = true;
    await page.reload();
    await expect.poll(() => reports.size).toBeGreaterThan(0);
    expect([...reports].filter((port) => calls.has(port))).toEqual([]);
  } finally {
    await watched.close();
  }
});

/**
 * A web host of its own, on which the till is updated. While its files are away, it answers "done" and shows a page
 * instead of each of them, as the sign-in of a wifi does.
 */
async function startWebHost() {
  const built = fileURLToPath(new URL("../dist", import.meta.url));
  const types: Record<string, string> = {
    ".js": "text/javascript",
    ".css": "text/css",
    ".html": "text/html",
    ".json": "application/json",
  };
  const host = { url: "", isUpdated: false, areFilesAway: false, close: () => void server.close() };

  const server = createServer(({ url = "/" }, response) => {
    const path = new URL(url, "http://localhost").pathname.replace(/\/$/, "/index.html");

    if (host.areFilesAway && path.startsWith("/assets/")) {
      response.writeHead(200, { "content-type": "text/html" }).end("<h1>Bienvenue sur notre wifi</h1>");
      return;
    }

    try {
      // The next build is the same one, with other names for all its code.
      const file = readFileSync(join(built, path.replace(".next.js", ".js")));
      const type = types[extname(path)];
      const text = type && host.isUpdated ? file.toString().replaceAll(/(-[\w-]{8})\.js\b/g, "$1.next.js") : file;
      response.writeHead(200, type ? { "content-type": type } : {}).end(text);
    } catch {
      response.writeHead(404).end();
    }
  });

  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  host.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return host;
}

it("opens after an update during which a wifi answered every file with its sign-in page", async () => {
  const host = await startWebHost();

  try {
    const page = await (await till.newDevice()).newPage();
    await page.goto(host.url);
    await keptOnDevice(page);
    Object.assign(host, { isUpdated: true, areFilesAway: true });
    const refused = page.waitForEvent("console", (message) => message.text().includes("MIME type"));
    await page.reload();
    await refused;
    host.areFilesAway = false;
    await page.getByLabel("Email").waitFor();
  } finally {
    host.close();
  }
});

it("has the sales of the last seconds after its battery ran out", async () => {
  const folder = mkdtempSync(join(tmpdir(), "varno-battery-"));
  const paid = () =>
    kinds(till.server.context.store)
      .orders.list(COMPTOIR.id)
      .filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED")
      .map(({ total }) => total);

  const open = async () => {
    const device = await openProfile(folder);
    const page = await device.newPage();
    await page.goto(`${till.server.url}/#/manual`);
    // Whoever was at the till may still be.
    const lock = page.getByText("Qui est à la caisse ?");
    await lock
      .or(page.getByRole("button", { name: /^Encaisser/ }))
      .or(page.getByLabel("Email"))
      .first()
      .waitFor();
    if ((await lock.count()) > 0) await unlock(page);
    return { device, page };
  };

  const sell = async (page: Page) => {
    await page
      .getByText(/terrine de campagne/i)
      .first()
      .click();
    await page.getByRole("button", { name: /^Encaisser/ }).click();
    await page.keyboard.press("F1");
    await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  };

  /** Nothing is closed: the browser ends where it is. */
  const cutPower = async (page: Page) => {
    const isGone = new Promise((resolve) => page.context().on("close", resolve));
    const browser = await page.context().newCDPSession(page);
    browser.send("Browser.crash").catch(() => undefined);
    await isGone;
  };

  try {
    // Signed in and its drawer open for days: all of that is on the disk. A page without the till is soon closed again.
    const evening = await openProfile(folder);
    const page = await evening.newPage();
    await page.goto(`${till.server.url}/confidentialite.html`);
    await page.evaluate(
      async ([email, password]) => {
        const deviceId = "caisse-battery";
        const ask = async (path: string, body: object, token = "") =>
          (
            await fetch(path, {
              method: "POST",
              headers: { "content-type": "application/json", authorization: `Bearer ${token}` },
              body: JSON.stringify(body),
            })
          ).json();
        const { token, user } = await ask("/api/auth/login", { email, password, deviceId });
        await ask("/api/admin/cash/open", { openingFloat: 150, deviceId }, token);
        const stored = {
          brivon_device_id: deviceId,
          caisse_token: token,
          caisse_user: JSON.stringify(user),
          caisse_api_url: "",
          caisse_last_restaurant_id: user.restaurantId,
          caisse_storage_kept: "[]",
        };

        for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
      },
      [COMPTOIR.members[0]?.email, demoPassword()],
    );
    await evening.close();

    // Sold while the server is away: nobody else knows of it.
    const first = await open();
    await first.page
      .getByText(/terrine de campagne/i)
      .first()
      .waitFor();
    await keptOnDevice(first.page);
    await till.server.stop();
    await sell(first.page);
    await first.page
      .getByText(/^Vente OFF-\w+ enregistree hors-ligne/)
      .first()
      .waitFor();
    await first.page.waitForTimeout(1000);
    await cutPower(first.page);
    await till.server.restart();
    const second = await open();
    await expect.poll(paid, { timeout: 30_000 }).toEqual([8.5]);

    // Paid, and the till had no answer.
    till.server.faults.dropAnswer = ({ url }) => url.includes("/confirm");
    await sell(second.page);
    await expect.poll(paid).toHaveLength(2);
    await second.page.waitForTimeout(1000);
    await cutPower(second.page);
    till.server.faults.dropAnswer = () => false;
    const third = await open();
    await third.page
      .getByText(/^Commande #\d+ (deja|bien) encaiss/)
      .first()
      .waitFor();
    expect(await third.page.getByRole("button", { name: /^Encaisser/ }).isDisabled()).toBe(true);
    await third.device.close();
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }
}, 120_000);
