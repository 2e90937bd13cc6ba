import { afterAll, beforeAll, expect, it } from "vitest";
import { openTill, startTill, type Till, watchErrors } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("sells a new formula by its tile, and at the same price when its articles are tapped one by one", async () => {
  const page = await openTill(till);
  const errors = watchErrors(page);
  const show = (address: string) => page.evaluate((hash) => void (window.location.hash = hash), address);
  await show("#/menu?section=formulas");
  await page.getByRole("button", { name: "Nouvelle formule" }).click();
  const editor = page.getByRole("dialog", { name: "Nouvelle formule" });
  await editor.getByLabel("Nom", { exact: true }).fill("Duo du midi");
  await editor.getByLabel(/^Prix de la formule/).fill("12,00");
  await editor.getByLabel("Affichée dans la catégorie").selectOption({ label: "Burgers" });
  const choose = async (category: string) => editor.getByRole("checkbox", { name: new RegExp(`^${category}`) }).check();
  await choose("Burgers");
  await editor.getByRole("button", { name: "Déplier Choix 2" }).click();
  await choose("Boissons fraîches");
  await editor.getByText("Choix 1 + Choix 2 = 12.00 €").waitFor();
  await editor.getByRole("button", { name: "Enregistrer" }).click();
  await editor.waitFor({ state: "detached" });

  await show("#/manual");
  const touch = (name: RegExp) => page.getByRole("button", { name }).first().click();
  await touch(/^Burgers/i);
  await page.getByRole("button", { name: /Duo du midi/ }).waitFor();
  await touch(/^Burger poulet croustillant/i);
  await touch(/^Ajouter au panier/);
  await touch(/^Boissons fraîches/i);
  await touch(/^Cola artisanal/i);
  const cart = page.locator("section", { has: page.getByRole("heading", { name: /^Panier/ }) });
  await cart.getByRole("button", { name: /^Encaisser.*12,00/ }).waitFor();
  expect(errors).toEqual([]);
});
