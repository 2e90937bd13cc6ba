import type { Locator } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { openTill, signIn, startTill, type Till, unlock } from "./harness";

let till: Till;
let page: Awaited<ReturnType<typeof openTill>>;
beforeAll(async () => {
  till = await startTill();
  page = await openTill(till, undefined, { viewport: { width: 390, height: 780 }, hasTouch: true });
  await button(/^Desserts/).waitFor();
});
afterAll(() => till.close());

const button = (name: string | RegExp, within: Pick<Locator, "getByRole"> = page) =>
  within.getByRole("button", { name }).first();
const dialog = (name: string) => page.getByRole("dialog", { name });
const back = () => page.evaluate(() => window.history.back());
const isLeft = () => page.getByRole("heading", { name: "Plan de salle" }).waitFor();

const BOOKING = "**/api/payments/counter/confirm";

/** Payments stay under way until what it gives back is called. */
async function holdBookings(): Promise<() => void> {
  let book = () => {};
  const isBooked = new Promise<void>((resolve) => {
    book = resolve;
  });

  await page.route(BOOKING, (route) => isBooked.then(() => route.continue()), { times: 1 });
  return book;
}

/** What is sold now is sold after a look at the tables. */
beforeEach(async () => {
  await page.evaluate(() => void (location.hash = "#/tables"));
  await isLeft();
  await button("Caisse").tap();
  await button(/^Desserts/).tap();
});

it("closes one thing after the other before the page is left, and loses nothing", async () => {
  await button(/^Fondant/).tap();
  await page.getByPlaceholder("Rechercher un article...").tap();
  await button("Terminer").waitFor();
  await page.keyboard.type("burger");
  await back();
  await button("Terminer").waitFor({ state: "detached" });
  await page
    .getByRole("main")
    .getByRole("button", { name: /Options/ })
    .first()
    .tap();
  await dialog("Options du produit").waitFor();
  await back();
  await dialog("Options du produit").waitFor({ state: "detached" });

  await button(/^Panier \(1\)/).tap();
  await button(/^Encaisser/).tap();
  await button(/^Espèces/).tap();
  await dialog("Calculatrice espèces").waitFor();
  await back();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await back();
  await button(/^Panier \(1\)/).waitFor();
  await back();
  await isLeft();
  await page.evaluate(() => window.history.forward());
  await button(/^Panier \(1\)/).tap();
  await button("Vider").tap();
});

it("closes the latest first, and what a page leads to inside itself", async () => {
  await button(/^Fondant/).tap();
  await button(/^Panier \(1\)/).tap();
  await button(/^Langue/).tap();
  const languages = page.getByRole("listbox", { name: "Langue" });
  await languages.waitFor();
  await back();
  await languages.waitFor({ state: "detached" });
  await button("Vider").tap();
  await page.evaluate(() => void (location.hash = "#/settings"));
  await button(/^Ventes/).tap();
  await button(/^Modes de service/).waitFor();
  // It lies where "Ventes" was: a second tap there does nothing for a good second.
  await page.waitForTimeout(1500);
  await button(/^Modes de service/).tap();
  await button("Ventes").waitFor();
  await back();
  await button(/^Modes de service/).waitFor();
  await back();
  await page.getByPlaceholder(/^Rechercher : SIRET/).waitFor();
  await back();
  await button(/^Desserts/).waitFor();
});

it("takes two quick presses for one, however far the browser has gone by then", async () => {
  await button(/^Panier|^Commande/).tap();
  await button("Retour au catalogue").waitFor();

  await page.evaluate(() => {
    window.history.back();
    window.history.back();
  });
  await button(/^Panier \(0\)/).waitFor();
  expect(await page.evaluate(() => location.hash)).toBe("#/manual");
  await back();
  await isLeft();
});

