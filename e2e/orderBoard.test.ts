import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { playCustomers } from "../server/demo/onlineOrders";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { demoClient } from "../server/testing/demoClient";
import { SIMULATOR_SETTING } from "../server/tpe/simulator";
import { centreOf, knowAdditions, openTill, placeOf, startTill, type Till } from "./harness";

let till: Till;
let page: Page;
let second: Page;

const column = (on: Page, name: string) => on.getByRole("region", { name, exact: true });
const cards = (on: Page, name: string) => column(on, name).getByRole("button", { name: /^Commande #/ });
const orders = () => kinds(till.server.context.store).orders.list(COMPTOIR.id);

/** Takes a card by its head and lets it go in the middle of a column. */
async function drag(card: ReturnType<typeof cards>, name: string) {
  const from = await card.boundingBox();
  const to = await column(page, name).boundingBox();
  if (!from || !to) throw new Error(`No way to "${name}"`);

  await page.mouse.move(from.x + 60, from.y + 20);
  await page.mouse.down();
  await page.mouse.move(from.x + 90, from.y + 40, { steps: 4 });
  await page.mouse.move(to.x + to.width / 2, to.y + 200, { steps: 8 });
  // The card falls where the board has last shown it, and its copy glides there before it goes.
  await column(page, name)
    .getByText(/^(Position cible|Déplacement impossible)$/)
    .waitFor();
  await page.mouse.up();
  await expect.poll(() => page.getByRole("button", { name: /^Commande #/ }).count()).toBe(1);
}

beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  till.server.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  await playCustomers(["web", "expresso"], { url: till.server.url, say: () => undefined });
  [page, second] = await Promise.all([openTill(till), openTill(till, COMPTOIR.members[1])]);
  await Promise.all([page, second].map((each) => each.getByRole("button", { name: /Suivi$/ }).click()));
});
afterAll(() => till.close());

it("an order goes through the kitchen by hand, one step at a time, before the eyes of both tills", async () => {
  await cards(page, "À préparer").waitFor();
  await drag(cards(page, "À préparer"), "Prêt");
  await page.getByText("Déplacement impossible pour ce statut").waitFor();
  await cards(page, "À préparer").waitFor();
  await drag(cards(page, "À préparer"), "En préparation");
  await cards(second, "En préparation").waitFor();
  await second.getByRole("button", { name: "Prêt", exact: true }).click();
  await cards(page, "Prêt").waitFor();
  expect(orders()).toMatchObject([{ status: "READY" }]);
});

it("a paid order that became dearer is charged once, though the network is cut before the payment is booked", async () => {
  await knowAdditions(till, page);
  await cards(page, "Prêt").click();
  await page.getByRole("button", { name: "Modifier la commande" }).click();
  const editor = page.getByRole("dialog", { name: "Modifier la commande" });
  await editor.getByPlaceholder("Rechercher un article...").fill("fondant");
  await editor.getByRole("button", { name: /^Fondant/ }).click();
  await editor.getByRole("button", { name: /^Enregistrer/ }).click();
  await page.route("**/adjust/collect", (route) => route.abort());
  const settle = page.getByRole("dialog", { name: "Regler l'ajustement" });
  await settle.getByRole("button", { name: "Carte" }).click();
  await page.getByText(/carte débitée de 8,50 €/).waitFor({ timeout: 60_000 });
  await page.unroute("**/adjust/collect");
  // The till may have booked it by itself already: then nothing is left to press but "Fermer".
  await Promise.all([
    page.getByText("Solde encaisse").waitFor(),
    settle.getByRole("button", { name: /^(Carte|Fermer)$/ }).click(),
  ]);
  // It may also do so as "Carte" is pressed: "Fermer" comes in its place.
  const close = settle.getByRole("button", { name: "Fermer" });
  await expect
    .poll(async () => {
      if (await close.isVisible()) await close.click({ timeout: 1000 }).catch(() => undefined);
      return settle.count();
    })
    .toBe(0);
  const { store } = till.server.context;
  expect(store.kind<{ id: string; amount: number }>("tpe-payment").list(COMPTOIR.id)).toMatchObject([{ amount: 850 }]);
  expect(
    kinds(store)
      .payments.list(COMPTOIR.id)
      .filter(({ kind, amount }) => kind === "ADJUSTMENT" && amount !== 0),
  ).toMatchObject([{ method: "CARD", amount: 8.5 }]);
});

it("says on a tablet which dish is sent to the kitchen, and all that it is, also when all columns are there", async () => {
  const call = demoClient(till.server);
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "creme-brulee", quantity: 1, isHeld: true }],
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  await playCustomers(["counter", "limonade"], { url: till.server.url, say: () => undefined });
  await second.setViewportSize({ width: 1024, height: 768 });
  await cards(second, "Attente paiement").waitFor();
  const dish = column(second, "À préparer").getByText("Crème brûlée");
  await dish.waitFor();
  expect(await dish.evaluate((name) => name.parentElement?.clientWidth)).toBeGreaterThan(90);

  const burger = "burger-comptoir:saignant,s-mayo,x-cheddar";
  await playCustomers(["web", burger], { url: till.server.url, say: () => undefined });
  const options = column(second, "À préparer").getByText(/Saignant.*Cheddar/);
  await options.waitFor();
  const cutOff = await options.evaluate(({ parentElement: line }) => line && line.scrollWidth - line.clientWidth);
  expect(cutOff).toBe(0);

  // An older browser went to another column as soon as the order stood beside them.
  const card = cards(second, "À préparer").first();
  const { x } = await centreOf(card);
  await card.click();
  await second.getByRole("button", { name: "Modifier la commande" }).waitFor();
  await second.waitForTimeout(300);
  expect(Math.abs((await centreOf(card)).x - x)).toBeLessThan(20);
});

it("asks before it cancels an unpaid order, and hears the answer though the hand slips on it", async () => {
  await playCustomers(["counter", "cola"], { url: till.server.url, say: () => undefined });
  const cancelled = () => orders().filter(({ status }) => status === "CANCELLED").length;
  await column(page, "Attente paiement").getByRole("button", { name: "Annuler", exact: true }).first().click();
  const { x, y } = await placeOf(page.getByRole("alertdialog").getByRole("button", { name: "Annuler la commande" }));
  expect(cancelled()).toBe(0);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 20, y, { steps: 4 });
  await page.mouse.up();
  await expect.poll(cancelled).toBe(1);
});
