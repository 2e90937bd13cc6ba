import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { demoClient } from "../server/testing/demoClient";
import { startTestServer, type TestServer } from "../server/testing/testServer";
import { desktopShell } from "../shell/desktopShell";
import { openCash, signIn, startTill, type Till, unlock, watchErrors } from "./harness";

/** Gives the page, and knows no restaurant. */
let till: Till;
let plain: TestServer;
beforeAll(async () => {
  [till, plain] = await Promise.all([startTill({ additions: true, demo: "none" }), startTestServer({ plain: true })]);
});
afterAll(() => Promise.all([till.close(), plain.dispose()]));

const isShown = (picture: Locator) =>
  expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => Math.min(image.naturalWidth, image.clientWidth)), {
      timeout: 20_000,
    })
    .toBeGreaterThan(0);

it("works with a plain server at another address, which allows two headers and shows no date", async () => {
  const device = await till.newDevice();
  const page = await device.newPage();
  const errors = watchErrors(page);
  const fromServer = `img[src^="${plain.url}"]`;
  await page.goto(till.server.url);
  await page.getByRole("button", { name: "Paramètres avancés" }).click();
  await page.getByLabel("Serveur API").fill(plain.url);
  await signIn(page);
  await unlock(page);
  await openCash(page);
  expect(await page.evaluate(async (url) => (await fetch(`${url}/health`)).headers.get("date"), plain.url)).toBeNull();

  const board = await device.newPage();
  const boardErrors = watchErrors(board);
  await board.goto(`${till.server.url}/#/queue`);
  await page.bringToFront();
  await page.getByPlaceholder("Rechercher un article...").fill("Limonade");
  await page
    .getByRole("button", { name: /^Limonade/i })
    .first()
    .click();
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await page.getByRole("dialog", { name: "Encaisser" }).waitFor();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await page.getByText("Commande encaissee").first().waitFor();
  const [order, ...others] = kinds(plain.context.store).orders.list(COMPTOIR.id);
  expect([order?.paymentStatus, others]).toEqual(["SUCCEEDED", []]);

  // Both windows hear of it on their channels.
  const { token } = demoClient(plain);
  const colleagueSaves = (path: string, body: object) =>
    fetch(plain.url + path, {
      method: "PUT",
      headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });

  await colleagueSaves(`/api/admin/kds/${order?.id}/status`, { status: "READY" });
  await board
    .getByRole("region", { name: "Pret !" })
    .getByText(order?.displayOrderNumber ?? "", { exact: true })
    .waitFor();
  await colleagueSaves("/api/admin/settings/business-features", { features: { kiosk: true, tables: false } });
  await page.getByRole("button", { name: "Tables", exact: true }).waitFor({ state: "detached" });

  await page.goto(`${till.server.url}/#/kiosks`);
  await page.getByRole("tab", { name: "Visuels" }).click();
  await page.getByRole("button", { name: "Ajouter un visuel" }).click();
  const slide = page.getByRole("region", { name: "Diapositive" });
  await slide
    .locator('input[type="file"]')
    .setInputFiles({ name: "vitrine.png", mimeType: "image/png", buffer: await page.screenshot() });
  await page.getByRole("button", { name: "Envoyer sans recadrer" }).click();
  await isShown(slide.locator(fromServer));
  await slide.getByLabel("Titre").fill("Vitrine");
  await slide.getByRole("button", { name: "Valider" }).click();
  await page.getByRole("button", { name: "Enregistrer le carrousel" }).click();
  await page.getByText("Carrousel enregistré").waitFor();

  const image = new URL((await page.locator(fromServer).first().getAttribute("src")) ?? "").pathname;
  kinds(plain.context.store).products.patch(COMPTOIR.id, order?.items[0]?.productId ?? "", { image });
  plain.context.realtime.emit(COMPTOIR.id, "menu:updated", {});
  await page.goto(`${till.server.url}/#/manual`);
  await page.getByPlaceholder("Rechercher un article...").fill("Limonade");
  await isShown(page.locator(fromServer).first());

  await page.goto(`${till.server.url}/#/settings?section=comptabilite`);
  await page.getByRole("button", { name: "Cette année" }).click();
  const [file] = await Promise.all([
    page.waitForEvent("download"),
    page.waitForRequest(/\/fec\?from=\d{4}-01-01/),
    page.getByRole("button", { name: /^Exporter le FEC/ }).click(),
  ]);

  expect(readFileSync(await file.path(), "utf8")).toMatch(/JournalCode/);

  expect([...errors, ...boardErrors].filter((error) => /CORS/.test(error))).toEqual([]);
  expect(plain.missed).toEqual([]);
}, 120_000);

it("stays with the restaurant's server on a computer with its own printers, whatever windows are opened and reloaded in an outage", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "varno-desktop-"));
  const desktop = await startTill({
    additions: true,
    dataDir,
    extend: desktopShell({ dataDir, webDir: fileURLToPath(new URL("../dist", import.meta.url)), printerPort: 0 }),
  });
  const device = await desktop.newDevice();
  const page = await device.newPage();
  await page.goto(desktop.server.url);
  await page.getByRole("button", { name: "Paramètres avancés" }).click();
  await page.getByLabel("Serveur API").fill(plain.url);
  await signIn(page);
  await unlock(page);
  await openCash(page);
  const board = await device.newPage();
  await board.goto(`${desktop.server.url}/#/queue`);
  await board.getByRole("region", { name: "Pret !" }).waitFor();
  await page.bringToFront();

  const storedServer = () => page.evaluate(() => localStorage.getItem("caisse_api_url"));

  const sell = async () => {
    await page.getByPlaceholder("Rechercher un article...").fill("Limonade");
    await page
      .getByRole("button", { name: /^Limonade/i })
      .first()
      .click();
    await page.getByRole("button", { name: /^Encaisser/ }).click();
    await page.getByRole("dialog", { name: "Encaisser" }).waitFor();
    await page.keyboard.press("F1");
    await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  };

  plain.faults.dropAnswer = () => true;

  for (const _reload of [1, 2]) {
    await page.reload();
    await page.getByPlaceholder("Rechercher un article...").waitFor();
    expect(await storedServer()).toBe(plain.url);
  }

  const salesBefore = kinds(plain.context.store).orders.list(COMPTOIR.id).length;
  await sell();
  await page
    .getByText(/hors ligne/i)
    .first()
    .waitFor();
  plain.faults.dropAnswer = () => false;
  await expect
    .poll(() => kinds(plain.context.store).orders.list(COMPTOIR.id).length, { timeout: 20_000 })
    .toBe(salesBefore + 1);

  await board.close();
  await desktop.close();
  rmSync(dataDir, { recursive: true, force: true });
}, 120_000);
