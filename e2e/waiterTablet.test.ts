import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { desktopShell } from "../shell/desktopShell";
import { openTill, startTill, type Till } from "./harness";

const dataDir = mkdtempSync(join(tmpdir(), "varno-tablet-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;
let counter: Page;
let tablet: Page;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
  counter = await openTill(till);
  tablet = await openTill(till, COMPTOIR.members[1]);
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const tickets = () => {
  const spool = join(dataDir, "printers", "cuisine");

  return readdirSync(spool)
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .map((name) => readFileSync(join(spool, name), "utf8").replace(/\s+/g, " "));
};

const go = (page: Page, address: string) => page.evaluate((hash) => void (window.location.hash = hash), address);
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).first().click();

async function order(page: Page, category: string, dish: RegExp, count: number) {
  await press(page, new RegExp(`^${category}`, "i"));
  for (let number = 0; number < count; number += 1)
    await page.locator("main .tile").filter({ hasText: dish }).first().click();
}

const panel = () => counter.getByRole("complementary", { name: "Details de la commande" });
const openOnBoard = (number: number) =>
  counter.getByRole("button", { name: `Commande #${number}`, exact: true }).click({ position: { x: 20, y: 10 } });

it("finds at the counter what a table has ordered at a tablet, takes what it owes, and tells the kitchen of which table it speaks", async () => {
  await go(tablet, "#/tables");
  await tablet.locator("#table-table-7").click();
  await press(tablet, "Ouvrir la table");
  await order(tablet, "Plats", /Curry/, 2);
  await tablet.getByPlaceholder(/cuisine/i).fill("allergie aux noix");
  await press(tablet, "Envoyer en cuisine (2)");
  await expect.poll(tickets).toEqual([expect.stringMatching(/TABLE 7.*2x Curry.*NOTE: allergie aux noix/)]);
  expect(tickets()[0]).not.toContain("Table 7");
  await order(tablet, "Desserts", /Fondant/, 2);
  await press(tablet, "Envoyer en cuisine (2)");

  // The first one is served, and so on no board any more when its guests pay.
  await go(counter, "#/");
  const first = counter.getByRole("article").filter({ hasText: "#1" });
  await first.getByText("Table 7").waitFor();
  await first.getByText("allergie aux noix", { exact: true }).waitFor();
  await first.getByRole("button", { name: "Prêt" }).click();
  await first.getByRole("button", { name: "Remettre" }).click();
  await first.waitFor({ state: "detached" });

  await openOnBoard(2);
  await panel().getByText("Table 7 : 48,80 € à régler en tout").waitFor();
  await panel()
    .getByRole("button", { name: /^#1 .* 31,80/ })
    .click();
  await panel().getByRole("heading", { name: "#1 · Table 7" }).waitFor();
  await panel().getByRole("button", { name: "TPE externe" }).click();
  await counter.getByText("Table 7 : encore 1 commande à régler").waitFor();

  await openOnBoard(2);
  const before = tickets().length;
  await panel().getByRole("button", { name: "Bon cuisine" }).click();
  await expect.poll(() => tickets().slice(before)).toEqual([expect.stringMatching(/TABLE 7.*2x Fondant/)]);
  await panel()
    .getByRole("button", { name: /^Modifier/ })
    .click();
  await order(counter, "Boissons", /Limonade/, 1);
  await press(counter, "Enregistrer sans encaisser");
  await expect
    .poll(() => tickets().slice(before + 1))
    .toEqual([expect.stringMatching(/MODIFICATION.*TABLE 7.*AJOUT: Limonade/)]);
}, 120_000);

it("shows a tablet's table as taken, says whose orders it has, and closes no drawer over a second bill without a word", async () => {
  await go(counter, "#/tables/bills");
  await counter.getByRole("article", { name: "Table 7" }).getByText("21,50 €").waitFor();
  await go(counter, "#/tables");
  await counter.getByRole("button", { name: "7, Commande à régler" }).click();
  const opening = counter.getByRole("dialog", { name: "Ouverture de table" });
  await opening.getByRole("button", { name: /^#2 .*Karim.*21,50/ }).waitFor();
  await opening.getByRole("button", { name: "Ouvrir la table" }).click();
  await counter.getByText("Aussi à régler : 21,50 € (#2, Karim)").waitFor();
  await order(counter, "Desserts", /Fondant/, 2);
  await press(counter, "Envoyer en cuisine (2)");
  // The waiter reads it too: else these two stand on a bill that no guest gets.
  await tablet.getByText("Aussi à régler : 17,00 € (#3, Claire)").waitFor();

  await press(counter, "Cloture");
  await counter
    .getByRole("dialog", { name: "Cloture de caisse" })
    .getByText("Table encore ouverte ici : 7 (17,00 €)")
    .waitFor();
}, 120_000);

it("has what guests owe together at the counter though they changed tables between two orders", async () => {
  await go(tablet, "#/tables");
  await tablet.locator("#table-table-4").click();
  await press(tablet, "Ouvrir la table");
  await order(tablet, "Plats", /Risotto/, 1);
  await press(tablet, "Envoyer en cuisine (1)");
  await tablet.getByText("Envoyé", { exact: true }).waitFor();
  await press(tablet, "Changer de table");
  const move = tablet.getByRole("dialog", { name: "Transferer la table" });
  await move.getByRole("button", { name: /^9/ }).first().click();
  await move.getByRole("button", { name: "Transferer", exact: true }).click();
  await tablet.getByText("Ailleurs, sa commande reste au nom de Table 4").waitFor();
  await tablet.getByRole("heading", { name: "Table 9" }).first().waitFor();
  await order(tablet, "Desserts", /Tarte au citron/, 1);
  await press(tablet, "Envoyer en cuisine (1)");

  await go(counter, "#/tables/bills");
  const table = counter.getByRole("article", { name: "Table 9" });
  await table.getByText("25,40 €").waitFor();
  await table.getByText("#4, #5, Karim").waitFor();
  expect(await counter.getByRole("article", { name: "Table 4" }).count()).toBe(0);

  // Where they sit is no free table for the counter's guests, who can still join them.
  await counter.reload();
  await go(counter, "#/tables");
  await counter.locator("#table-table-2").click();
  await press(counter, "Ouvrir la table");
  await press(counter, "Changer de table");
  const free = counter.getByRole("dialog", { name: "Transferer la table" });
  await free.getByRole("button", { name: /^9/ }).first().click();
  await counter.getByText("Table 9 ne peut pas être choisie ici").waitFor();
  await free.getByRole("button", { name: "Fermer" }).click();
  await press(counter, "Fusionner avec une table");
  const joined = counter.getByRole("dialog", { name: "Fusionner avec une autre table" });
  await joined.getByRole("button", { name: /^9/ }).first().click();
  await joined.getByRole("button", { name: "Fusionner", exact: true }).click();
  const question = counter.getByRole("alertdialog", { name: "Fusionner les tables" });
  await question.getByText(/^Table 9 est servie sur un autre appareil/).waitFor();
  await question.getByRole("button", { name: "Confirmer" }).click();
  await counter.getByRole("heading", { name: "Table 9" }).first().waitFor();
  await counter.getByText("Aussi à régler : 25,40 € (#4, #5, Karim)").waitFor();
}, 120_000);

it("asks at the counter for what a table has not paid in cash, and frees the table at the tablet", async () => {
  // Whatever is open there is left.
  await counter.reload();
  await go(tablet, "#/tables");
  await tablet.locator("#table-table-8").click();
  await press(tablet, "Ouvrir la table");
  await order(tablet, "Plats", /Curry/, 2);
  await press(tablet, "Envoyer en cuisine (2)");
  await press(tablet, "Appeler l'addition");
  const bill = tablet.getByRole("dialog", { name: "Addition de la table" });
  await bill.getByRole("button", { name: /Curry/ }).first().click();
  await bill.getByRole("button", { name: /^Espèces/ }).click();
  await press(tablet, "Valider le paiement espèces");
  await bill.getByText("15,90 € sur 31,80 €").waitFor();

  await go(counter, "#/");
  await counter
    .getByRole("article")
    .filter({ hasText: "Table 8" })
    .getByRole("button", { name: /^Commande #/ })
    .click({ position: { x: 20, y: 10 } });
  await panel().getByText("Reste dû").locator("..").getByText("15,90 €").waitFor();
  await panel().getByText("le reste s’encaisse à la table : demande à Karim.").waitFor();
  await panel()
    .getByRole("button", { name: /^Espèces/ })
    .click();
  await panel()
    .getByRole("button", { name: /^Confirmer/ })
    .click();
  await tablet.getByText("Table 8 : le reste a été payé sur une autre caisse.").waitFor();
  await bill.waitFor({ state: "detached" });
}, 120_000);

it("asks new guests at the counter only for what they ordered, though who sat there before owes in the name of their table", async () => {
  const sit = async () => {
    await go(tablet, "#/tables");
    await tablet.locator("#table-table-6").click();
    await press(tablet, "Ouvrir la table");
  };

  const send = async (dish: RegExp, count: number) => {
    await order(tablet, "Plats", dish, count);
    await press(tablet, `Envoyer en cuisine (${count})`);
    await tablet.getByText("Envoyé", { exact: true }).first().waitFor();
  };

  await sit();
  await send(/Risotto/, 2);
  await press(tablet, "Changer de table");
  const move = tablet.getByRole("dialog", { name: "Transferer la table" });
  await move.getByRole("button", { name: /^3/ }).first().click();
  await move.getByRole("button", { name: "Transferer", exact: true }).click();
  await tablet.getByRole("heading", { name: "Table 3" }).first().waitFor();
  await sit();
  await send(/Curry/, 1);
  await send(/Curry/, 2);

  await go(counter, "#/tables/bills");
  const bills = counter.getByRole("article", { name: "Table 6" });
  await expect.poll(() => bills.count()).toBe(2);
  await bills.filter({ hasText: "47,70 €" }).getByRole("button").click();
  await panel().getByText("Toute la table").locator("..").getByText("47,70 €").waitFor();
  const apart = panel().getByText("Aussi au nom de Table 6, peut-être d’autres clients :");
  await apart
    .locator("+ ul")
    .getByRole("button", { name: /Karim.*35,00/ })
    .waitFor();
  await panel().getByRole("button", { name: "TPE externe" }).click();
  await counter.getByText("1 commande reste au nom de Table 6, peut-être d’autres clients").waitFor();
}, 120_000);

it("lets friends pay apart at the counter when one of them has paid at the table, each for what they had", async () => {
  await go(tablet, "#/tables");
  await tablet.locator("#table-table-2").click();
  await press(tablet, "Ouvrir la table");
  await order(tablet, "Plats", /Curry/, 3);
  await press(tablet, "Envoyer en cuisine (3)");
  await press(tablet, "Appeler l'addition");
  const bill = tablet.getByRole("dialog", { name: "Addition de la table" });
  await bill.getByRole("button", { name: /Curry/ }).first().click();
  await bill.getByRole("button", { name: /^Espèces/ }).click();
  await press(tablet, "Valider le paiement espèces");
  await bill.getByText("15,90 € sur 47,70 €").waitFor();

  await go(counter, "#/");
  await counter
    .getByRole("article")
    .filter({ hasText: "Table 2" })
    .getByRole("button", { name: /^Commande #/ })
    .click({ position: { x: 20, y: 10 } });
  await panel().getByText("Reste dû").locator("..").getByText("31,80 €").waitFor();
  await panel().getByRole("button", { name: "Paiement séparé" }).click();
  const shares = counter.getByRole("dialog", { name: "Paiement scindé" });

  for (const means of [/^Espèces.*15,90/, /^TPE externe.*15,90/]) {
    await shares.getByRole("button", { name: /Curry/ }).first().click();
    await shares.getByRole("button", { name: means }).click();
  }

  const drawers = () => {
    const cash = kinds(till.server.context.store)
      .payments.list(COMPTOIR.id)
      .filter(({ method }) => method === "CASH");
    const sums = new Map<string | null, number>();
    for (const { deviceId, amount } of cash) sums.set(deviceId, (sums.get(deviceId) ?? 0) + Math.round(amount * 100));
    return sums;
  };

  const before = drawers();
  await shares.getByRole("button", { name: "Valider le paiement" }).click();
  await tablet.getByText("Table 2 : le reste a été payé sur une autre caisse.").waitFor();
  // What a friend gave at the table lies in the drawer there, and stays in its figures.
  const changes = [...drawers()].map(([till, sum]) => sum - (before.get(till) ?? 0));
  expect(changes.filter(Boolean)).toEqual([1590]);
}, 120_000);

it("takes all that a table has ordered at once at the counter, with the change of one note", async () => {
  const send = async (category: string, dish: RegExp) => {
    await order(tablet, category, dish, 1);
    await press(tablet, "Envoyer en cuisine (1)");
    await expect.poll(() => tablet.getByRole("button", { name: /^Envoyer en cuisine/ }).count()).toBe(0);
  };

  await go(tablet, "#/tables");
  await tablet.locator("#table-table-5").click();
  await press(tablet, "Ouvrir la table");
  await send("Plats", /Curry/);
  await send("Desserts", /Tarte au citron/);
  await send("Desserts", /Café gourmand/);

  await go(counter, "#/tables/bills");
  const table = counter.getByRole("article", { name: "Table 5" });
  await table.getByText("32,70 €").waitFor();
  await table.getByRole("button").click();
  const choose = (name: string | RegExp) => panel().getByRole("button", { name }).click();
  await choose("Espèces");
  // They were told a sum: what is ordered since is another one.
  await send("Desserts", /Crème brûlée/);
  await choose("50 €");
  await choose("Confirmer — rendu 17.30 €");
  await counter.getByText("17,30 € à rendre en espèces").waitFor();
  await counter.getByText("Table 5 : encore 1 commande à régler").click();
  await choose("TPE externe");
  await tablet.waitForURL(/#\/tables$/);
}, 120_000);
