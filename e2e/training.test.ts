import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { playWaiter } from "../server/demo/waiterApp";
import { openTill, startTill, type Till } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
});
afterAll(() => till.close());

const refusal = (page: Page) => page.getByText(/^Mode formation : cette action enregistrerait une vraie vente/).first();

/** The till says why it does not do it, and then nothing. */
async function isRefused(page: Page, attempt: () => Promise<unknown>) {
  await attempt();
  await refusal(page).waitFor();
  await refusal(page).locator("../..").getByRole("button", { name: "Fermer" }).click();
  await refusal(page).waitFor({ state: "detached" });
}

it("lets a new colleague try everything, and neither the drawer nor the tables of the guests change", async () => {
  const page = await openTill(till);

  const openTable = async (id: string) => {
    await page.goto(`${till.server.url}/#/tables`);
    await page.locator(`#table-${id}`).click();
  };

  const sitDown = () =>
    page.getByRole("dialog", { name: "Ouverture de table" }).getByRole("button", { name: "Ouvrir la table" }).click();

  const addSoup = async () => {
    await page
      .getByRole("button", { name: /^Entrées/i })
      .first()
      .click();
    await page.locator("main .tile").filter({ hasText: /Soupe/i }).first().click();
  };

  await openTable("table-5");
  await sitDown();
  await addSoup();
  await page.getByRole("button", { name: "Envoyer en cuisine (1)" }).click();
  await page.getByText("Envoyé", { exact: true }).waitFor();

  await playWaiter(["order", "7", "frites"], { url: till.server.url, say: () => undefined });

  await page.goto(`${till.server.url}/#/settings`);
  await page.getByRole("switch", { name: /Mode formation/ }).click();
  const writes: string[] = [];
  page.on("request", (request) => {
    if (request.method() !== "GET" && /orders|payments|cash|table-bills/.test(request.url()))
      writes.push(`${request.method()} ${request.url()}`);
  });

  // Guests of this till, and of a waiter.
  for (const id of ["table-5", "table-7"]) {
    await isRefused(page, () => openTable(id));
    expect(page.url()).toMatch(/#\/tables$/);
  }

  // A free one is there to practise with, and is free again afterwards.
  await openTable("table-6");
  await sitDown();
  await addSoup();
  await isRefused(page, () => page.getByRole("button", { name: "Envoyer en cuisine (1)" }).click());
  await page.getByRole("button", { name: "Fermer la table" }).click();
  await page.getByRole("button", { name: /annuler la table/ }).click();
  await page.getByRole("button", { name: "Annuler la table", exact: true }).click();
  await page.waitForURL(/#\/tables$/);

  await page.getByRole("button", { name: "Mouvement", exact: true }).click();
  const movement = page.getByRole("dialog", { name: "Mouvements de caisse" });
  await movement.getByLabel("Montant").fill("20");
  await isRefused(page, () => movement.getByRole("button", { name: /^Enregistrer/ }).click());
  await movement.getByRole("button", { name: "Fermer" }).click();
  await page.getByRole("button", { name: /^Cl[oô]ture/ }).click();
  await isRefused(page, () => page.getByRole("button", { name: "Cloturer la caisse" }).click());
  expect(writes).toEqual([]);
}, 120_000);
