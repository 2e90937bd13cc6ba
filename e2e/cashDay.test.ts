import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { strFromU8, unzipSync } from "fflate";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { demoClient, startReadingThread } from "../server/testing/demoClient";
import { desktopShell } from "../shell/desktopShell";
import { fetchedAhead, knowAdditions, openCash, openTill, startTill, type Till, unlock } from "./harness";
import { findViolations } from "./screens";

const dataDir = mkdtempSync(join(tmpdir(), "varno-cash-day-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;
let page: Page;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
  await startReadingThread(till.server);
  page = await openTill(till);
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const paper = (): string => {
  const spool = join(dataDir, "printers", "comptoir");
  const last = readdirSync(spool)
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .at(-1);

  return last ? readFileSync(join(spool, last), "utf8") : "";
};

/** Sells on this page's drawer, in every way in which an order can be paid; gives some of it back. */
async function tradeAllDay() {
  const deviceId = await page.evaluate(() => localStorage.getItem("brivon_device_id") ?? "");
  const call = demoClient(till.server, "claire", deviceId);
  const order = async (price: number, more: object = {}) =>
    (
      await call("POST", "/api/orders", {
        restaurantId: COMPTOIR.id,
        items: [],
        customItems: [{ name: "Plat", price, quantity: 1 }],
        ...more,
      })
    ).body.order as { id: string };

  const pay = async ({ id }: { id: string }, paymentMethod: string, paymentDetails: object = {}) => {
    await call("POST", "/api/payments/counter", { orderId: id });
    expect(
      (await call("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod, paymentDetails, deviceId }))
        .status,
    ).toBe(200);
  };

  const returned = await order(10);
  await pay(returned, "CASH");
  await call("POST", `/api/admin/orders/${returned.id}/refund`, { deviceId });
  const card = await order(20);
  await pay(card, "CARD");
  const { creditNote } = (
    await call("POST", "/api/admin/credit-notes", { orderId: card.id, amount: 5, reason: "Trop cuit" })
  ).body;

  await pay(await order(12.5), "COUNTER");
  await pay(await order(9), "MEAL_VOUCHER");
  await pay(await order(28, { tip: 2 }), "MIXED", {
    payments: [
      { method: "CASH", amount: 10 },
      { method: "CARD", amount: 20 },
    ],
  });
  await pay(await order(5), "CREDIT_NOTE", { creditNoteCode: creditNote.code });
  const deferred = await order(15, { paymentDeferred: true, customerName: "Ana" });
  await call("POST", "/api/admin/cash/deposits", { orderId: deferred.id, amount: 4, deviceId });
  await pay(deferred, "CASH");
}

async function moveCash(direction: RegExp, amount: string, note: string) {
  const dialog = page.getByRole("dialog", { name: "Mouvements de caisse" });
  await dialog.getByRole("button", { name: direction }).click();
  await dialog.getByLabel("Montant").fill(amount);
  await dialog.getByLabel("Note").fill(note);
  await dialog.getByRole("button", { name: /^Enregistrer/ }).click();
  await dialog.getByText(note).waitFor();
}

/** What stands beside each label of a report. */
const rowsOf = async (report: Locator): Promise<Record<string, string>> =>
  Object.fromEntries(
    await report
      .locator("dl")
      .first()
      .locator("> div")
      .evaluateAll((rows) =>
        rows.map((row) => [
          row.querySelector("dt")?.textContent ?? "",
          (row.querySelector("dd")?.textContent ?? "").trim(),
        ]),
      ),
  );

async function download(name: string): Promise<Buffer> {
  const [file] = await Promise.all([page.waitForEvent("download"), page.getByRole("button", { name }).click()]);
  return readFileSync(await file.path());
}

/** The text of one file of a spreadsheet, which is a zip. */
const unzipped = (zip: Buffer, name: string): string => strFromU8(unzipSync(zip)[name] ?? new Uint8Array());

it("closes a day to the cent: on screen, on paper, in CSV and in the spreadsheet, and starts the next one clean", async () => {
  await tradeAllDay();
  await page.getByRole("button", { name: "Mouvement", exact: true }).click();
  await moveCash(/^Sortie/, "20", "=1+1");
  await moveCash(/^Entrée/, "50", "rouleaux");
  await page.getByRole("dialog", { name: "Mouvements de caisse" }).getByRole("button", { name: "Fermer" }).click();

  await page.getByRole("button", { name: "Cloture", exact: true }).click();
  const closing = page.getByRole("dialog", { name: "Cloture de caisse" });
  await page.keyboard.type("200", { delay: 90 });
  await closing.getByRole("button", { name: "Cloturer la caisse" }).click();
  await closing.getByText("Rapport Z — Clôture").waitFor();
  // 20 − 5 + 12.50 + 9 + 28 + 5 + 15; the float of 150 with 10 + 15 of sales, 50 put in and 20 taken out.
  expect(await rowsOf(closing)).toEqual({
    "CA session": "84.50 €",
    Espèces: "25.00 €",
    Carte: "52.50 €",
    Commandes: "7",
    Pourboires: "2.00 €",
    "Entrees caisse": "54.00 €",
    "Sorties caisse": "24.00 €",
    "Especes attendues": "205.00 €",
    "Fond ouverture": "150.00 €",
    "Fond fermeture": "200.00 €",
    "Ecart de caisse": "-5.00 €",
  });

  await closing.getByRole("button", { name: "Imprimer ticket Z" }).click();
  await vi.waitFor(() => expect(paper()).toContain("84.50"), 10_000);
  for (const amount of ["25.00", "52.50", "54.00", "24.00", "205.00", "150.00", "200.00", "-5.00"])
    expect(paper()).toContain(amount);

  // The closed till goes back to whoever comes next, and counts its drawer from the beginning.
  await closing.getByRole("button", { name: "Fermer" }).last().click();
  await unlock(page);
  await openCash(page, 200);
  await page.getByRole("button", { name: "Cloture", exact: true }).click();
  await closing.getByRole("button", { name: "Voir rapport X" }).click();
  await closing.getByText("CA en cours").waitFor();
  expect(await rowsOf(closing)).toMatchObject({
    "CA en cours": "0.00 €",
    Commandes: "0",
    "Sorties caisse": "0.00 €",
    "Especes attendues": "200.00 €",
  });
  await closing.getByRole("button", { name: "Retour" }).click();
  await closing.getByRole("button", { name: "Annuler" }).click();

  await page.evaluate(() => {
    location.hash = "#/cash-reports";
  });
  const lines = (await download("Z CSV")).toString("utf8").split("\n");
  const cells = lines.map((line) => line.split(";").map((cell) => cell.replace(/^"|"$/g, "")));
  expect(Object.fromEntries(cells.filter(([section]) => section === "resume").map((row) => [row[6], row[7]]))).toEqual({
    "CA total TTC": "84.50",
    Especes: "25.00",
    "Carte / TPE / Comptoir": "52.50",
    Commandes: "7",
    Pourboires: "2.00",
    "Entrees caisse": "54.00",
    "Sorties caisse": "24.00",
    "Especes attendues": "205.00",
    "Fond ouverture": "150.00",
    "Fond fermeture": "200.00",
    "Ecart caisse": "-5.00",
  });
  expect(cells.filter(([section]) => section === "mouvement").map((row) => [row[10], row[12]])).toEqual(
    expect.arrayContaining([
      ["OUT", "20.00"],
      ["IN", "50.00"],
      ["IN", "4.00"],
      ["OUT", "4.00"],
    ]),
  );

  const sheet = unzipped(await download("Z Excel"), "xl/worksheets/sheet1.xml");
  for (const value of [84.5, 25, 52.5, 7, 2, 54, 24, 205, 150, 200, -5]) expect(sheet).toContain(`<v>${value}</v>`);
});

it("closes a tablet that broke from another till, and has the sale that it could not send in a closing", async () => {
  await knowAdditions(till, page);
  const tablet = await openTill(till, COMPTOIR.members[1]);
  await tablet
    .getByRole("button", { name: /^Entrées/i })
    .first()
    .waitFor();
  await fetchedAhead(tablet);
  await tablet.context().setOffline(true);
  await tablet
    .locator("main .tile")
    .filter({ hasText: /Terrine/i })
    .first()
    .click();
  await tablet.getByRole("button", { name: /^Encaisser/ }).click();
  await tablet
    .getByRole("button", { name: /^Espèces/ })
    .first()
    .click();
  await tablet.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await tablet.waitForFunction(() => (localStorage.getItem("caisse_offline_queue") ?? "").includes("terrine"));

  await page.getByRole("button", { name: "Actualiser" }).first().click();
  await page.getByText(/^Ouverte le .+ par Karim/).waitFor();
  expect(await findViolations(page)).toEqual([]);
  await page.getByRole("button", { name: /^Compter/ }).click();
  const closing = page.getByRole("dialog", { name: "Cloture de caisse" });
  await page.keyboard.type("150", { delay: 90 });
  expect(await findViolations(page)).toEqual([]);
  await closing.getByRole("button", { name: "Cloturer la caisse" }).click();
  await closing.getByText("Rapport Z — Clôture").waitFor();
  expect(await rowsOf(closing)).toMatchObject({ "CA session": "0.00 €", "Ecart de caisse": "+0.00 €" });
  await closing.getByRole("button", { name: "Fermer" }).last().click();
  await page.getByText(/^Ouverte le .+ par Karim/).waitFor({ state: "detached" });

  await tablet.context().setOffline(false);
  await tablet.getByText(/^Cette caisse a été clôturée le .+ par Claire/).waitFor({ timeout: 60_000 });
  expect(await findViolations(tablet)).toEqual([]);
  await tablet.waitForFunction(() => localStorage.getItem("caisse_offline_queue") === "[]");
  await tablet.context().close();

  await page.getByRole("button", { name: "Cloture", exact: true }).click();
  await page.keyboard.type("200", { delay: 90 });
  await closing.getByRole("button", { name: "Cloturer la caisse" }).click();
  await closing.getByText("Rapport Z — Clôture").waitFor();
  expect(await rowsOf(closing)).toMatchObject({ "CA session": "8.50 €", Commandes: "1", "Ecart de caisse": "+0.00 €" });

  // Switched off with the report on the screen: the next morning is not Claire's.
  await page.reload();
  await page.getByText("Qui est à la caisse ?").waitFor();
});
