import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
});
// As in every journey, it fails when the restaurant's own server was sent anything that it does not know.
afterAll(() => till.close());

it("counts a dish, and sells two of it with a discount to a customer whom nobody knew", async () => {
  const page = await openTill(till);
  const { products, orders, customers } = kinds(till.server.context.store);
  const stock = () => products.get(COMPTOIR.id, "terrine").stock?.quantity;
  const press = (name: string | RegExp) => page.getByRole("button", { name }).first().click();

  await page.evaluate(() => void (location.hash = "#/stock?section=overview&sub=articles"));
  await page.getByLabel("Rechercher un produit ou un composant").fill("terrine");
  await press(/^Terrine/);
  await press("Illimite");
  await expect.poll(stock).toBe(10);
  await press("+1");
  await expect.poll(stock).toBe(11);

  await page.evaluate(() => void (location.hash = "#/manual"));
  await press(/^Entrées/i);
  await page.locator("main .tile").filter({ hasText: "Terrine" }).dblclick();
  await page.getByTitle("Remise", { exact: true }).click();
  await press("10 %");
  await press("Appliquer");
  await press("Client");
  await press("Nouveau client");
  await page.getByLabel("Nom *").fill("Inès Roche");
  await page.getByLabel("Telephone").fill("06 12 34 56 78");
  await press("Creer le client");
  await press("Encaisser 15,30€");
  await press(/^TPE externe/);
  await page.getByText("Panier vide").waitFor();

  const [customer] = customers.list(COMPTOIR.id).filter(({ name }) => name === "Inès Roche");
  expect(orders.list(COMPTOIR.id)).toMatchObject([
    { total: 15.3, customerId: customer?.id, paymentMethod: "COUNTER", paymentStatus: "SUCCEEDED" },
  ]);
  expect(stock()).toBe(9);
}, 90_000);
