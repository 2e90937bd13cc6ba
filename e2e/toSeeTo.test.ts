import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { SIMULATOR_SETTING, type SimulatorSetting } from "../server/tpe/simulator";
import { desktopShell } from "../shell/desktopShell";
import { openTill, placeOf, placesOf, startTill, tap, type Till } from "./harness";
import { findViolations } from "./screens";

const dataDir = mkdtempSync(join(tmpdir(), "varno-to-see-to-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const setTerminal = (setting: SimulatorSetting) =>
  till.server.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, setting);
const setKitchenPrinter = (state: string) => writeFileSync(join(dataDir, "printers", "cuisine", "state"), state);

function changePrices(by: number): void {
  const { products } = kinds(till.server.context.store);
  for (const product of products.list(COMPTOIR.id))
    products.put(COMPTOIR.id, { ...product, price: product.price + by });
}

const button = (name: string | RegExp, within: Pick<Locator, "getByRole"> = page) =>
  within.getByRole("button", { name }).first();
const dialog = (name: string) => page.getByRole("dialog", { name });
const tile = (dish: string) => page.locator("main .tile > button:not(.tile-info)").filter({ hasText: dish });
const go = (address: string) => page.evaluate((hash) => void (location.hash = hash), address);
const fresh = () => page.locator(".toasts > *");
const sign = (count: number) => page.getByRole("banner").getByRole("button", { name: `${count} à voir` });

async function sell(dish: string, way: RegExp): Promise<void> {
  await button(/^Desserts/i).click();
  await tile(dish).click();
  await button(/^Encaisser/).click();
  await button(way, dialog("Encaisser")).click();
  await page.getByText("Panier vide").waitFor();
}

/** Somebody reads what lies over the page, until it leaves by itself. */
async function read(text: RegExp): Promise<void> {
  const message = fresh().filter({ hasText: text });
  await message.waitFor({ timeout: 60_000 });
  await message.waitFor({ state: "detached" });
}

it("leaves a phone's navigation to the finger, and says with the bill what its guests must hear", async () => {
  page = await openTill(till, undefined, { viewport: { width: 390, height: 780 }, hasTouch: true });

  const openTable = async (name: string) => {
    await go("#/tables");
    await button(new RegExp(`^${name}\\b`)).click();
    await button("Ouvrir la table", dialog("Ouverture de table")).click();
  };

  await openTable("4");
  const other = page.url();
  await openTable("5");
  await button(/^Desserts/i).click();
  await tile("Crêpes").click();
  changePrices(1);
  await button(/^Table 5 ·/).click();
  let answer = () => {};
  const isAtNextTable = new Promise<void>((resolve) => (answer = resolve));
  await page.route("**/api/orders", (route) => isAtNextTable.then(() => route.continue()), { times: 1 });
  await button(/^Envoyer en cuisine/).click();
  await page.goto(other);
  await button(/^Desserts/i).waitFor();
  answer();

  // It leads to table 5, and lies over the way to the other tables.
  const message = fresh().filter({ hasText: "Préviens les clients" });
  await message.waitFor();
  expect(await message.getByRole("button", { name: "C'est noté" }).count()).toBe(0);
  const tables = page.getByRole("navigation").getByText("Tables", { exact: true });
  await tap(page, await placeOf(tables), (await page.evaluate(() => performance.now())) + 3000);
  await page.waitForURL(/#\/tables$/);
  await page.goto(other);
  await message.waitFor({ state: "detached" });
  expect(page.url()).toBe(other);
  await sign(1).waitFor();

  await go("#/tables");
  await button(/^5\b/).click();
  await button(/^Table 5 ·/).click();
  await button(/^Appeler l'addition/).click();
  const bill = dialog("Addition de la table");
  await button("C'est noté", bill.locator("div").filter({ hasText: "Préviens les clients" })).click();
  await sign(1).waitFor({ state: "detached" });
  await button("Tout sélectionner", bill).click();
  await button(/^TPE externe/, bill).click();
  await bill.waitFor({ state: "detached" });

  // Whoever has given the money back at once has one touch to do, where there is room for it.
  await page.setViewportSize({ width: 1024, height: 768 });
  await go("#/history");
  await page.locator("main tbody tr").first().click();
  await button("Rembourser la commande").click();
  await button("Confirmer", page.getByRole("alertdialog")).click();
  await fresh().filter({ hasText: "à rendre depuis le TPE externe" }).waitFor();
  await button("C'est noté", fresh()).evaluate(
    (noted: HTMLElement) => new Promise<void>((done) => setTimeout(() => done(noted.click()), 1600)),
  );
  await fresh().first().waitFor({ state: "detached" });
  expect(await page.getByRole("button", { name: /à voir$/ }).count()).toBe(0);
  await page.context().close();
});

it("covers nothing of a tablet's noon, and forgets nothing, through a reload too", async () => {
  page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, hasTouch: true });
  const places = () => placesOf(["Sur place", "A emporter", "Livraison", "Cloture"].map((name) => button(name)));
  const before = await places();
  setTerminal({ outcome: "refuse", seconds: 0 });
  await sell("Dame blanche", /^Carte/);
  await read(/Paiement refusé.*conservee en attente paiement/);
  await sign(1).waitFor();
  expect(await places()).toEqual(before);

  await page.setViewportSize({ width: 768, height: 1024 });
  setKitchenPrinter("off");
  await sell("Dame blanche", /^TPE externe/);
  await sign(2).waitFor();

  const away = /\/api\/|\/health/;
  await page.context().route(away, (route) => route.abort());
  for (const dish of ["Dame blanche", "Crème", "Tarte", "Crêpes", "Fondant"]) await sell(dish, /^TPE externe/);
  changePrices(-1);
  await page.context().unroute(away);
  await read(/la différence y est comptée(?:.*OFF-){5}/s);
  await expect.poll(() => fresh().count(), { timeout: 20_000 }).toBe(0);

  await page.reload();
  const waiting = page.getByRole("banner").getByRole("button", { name: /à voir$/ });
  await waiting.waitFor();
  expect(await findViolations(page)).toEqual([]);
  // A dialog that is still coming has pale colours.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await waiting.click();
  const list = dialog("À voir");
  await list.getByText("Bons de cuisine à vérifier").waitFor();
  expect(await findViolations(page)).toEqual([]);
  setKitchenPrinter("ok");
  await button("Imprimer maintenant", list).click();
  await list.getByText("Bons de cuisine à vérifier").waitFor({ state: "detached" });

  // The order whose card was refused is paid: nobody has to note that.
  setTerminal({});
  await list.getByTitle("Ouvrir").click();
  const order = page.getByLabel("Details de la commande");
  // Whoever has come by the message has read it: said again, it would push the ways to pay off the screen.
  await button(/^TPE externe/, order).waitFor();
  expect(await order.getByText(/Paiement refusé/).count()).toBe(0);
  await button(/^TPE externe/, order).click();
  await waiting.waitFor({ state: "detached" });
  await page.context().close();
});
