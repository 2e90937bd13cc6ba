import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { desktopShell } from "../shell/desktopShell";
import { becomePlain, openTill, startTill, type Till, watchErrors } from "./harness";

const dataDir = mkdtempSync(join(tmpdir(), "varno-tables-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const tickets = (printer: string) => {
  const spool = join(dataDir, "printers", printer);

  return readdirSync(spool)
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .map((name) => readFileSync(join(spool, name), "utf8").replace(/\s+/g, " "));
};

async function order(page: Page, category: string, ...dishes: RegExp[]) {
  await page
    .getByRole("button", { name: new RegExp(`^${category}`, "i") })
    .first()
    .click();
  for (const dish of dishes) await page.locator("main .tile").filter({ hasText: dish }).first().click();
}

const line = (page: Page, name: RegExp) => page.getByRole("article", { name });

/** Presses these in the options of a dish, one after the other. */
async function choose(page: Page, ...names: RegExp[]) {
  for (const name of names)
    await page.getByRole("dialog", { name: "Options du produit" }).last().getByRole("button", { name }).click();
}

it("serves a table for four and settles it part by part, though the last answer is lost and the till reloaded", async () => {
  const page = await openTill(till);
  await page.goto(`${till.server.url}/#/tables`);
  await page.locator("#table-table-5").click();
  const opening = page.getByRole("dialog", { name: "Ouverture de table" });
  for (const _guest of [3, 4]) await opening.getByRole("button", { name: "Un couvert de plus" }).click();
  await opening.getByRole("button", { name: "Ouvrir la table" }).click();
  const errors = watchErrors(page);

  await order(page, "Entrées", /Soupe/i, /Soupe/i, /Terrine/i);
  await order(page, "Burgers", /Pita/i);
  await choose(page, /^Oignons/, /^Accompagnement/, /^Potatoes/, /^Mayonnaise/, /^Valider/, /^Ajouter/);
  await order(page, "Plats", /saumon/i, /Risotto/i);
  for (const main of [/saumon/i, /Risotto/i]) await line(page, main).getByRole("button", { name: "Plus tard" }).click();
  await order(page, "Apéritifs", /Spritz/i);
  await line(page, /Spritz/)
    .getByRole("button", { name: "Ajouter une note" })
    .click();
  await line(page, /Spritz/)
    .getByRole("textbox")
    .fill("sans glaçon");
  await page.keyboard.press("Enter");
  await line(page, /Terrine/)
    .getByRole("button", { name: "Ajouter une note" })
    .click();
  await line(page, /Terrine/)
    .getByRole("textbox")
    .fill("sans pain");
  await page.getByRole("button", { name: "Envoyer en cuisine (5)" }).click();
  await expect
    .poll(() => tickets("cuisine"))
    .toEqual([
      expect.stringMatching(
        /2x Soupe.*1x Terrine.*sans pain.*1x Pita d'agneau > SANS OIGNONS ROUGES > Accompagnement: Potatoes · Mayonnaise 1x Spritz.*sans glaçon/,
      ),
    ]);
  // What would be typed there now would reach nobody.
  await line(page, /Terrine/)
    .getByText("Note : sans pain")
    .waitFor();
  expect(
    await line(page, /Terrine/)
      .getByRole("textbox")
      .count(),
  ).toBe(0);

  await line(page, /Terrine/)
    .getByRole("button", { name: "Annuler un article" })
    .click();
  await page.getByRole("dialog", { name: "Annuler un article" }).getByText("Produit indisponible").click();
  await page.getByRole("button", { name: "Annuler 1 article(s)" }).click();
  await page.getByRole("button", { name: "Modifier les options" }).click();
  await choose(page, /^Tomates/, /^Accompagnement/, /^Frites/, /^Valider/);
  await page.getByRole("button", { name: "Envoyer les modifications (2)" }).click();
  await page.getByRole("button", { name: "Envoyer les 2 en attente" }).click();
  await expect
    .poll(() => tickets("cuisine").slice(1))
    .toEqual([
      expect.stringMatching(
        /1x Pita d'agneau.* - Accompagnement: Potatoes.* \+ SANS Tomates.* \+ Accompagnement: Frites.*RETIRE: Terrine.*Produit indisponible/,
      ),
      expect.stringMatching(/saumon.*Risotto/),
    ]);

  await page.getByRole("button", { name: "Appeler l'addition" }).click();
  const bill = page.getByRole("dialog", { name: "Addition de la table" });
  await bill.getByText("85,00 €", { exact: true }).waitFor();
  for (const dish of [/^.*Soupe/, /saumon/]) await bill.getByRole("button", { name: dish }).first().click();
  await bill.getByRole("button", { name: /^Espèces/ }).click();
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await bill.getByText("54,20 €", { exact: true }).waitFor();

  await bill.getByRole("button", { name: /^Partager par montant/ }).click();
  const shares = page.getByRole("dialog", { name: "Paiement scindé" });
  await shares.getByRole("button", { name: /^2 parts/ }).click();
  await shares.getByRole("button", { name: /^Espèces/ }).click();
  await shares.getByText("1 paiement(s) encaisse(s)").waitFor();

  till.server.faults.dropAnswer = ({ url }) => url === "/api/payments/counter/confirm";
  await shares.getByRole("button", { name: "Reste", exact: true }).click();
  await shares.getByRole("button", { name: /^TPE externe/ }).click();
  await bill.getByText(/L’argent est reçu/).waitFor({ timeout: 60_000 });
  till.server.faults.dropAnswer = () => false;
  await page.reload();

  // Nobody is asked for anything again.
  await page.getByText(/paiement enregistré, table libérée/).waitFor();
  await expect.poll(() => page.url()).toMatch(/#\/tables$/);
  const { payments } = kinds(till.server.context.store);
  const taken = (means: string) =>
    Math.round(
      payments
        .list(COMPTOIR.id)
        .filter(({ kind, method }) => kind === "SALE" && method === means)
        .reduce((sum, { amount }) => sum + amount, 0) * 100,
    ) / 100;

  expect([taken("CASH"), taken("COUNTER")]).toEqual([57.9, 27.1]);
  await vi.waitFor(
    () => expect(tickets("comptoir").filter((ticket) => ticket.includes("TOTAL TTC: 85.00 €"))).toHaveLength(1),
    10_000,
  );
  expect(errors.filter((error) => !/ERR_EMPTY_RESPONSE|Failed to load|Till:/.test(error))).toEqual([]);
}, 120_000);

it("goes on at another till with a table of which a part was paid, and asks only for the rest", async () => {
  till.server.isPlain = false;
  onTestFinished(() => becomePlain(till));
  const bar = await openTill(till);
  await bar.goto(`${till.server.url}/#/tables`);
  await bar.locator("#table-table-6").click();
  await bar
    .getByRole("dialog", { name: "Ouverture de table" })
    .getByRole("button", { name: "Ouvrir la table" })
    .click();
  await order(bar, "Entrées", /Soupe/i, /Terrine/i);
  await bar.getByRole("button", { name: "Envoyer en cuisine (2)" }).click();
  await bar.getByRole("button", { name: "Appeler l'addition" }).click();
  const bill = bar.getByRole("dialog", { name: "Addition de la table" });
  await bill.getByText("17,40 €", { exact: true }).waitFor();
  await bill
    .getByRole("button", { name: /^.*Soupe/ })
    .first()
    .click();
  await bill.getByRole("button", { name: /^TPE externe/ }).click();
  await bill.getByText("8,50 €", { exact: true }).first().waitFor();

  const terrace = await openTill(till);
  await terrace.goto(`${till.server.url}/#/tables`);
  await terrace.getByRole("button", { name: /^6, Ouverte sur l’autre caisse/ }).click();
  const dialog = terrace.getByRole("dialog", { name: "Table 6" });
  await dialog.getByText("8,50 €").waitFor();
  // The former till is told, and takes no more money for it.
  await Promise.all([
    bar.getByText(/^Table 6 : la table continue sur/).waitFor(),
    dialog.getByRole("button", { name: "Reprendre la table 6" }).click(),
  ]);
  await terrace.getByRole("button", { name: "Appeler l'addition" }).click();
  await terrace
    .getByRole("dialog", { name: "Addition de la table" })
    .getByText("8,50 €", { exact: true })
    .first()
    .waitFor();
});

it("has a table on its plan that it took over, though the answer was lost", async () => {
  till.server.isPlain = false;
  onTestFinished(() => becomePlain(till));
  const [bar, terrace] = [await openTill(till), await openTill(till)];
  await bar.goto(`${till.server.url}/#/tables`);
  await bar.locator("#table-table-2").click();
  await bar.getByRole("button", { name: "Ouvrir la table" }).click();
  await order(bar, "Entrées", /Soupe/i);
  await bar.getByRole("button", { name: "Envoyer en cuisine (1)" }).click();
  await bar.getByRole("button", { name: "Appeler l'addition" }).waitFor();

  await terrace.goto(`${till.server.url}/#/tables`);
  till.server.faults.dropAnswer = ({ url }) => url.endsWith("/table-holds/take");
  onTestFinished(() => void (till.server.faults.dropAnswer = () => false));
  await terrace.getByRole("button", { name: /^2, Ouverte sur l’autre caisse/ }).click();
  await terrace.getByRole("button", { name: "Reprendre la table 2" }).click();
  await terrace.getByRole("button", { name: /^2, Occupée/ }).click();
  await line(terrace, /Soupe/).waitFor();
});

it("goes on with a guest who has paid a part of their share, whoever leaves the bill or loads the page anew", async () => {
  const page = await openTill(till);
  await page.goto(`${till.server.url}/#/tables`);
  const open = () => page.locator("#table-table-7").click();
  await open();
  await page
    .getByRole("dialog", { name: "Ouverture de table" })
    .getByRole("button", { name: "Ouvrir la table" })
    .click();
  await order(page, "Entrées", /Soupe/i, /Terrine/i);
  await page.getByRole("button", { name: "Envoyer en cuisine (2)" }).click();
  await page.getByRole("button", { name: "Appeler l'addition" }).click();
  const bill = page.getByRole("dialog", { name: "Addition de la table" });
  await bill
    .getByRole("button", { name: /^.*Soupe/ })
    .first()
    .click();
  await bill.getByRole("button", { name: /^Paiement mixte/ }).click();
  await bill.getByLabel("Montant en espèces").fill("5");
  await bill.getByRole("button", { name: /^Encaisser 5/ }).click();
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  const rest = bill.getByText("Reste pour cette personne").locator("..").getByText("3,90 €");
  await rest.waitFor();
  // "Back" of a phone does not leave it.
  await page.goBack();
  await page.waitForURL(/table-7$/);
  await page.evaluate(() => void (location.hash = "#/tables"));
  await bill.waitFor({ state: "detached" });
  await open();
  await rest.waitFor();
  await page.reload();
  await rest.waitFor();
  await bill.getByRole("button", { name: /^TPE externe/ }).click();
  const paid = bill.getByText(/1 part payée/);
  await paid.waitFor();
  await page.reload();
  await page.getByRole("button", { name: "Appeler l'addition" }).click();
  await paid.waitFor();
  expect(await rest.count()).toBe(0);
});

it("tells the kitchen of an allergy that was noted before the waiter was called away, and not with the next order", async () => {
  const page = await openTill(till);
  const note = page.getByRole("textbox", { name: /^Note pour toute la commande/ });

  const goToTable = async () => {
    await page.goto(`${till.server.url}/#/tables`);
    await page.locator("#table-table-8").click();
  };

  const send = async () => {
    const { length } = tickets("cuisine");
    await page.getByRole("button", { name: "Envoyer en cuisine (1)" }).click();
    await expect.poll(() => tickets("cuisine").length).toBe(length + 1);
    return tickets("cuisine").at(-1);
  };

  await goToTable();
  await page.getByRole("button", { name: "Ouvrir la table" }).click();
  await order(page, "Entrées", /Terrine/i);
  await note.fill("ALLERGIE noix");
  await page.goto(`${till.server.url}/#/tables`);
  await page.reload();
  await goToTable();
  await expect.poll(() => note.inputValue()).toBe("ALLERGIE noix");
  expect(await send()).toMatch(/1x Terrine.*ALLERGIE noix/);
  await goToTable();
  await order(page, "Entrées", /Soupe/i);
  expect(await send()).toMatch(/1x Soupe(?!.*ALLERGIE)/);
});

it("keeps a note whole that is typed while its order is on the way, and sends dishes once whose guests change tables", async () => {
  const page = await openTill(till);
  let answer = () => {};

  /** The order gets its answer when the test says so. */
  const slowDown = async () => {
    const answered = new Promise<void>((resolve) => {
      answer = resolve;
    });

    await page.route("**/api/orders", async (route) => {
      const response = await route.fetch();
      await answered;
      await route.fulfill({ response });
    });
  };

  const ordered = () =>
    kinds(till.server.context.store)
      .orders.list(COMPTOIR.id)
      .flatMap(({ items }) => items)
      .filter(({ productId }) => productId === "terrine")
      .reduce((sum, { quantity }) => sum + quantity, 0);
  const main = (name: string | RegExp) => page.getByRole("button", { name });

  await page.goto(`${till.server.url}/#/tables`);
  await page.locator("#table-table-9").click();
  await page.getByRole("button", { name: "Ouvrir la table" }).click();
  await order(page, "Entrées", /Terrine/i);
  const { length } = tickets("cuisine");
  const orderNote = page.getByRole("textbox", { name: /^Note pour toute la commande/ });
  await orderNote.waitFor();
  await slowDown();
  await main("Envoyer en cuisine (1)").click();
  await orderNote.waitFor({ state: "detached" });
  await line(page, /Terrine/)
    .getByRole("button", { name: "Ajouter une note" })
    .click();
  const note = line(page, /Terrine/).getByRole("textbox");
  await expect.poll(() => note.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type("allergie ");
  answer();
  await line(page, /Terrine/)
    .getByText("Annulation de 1 · à envoyer")
    .waitFor();
  await page.keyboard.type("aux noix");
  expect(await note.inputValue()).toBe("allergie aux noix");
  await page.unroute("**/api/orders");
  await main(/^Envoyer en cuisine \(1\) et les modifications/).click();
  await expect
    .poll(() => tickets("cuisine").slice(length).join())
    .toMatch(/1x Terrine.*RETIRE: Terrine.*1x Terrine.*allergie aux noix/);
  await note.waitFor({ state: "detached" });

  await order(page, "Entrées", /Terrine/i);
  const known = ordered();
  await slowDown();
  await main("Envoyer en cuisine (1)").click();
  await expect.poll(ordered).toBe(known + 1);
  await main(/^Changer de table/).click();
  const move = page.getByRole("dialog", { name: "Transferer la table" });
  await move.getByRole("button", { name: /^10\b/ }).first().click();
  await move.getByRole("button", { name: "Transferer", exact: true }).click();
  await expect.poll(() => page.url()).toMatch(/tables\/table-10$/);
  // It is on its way, and somebody presses all the same.
  await main("Envoi...").click();
  answer();
  await main("Appeler l'addition").waitFor();
  expect(ordered()).toBe(known + 1);
  await expect.poll(() => tickets("cuisine").at(-1)).toMatch(/TABLE 10 .*1x Terrine/i);
}, 120_000);
