import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { saveBusinessSettings } from "../server/settings/business";
import { openTill, placeOf, startTill, tap, type Till, unlock } from "./harness";

/** A restaurant's server need not share a plan: each device then has its own, and others know a table by its name. */

const TABLET = { viewport: { width: 1024, height: 768 }, hasTouch: true };
const [claire, karim, lea] = COMPTOIR.members;
let till: Till;
let counter: Page;
/** A waiter has drawn a table on this one. The others have the ten tables that they came with. */
let veranda: Page;
let room: Page;

beforeAll(async () => {
  till = await startTill();
  const { store } = till.server.context;
  saveBusinessSettings(store, COMPTOIR.id, { features: { sharedFloorPlan: false } });
  store.saveSetting(COMPTOIR.id, "sales-rules", { discountRoles: "OWNER_MANAGER" });
  [counter, veranda, room] = await Promise.all([
    openTill(till, claire),
    openTill(till, lea, TABLET),
    openTill(till, karim, TABLET),
  ]);
});
afterAll(() => till.close());

const go = (page: Page, address: string) => page.evaluate((hash) => void (window.location.hash = hash), address);

let lastTouch = 0;

/** At the counter with the mouse. A finger leaves a second between two touches, or they might be a double tap. */
async function touch(page: Page, control: Locator): Promise<void> {
  if (page === counter) return control.click();

  const place = await placeOf(control);
  lastTouch = Math.max(await page.evaluate(() => performance.now()), lastTouch + 1000);
  await tap(page, place, lastTouch);
}

async function press(page: Page, ...names: Array<string | RegExp>): Promise<void> {
  for (const name of names) await touch(page, page.getByRole("button", { name }).first());
}

const openTable = async (page: Page, name: string) => {
  await go(page, "#/tables");
  await touch(page, page.locator("[id^=table-]").filter({ hasText: name }));
};

async function order(page: Page, category: string, ...dishes: RegExp[]): Promise<void> {
  await press(page, new RegExp(`^${category}`, "i"));
  for (const dish of dishes) await touch(page, page.locator("main .tile").filter({ hasText: dish }).first());
  await press(page, `Envoyer en cuisine (${dishes.length})`);
  await page.getByRole("button", { name: "Appeler l'addition" }).waitFor();
}

const bill = (page: Page) => page.getByRole("dialog", { name: "Addition de la table" });

/** One of the guests pays what they had. */
async function payPart(page: Page, dish: RegExp, means: Array<string | RegExp>, rest: string): Promise<void> {
  await press(page, "Appeler l'addition");
  await touch(page, bill(page).getByRole("button", { name: dish }).first());
  await press(page, ...means);
  await bill(page).getByText("1 part payée").waitFor();
  await bill(page).getByText(rest, { exact: true }).first().waitFor();
  await touch(page, bill(page).getByRole("button", { name: "Fermer" }));
}

const owed = (table: string) => counter.getByRole("article", { name: table });
const panel = () => counter.getByRole("complementary", { name: "Details de la commande" });

/** In cents, by means. */
const taken = () => {
  const sums = new Map<string, number>();
  for (const { method, amount } of kinds(till.server.context.store).payments.list(COMPTOIR.id))
    sums.set(method, (sums.get(method) ?? 0) + Math.round(amount * 100));
  return Object.fromEntries(sums);
};

it("reads what guests said when they booked a table that only another device has", async () => {
  await go(veranda, "#/tables");
  await press(veranda, "Editer le plan", "Nouvelle table");
  await veranda.getByLabel("Nom de la table").fill("Véranda");
  await press(veranda, "Valider", "Terminer");

  await go(veranda, "#/reservations");
  await press(veranda, "Nouvelle reservation");
  await veranda.getByLabel("Nom du client").fill("Martin");
  await veranda.getByLabel("Notes").fill("Allergie aux noix");
  await veranda.getByLabel("Table", { exact: true }).selectOption("Véranda");
  const hour = await veranda.evaluate(() => String(new Date().getHours()).padStart(2, "0"));
  await press(veranda, /^Heure/, hour, ":00", "Creer");
  await veranda.getByText("Allergie aux noix").waitFor();

  // It rains: they sit inside.
  await openTable(room, "T5");
  await room.getByText("Martin : Allergie aux noix").waitFor();
  await press(room, "Ouvrir la table");
});

it("has the rest of a table paid there after a card, which the counter knows nothing of", async () => {
  await openTable(veranda, "Véranda");
  await press(veranda, "Ouvrir la table");
  await order(veranda, "Entrées", /Soupe/, /Terrine/);
  await go(counter, "#/tables/bills");
  await owed("Véranda").getByText("17,40 €").waitFor();
  await payPart(veranda, /Terrine/, [/^TPE externe/], "8,90 €");
  await order(veranda, "Desserts", /Fondant/);

  await owed("Véranda").getByText("25,90 €").waitFor();
  await press(counter, "Encaisser");
  await panel().getByText("le reste s’encaisse à la table : demande à Léa.").waitFor();

  await press(veranda, "Appeler l'addition", "Tout sélectionner");
  await bill(veranda).getByText("17,40 €", { exact: true }).nth(1).waitFor();
  await press(veranda, /^Espèces/, "Valider le paiement espèces");
  await owed("Véranda").waitFor({ state: "detached" });
  expect(taken()).toEqual({ COUNTER: 850, CASH: 1740 });
});

it("takes at the counter what a table has not paid in cash, with the manager's 10 % on all of it", async () => {
  await order(room, "Plats", /Curry/, /Curry/);
  // Each dish has one of its own.
  await touch(room, room.getByRole("button", { name: "Remise" }).last());
  await press(room, "10 %", "Appliquer");
  await payPart(room, /Curry/, [/^Espèces/, "Valider le paiement espèces"], "14,31 €");
  await press(room, "Changer de compte");
  await unlock(room, lea);
  await openTable(room, "T5");
  await order(room, "Desserts", /Fondant/);

  await owed("T5").getByText("22,81 €").waitFor();
  await press(counter, "Encaisser");
  await panel()
    .getByText(/^La remise de 10 % n’est pas encore sur #/)
    .waitFor();
  await press(counter, "Appliquer");
  await panel().getByText("21,96 €", { exact: true }).waitFor();
  await touch(counter, panel().getByRole("button", { name: "TPE externe" }));
  await room.getByText("T5 : le reste a été payé sur une autre caisse.").waitFor();
  expect(taken()).toEqual({ COUNTER: 850 + 2196, CASH: 1740 + 1431 });
});
