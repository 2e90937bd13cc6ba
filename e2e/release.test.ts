import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { gunzipSync, gzipSync } from "node:zlib";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { verifyJournal } from "../server/fiscal/journal";
import { salesRows } from "../server/fiscal/salesExport";
import { desktopShell } from "../shell/desktopShell";
import { fetchedAhead, openTill, startTill, type Till, watchErrors } from "./harness";

/*
 * What stands on the disks of restaurants since the first release: the data file of a server, and all that a till keeps
 * in the middle of an evening, cut off from it. Every later version has to go on from there, so both stay as they are.
 *
 * Until that release, whoever stores something else writes them anew: `rm -r e2e/release`, and run this journey.
 */
const KEPT = fileURLToPath(new URL("./release/", import.meta.url));
const DATA = join(KEPT, "varno.db.gz");
const DEVICE = join(KEPT, "device.json.gz");
/** In the place of the server's address, which differs each time. */
const ADDRESS = "http://till.test:1";
/** Nothing depends on what they show. */
const PICTURES = /data:image[^"\\]*/g;

const webDir = fileURLToPath(new URL("../dist", import.meta.url));
const folders: string[] = [];
const start = (dataDir: string): Promise<Till> =>
  startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "varno-release-"));
  folders.push(folder);
  return folder;
}

afterAll(() => folders.forEach((folder) => rmSync(folder, { recursive: true, force: true })));

const tap = (page: Page, dish: RegExp) => page.locator("main .tile").filter({ hasText: dish }).first().click();

async function payCash(page: Page): Promise<void> {
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await page.waitForFunction(() => localStorage.getItem("caisse_cart") === "[]");
}

async function write(): Promise<void> {
  const dataDir = newFolder();
  const till = await start(dataDir);
  const page = await openTill(till);
  await fetchedAhead(page);
  await tap(page, /terrine de campagne/i);
  await payCash(page);

  // Two guests have their soups, and have just chosen a dessert.
  await page.goto(`${till.server.url}/#/tables`);
  await page.locator("#table-table-5").click();
  await page
    .getByRole("dialog", { name: "Ouverture de table" })
    .getByRole("button", { name: "Ouvrir la table" })
    .click();
  await page
    .getByRole("button", { name: /^Entrées/i })
    .first()
    .click();
  await tap(page, /Soupe/i);
  await tap(page, /Soupe/i);
  await page.getByRole("button", { name: "Envoyer en cuisine (2)" }).click();
  await page.getByText("Envoyé").first().waitFor();
  await page
    .getByRole("button", { name: /^Desserts/i })
    .first()
    .click();
  await tap(page, /Fondant/i);

  // The next sale waits for the server, and its ticket for the kitchen's printer.
  await till.server.stop();
  await page.evaluate(() => (window.location.hash = "#/manual"));
  await tap(page, /terrine de campagne/i);
  await payCash(page);
  await tap(page, /terrine de campagne/i);
  // The second copies of it all are made a moment later.
  await page.waitForTimeout(2000);
  const device = JSON.stringify(await page.context().storageState({ indexedDB: true }));
  mkdirSync(KEPT);
  writeFileSync(DEVICE, gzipSync(device.replaceAll(till.server.url, ADDRESS).replaceAll(PICTURES, "data:,")));
  writeFileSync(DATA, gzipSync(readFileSync(join(dataDir, "varno.db"))));
  await till.close();
}

beforeAll(async () => {
  if (!existsSync(KEPT)) await write();
}, 120_000);

async function open() {
  const dataDir = newFolder();
  writeFileSync(join(dataDir, "varno.db"), gunzipSync(readFileSync(DATA)));
  const till = await start(dataDir);
  const device = gunzipSync(readFileSync(DEVICE)).toString().replaceAll(ADDRESS, till.server.url);
  const page = await (await till.newDevice({ storageState: JSON.parse(device) })).newPage();
  return { dataDir, till, page };
}

it("sells, serves and accounts on with what the first release has left on the till and on the server", async () => {
  const { dataDir, till, page } = await open();
  const { store } = till.server.context;
  const errors = watchErrors(page);

  await page.goto(`${till.server.url}/#/manual`);
  await page.getByRole("button", { name: /à voir$/ }).click();
  const toSeeTo = page.getByRole("dialog", { name: "À voir" });
  await toSeeTo.getByText("Bons de cuisine à vérifier").waitFor();
  await toSeeTo.getByRole("button", { name: "Fermer" }).click();
  await page.getByRole("button", { name: /^Encaisser 8,50/ }).waitFor();
  const sales = () => [...salesRows(store, COMPTOIR.id, {})].slice(1).map((row) => [row[3], row[6], row[9]]);
  await expect.poll(sales).toEqual(Array.from({ length: 2 }, () => ["Vente", "Espèces", 8.5]));
  await payCash(page);
  await expect.poll(() => sales().length).toBe(3);

  await page.goto(`${till.server.url}/#/tables`);
  await page.locator("#table-table-5").click();
  await page.getByRole("article", { name: /Soupe/ }).waitFor();
  await page.getByRole("button", { name: "Envoyer en cuisine (1)" }).click();
  const spool = join(dataDir, "printers", "cuisine");
  const tickets = () =>
    readdirSync(spool)
      .filter((name) => name.endsWith(".txt"))
      .map((name) => readFileSync(join(spool, name), "utf8"));

  await expect.poll(() => tickets().filter((ticket) => ticket.includes("Fondant"))).toHaveLength(1);

  expect(await verifyJournal(store, COMPTOIR.id)).toEqual({ valid: true, totalOrders: 3 });
  expect(errors).toEqual([]);
  await till.close();
});

it("touches nothing of a device on which a newer version has worked, and says so", async () => {
  const { till, page } = await open();
  await page.goto(`${till.server.url}/confidentialite.html`);
  const stored = () => page.evaluate(() => ({ ...localStorage }));
  await page.evaluate(() => localStorage.setItem("caisse_storage_version", "99"));
  const before = await stored();
  await page.goto(`${till.server.url}/#/manual`);
  await page.getByText("Cette page est trop ancienne").waitFor();
  await page.getByRole("button", { name: "Recharger" }).click();
  await page.getByText("Cette page est trop ancienne").waitFor();
  expect(await stored()).toEqual(before);
  await till.close();
});
