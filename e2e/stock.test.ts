import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till } from "./harness";

const [, , LEA, HUGO] = COMPTOIR.members;
let till: Till;
beforeAll(async () => {
  till = await startTill({ additions: true, demo: "quick" });
});
afterAll(() => till.close());

/** Nothing here is a matter of speed: the machine may be busy. */
const soon = <T>(read: () => T | Promise<T>) => expect.poll(read, { timeout: 45_000 });
const dish = () => kinds(till.server.context.store).products.get(COMPTOIR.id, "terrine").stock;
const go = (page: Page, address: string) => page.evaluate((hash) => void (location.hash = hash), address);
const tile = (page: Page) => page.getByRole("button", { name: /^Terrine/i }).first();

const showDish = async (page: Page) => {
  await go(page, "/manual");
  await page
    .getByRole("button", { name: /^Entrées/i })
    .first()
    .click();
  await tile(page).waitFor();
};

it("sells what was restocked at once on another till, and the last portion on one of them", async () => {
  const [owner, lea, hugo] = [await openTill(till), await openTill(till, LEA), await openTill(till, HUGO)];
  await Promise.all([showDish(lea), showDish(hugo)]);

  // Off sale until tomorrow, in the menu.
  await go(owner, "/menu?section=articles&subtab=articles");
  await owner.getByPlaceholder("Rechercher...").fill("terrine");
  await owner.getByRole("button", { name: /^Terrine/ }).click();
  await owner.getByRole("tab", { name: "Stock" }).click();
  await owner.getByLabel(/^Quantite en stock/).fill("0");
  await owner.getByLabel("Disponible a la vente").uncheck();
  await owner.getByRole("button", { name: "Demain", exact: true }).click();
  await owner.getByRole("button", { name: "Enregistrer le stock" }).click();
  await soon(() => tile(lea).isDisabled()).toBe(true);

  await go(owner, "/stock?section=alerts");
  await owner
    .getByRole("listitem")
    .filter({ hasText: "Terrine" })
    .getByRole("button", { name: "Réapprovisionner" })
    .click();
  await owner.getByRole("button", { name: "Valider" }).click();
  await soon(() => tile(lea).isEnabled()).toBe(true);
  expect(dish()).toMatchObject({ quantity: 10, isAvailable: true });

  // Counted without a network: one movement once it is back.
  await go(owner, "/stock?section=overview&sub=articles");
  await owner.getByLabel("Rechercher un produit ou un composant").fill("terrine");
  await owner.getByRole("button", { name: /^Terrine/ }).click();
  await owner.context().setOffline(true);
  await owner.getByRole("button", { name: "+1", exact: true }).click();
  await owner.getByTitle("Cliquer pour editer").filter({ hasText: "11" }).waitFor();
  expect(dish()?.quantity).toBe(10);
  await owner.context().setOffline(false);
  await soon(() => dish()?.quantity).toBe(11);
  const movements = kinds(till.server.context.store).stockMovements.list(COMPTOIR.id, { state: "terrine" });
  // The first is the count that was typed.
  expect(movements.map(({ type, quantity }) => `${type} ${quantity}`)).toEqual(["ADJUSTMENT 0", "IN 10", "IN 1"]);

  const sellOne = async (page: Page) => {
    await tile(page).click();
    await page.keyboard.press("F12");
    await page.getByText("Comment le client va-t-il payer ?").waitFor();
  };

  // The owner's screen counts along with the sales, and says where the portion went.
  await sellOne(lea);
  await lea.keyboard.press("F3");
  await owner.getByTitle("Cliquer pour editer").filter({ hasText: "10" }).waitFor();
  await owner.getByTitle(/^Vente #/).waitFor();
  await owner.getByTitle("Cliquer pour editer").click();
  await owner.getByLabel("Quantite", { exact: true }).fill("1");
  await owner.keyboard.press("Enter");
  await soon(() => dish()?.quantity).toBe(1);

  const orders = () => kinds(till.server.context.store).orders.list(COMPTOIR.id);
  for (const page of [lea, hugo]) await sellOne(page);
  await Promise.all([lea, hugo].map((page) => page.keyboard.press("F3")));
  await soon(
    async () =>
      (await Promise.all([lea, hugo].map((page) => page.getByText(/Il n'en reste pas assez/).count()))).filter(Boolean)
        .length,
  ).toBe(1);
  await soon(() => tile(lea).isDisabled()).toBe(true);
  expect(orders()).toHaveLength(2);
  expect(dish()?.quantity).toBe(0);

  await go(owner, "/stock?section=movements&sub=articles");
  await owner.getByText(`Vente #${orders()[0]?.displayOrderNumber}`).waitFor();
}, 180_000);