it("closes what is open on the first page of a window too, after a reload as well", async () => {
  const other = await page.context().newPage();
  await other.goto(`${till.server.url}/confidentialite.html`);
  await other.goto(`${till.server.url}/#/manual`);
  const cart = button(/^Panier/, other);
  const catalog = button("Retour au catalogue", other);

  for (const isReloaded of [false, true]) {
    if (isReloaded) await other.reload();
    await cart.tap();
    await catalog.waitFor();
    await other.evaluate(() => window.history.back());
    await cart.waitFor();
  }

  // Nothing is open: the second press leaves the till, as it leaves a program of the phone.
  await other.evaluate(() => window.history.back());
  await other.evaluate(() => window.history.back());
  await other.waitForURL(/confidentialite/);
  // The till's own arrow knows that nothing came before either.
  await other.goto(`${till.server.url}/#/about`);
  await button("Retour", other).tap();
  await other.getByRole("heading", { name: "A propos" }).waitFor({ state: "detached" });
  await other.close();
});

it("lets a payment under way go on", async () => {
  const book = await holdBookings();
  await button(/^Fondant/).tap();
  await button(/^Panier \(1\)/).tap();
  await button(/^Encaisser/).tap();
  await button(/^TPE externe/).tap();
  await page.getByText("Traitement en cours...").waitFor();
  await back();
  await isLeft();
  const booked = page.waitForResponse(BOOKING);
  book();
  expect((await booked).ok()).toBe(true);
});

it("closes a table's bill, and not while a guest pays it", async () => {
  await button("Tables").tap();
  await page.getByRole("button", { name: /^4\b/ }).first().tap();
  await button("Ouvrir la table").tap();
  await button(/^Desserts/).tap();
  await button(/^Fondant/).tap();
  await button(/^Table 4/).tap();
  await button(/^Envoyer en cuisine/).tap();
  await button("Appeler l'addition").tap();
  const bill = dialog("Addition de la table");
  await bill.waitFor();
  await back();
  await bill.waitFor({ state: "detached" });
  await button("Appeler l'addition").tap();
  await button("Tout sélectionner").tap();

  const book = await holdBookings();
  const booking = page.waitForRequest(BOOKING);
  await button(/^TPE externe/, bill).tap();
  await booking;
  await back();
  await page.waitForTimeout(300);
  expect(await bill.count()).toBe(1);
  book();
  await isLeft();
});

it("leads from the register to the plan, and to no table that was left", async () => {
  await button("Tables").tap();
  await page.getByRole("button", { name: /^5\b/ }).first().tap();
  await button("Ouvrir la table").tap();
  await button(/^Table 5/).waitFor();
  await button("Caisse").tap();
  await button(/^Panier/).waitFor();
  await back();
  await isLeft();
});

it("answers no question, and leaves the till's own way back as it is", async () => {
  await page.route("**/api/payments/counter", (route) => route.fulfill({ status: 409, json: { message: "Refusée" } }));
  await button(/^Fondant/).tap();
  await button(/^Panier \(1\)/).tap();
  await button(/^Encaisser/).tap();
  const refusal = page.waitForResponse("**/api/payments/counter");
  await button(/^TPE externe/).tap();
  await refusal;
  await page.unroute("**/api/payments/counter");
  await button("Historique").tap();
  await page.getByText("À régler", { exact: true }).first().tap();
  await button("Modifier la commande").tap();
  await button(/^Commande #/).tap();
  await button("Vider").tap();
  const question = page.getByRole("alertdialog", { name: "Abandonner la modification ?" });
  await question.waitFor();
  await back();
  await question.getByRole("button", { name: "Annuler" }).tap();
  await button(/^Retirer Fondant/).tap();
  await button(/^Commande #/).tap();
  await button("Annuler la modification").tap();
  await page.getByRole("heading", { name: "Historique des commandes" }).waitFor();
});

it("leads away from a page that asks for the opening float", async () => {
  const other = await (await till.newDevice()).newPage();
  await other.goto(till.server.url);
  await signIn(other);
  await unlock(other);
  const question = other.getByRole("dialog", { name: "Ouverture de caisse" });
  const history = other.getByRole("heading", { name: "Historique des commandes" });
  await question.waitFor();
  await other.evaluate(() => void (location.hash = "#/history"));
  await history.waitFor();
  await other.evaluate(() => void (location.hash = "#/manual"));
  await question.waitFor();
  await other.evaluate(() => window.history.back());
  await question.waitFor({ state: "detached" });
  await history.waitFor();
});
