import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till } from "./harness";
import { visit } from "./screens";

/** Faster than this, it is a scanner. */
const HAND = { delay: 90 };
const PRODUCTS = "/menu?section=articles&subtab=articles";

let till: Till;
let tablet: Page;
let desk: Page;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  tablet = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, hasTouch: true });
  desk = await openTill(till);
});
afterAll(() => till.close());

const records = () => kinds(till.server.context.store);
const terrine = () => records().products.get(COMPTOIR.id, "terrine");
const copy = () => tablet.locator("[data-keyboard-editor]");

/** By finger: a copy of the field opens at the top of the screen. */
async function typeInCopy(field: Locator, text: string): Promise<void> {
  await field.tap();
  await expect.poll(() => copy().evaluate((element) => element === document.activeElement)).toBe(true);
  await tablet.keyboard.type(text, HAND);
  await tablet.getByRole("dialog").filter({ has: copy() }).getByRole("button", { name: "Terminer" }).tap();
  await copy().waitFor({ state: "detached" });
}

it("keeps what was typed in the copy of a field that saves when it is left", async () => {
  await visit(tablet, { name: "the plan", address: "/tables" });
  // It lies over the button, and a touch in the moment when it leaves is taken for one that was meant for it.
  await tablet.getByText(/^Bonjour/).waitFor({ state: "detached" });
  await tablet.waitForTimeout(500);
  await tablet.getByRole("button", { name: "Editer le plan" }).tap();
  await tablet.locator("#table-table-1").tap();
  await typeInCopy(tablet.getByLabel("Nom", { exact: true }), " bis");
  await expect.poll(() => records().tables.get(COMPTOIR.id, "table-1").name).toBe("1 bis");

  await visit(tablet, { name: "the stock", address: "/stock?section=overview&sub=articles" });
  await tablet.getByLabel("Rechercher un produit ou un composant").fill("terrine");
  await tablet.getByRole("button", { name: /^Terrine/ }).tap();
  await tablet.getByTitle("Cliquer pour activer un stock limite").tap();
  await typeInCopy(tablet.getByLabel("Seuil alerte"), "7");
  await expect.poll(() => terrine().stock?.lowStockThreshold).toBe(7);
});

const openPrice = async (page: Page): Promise<Locator> => {
  await visit(page, { name: "the articles", address: PRODUCTS });
  await page.getByRole("button", { name: /^Prix de Terrine/ }).click();
  return page.locator('input[aria-label^="Prix de Terrine"]');
};

const openArticle = async (page: Page): Promise<Locator> => {
  await visit(page, { name: "the articles", address: PRODUCTS });
  await page.getByRole("button", { name: /^Terrine/ }).click();
  await page.getByRole("tab", { name: "Prix" }).click();
  return page.locator("#product-price");
};

const clickIn = async (page: Page, field: Locator) => {
  await field.click();
  await page.keyboard.type("9,10", HAND);
};

it.each<[way: string, type: () => Promise<unknown>, price: number]>([
  [
    "where it was pressed",
    async () => {
      await openPrice(desk);
      await desk.keyboard.type("9,20", HAND);
    },
    9.2,
  ],
  ["by mouse", async () => clickIn(desk, await openArticle(desk)), 9.1],
  [
    "by Tab",
    async () => {
      await (await openArticle(desk)).focus();
      await desk.keyboard.press("Shift+Tab");
      await desk.keyboard.press("Tab");
      await desk.keyboard.type("9,30", HAND);
    },
    9.3,
  ],
  [
    "with a second press, to correct a digit",
    async () => {
      const field = await openArticle(desk);
      await field.click();
      await desk.waitForTimeout(700);
      await field.click({ position: { x: 200, y: 20 } });
      await desk.keyboard.press("Backspace");
      await desk.keyboard.type("5", HAND);
    },
    9.5,
  ],
  [
    "with the keyboard on the screen",
    async () => {
      const field = await openArticle(desk);
      await desk.getByRole("button", { name: "Afficher le clavier a l'ecran" }).click();
      await field.click();
      for (const key of ["8", "?123", ".", "6"]) await desk.getByRole("button", { name: key, exact: true }).click();
      await desk.getByRole("button", { name: "Masquer le clavier" }).click();
    },
    8.6,
  ],
])("a price typed over the old one takes its place: %s", async (_, type, price) => {
  await type();
  await desk.getByRole("button", { name: "Enregistrer" }).last().click();
  await desk.locator('#product-price, input[aria-label^="Prix de Terrine"]').waitFor({ state: "detached" });
  await expect.poll(() => terrine().price).toBe(price);
});

it("a price typed in the copy of its field takes the old one's place", async () => {
  await typeInCopy(await openArticle(tablet), "9,40");
  await tablet.getByRole("button", { name: "Enregistrer les modifications" }).tap();
  await expect.poll(() => terrine().price).toBe(9.4);
});

it.each([
  [PRODUCTS, "Nouveau produit"],
  ["/menu?section=articles&subtab=items", "Nouvel item"],
  ["/stock?section=suppliers", "Nouveau fournisseur"],
  ["/team", "Ajouter un caissier"],
  ["/menu?section=overview", "Ajouter"],
])("%s › %s: the name goes into its field, its blank too", async (address, name) => {
  await visit(desk, { name, address });
  await desk.getByRole("button", { name }).last().click();
  if (name === "Ajouter")
    await desk.getByRole("dialog").getByRole("button", { name: "Categorie", exact: true }).click();
  // Its editor is fetched only now.
  const field = desk.locator("input:focus");
  await field.waitFor();
  await desk.keyboard.type("Tarte fine", HAND);
  expect(await field.inputValue()).toBe("Tarte fine");
  await field.fill("");
});

it("a new cashier's code is typed where Tab leads", async () => {
  await visit(desk, { name: "the team", address: "/team" });
  await desk.getByRole("button", { name: "Ajouter un caissier" }).first().click();
  await desk.getByLabel("Mot de passe").focus();
  await desk.keyboard.press("Tab");
  await desk.keyboard.type("4827", HAND);
  expect(await desk.getByLabel("Code PIN", { exact: true }).inputValue()).toBe("4827");
});
