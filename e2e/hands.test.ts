import type { Locator } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { playCustomers } from "../server/demo/onlineOrders";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, placeOf, startTill, tap, type Till } from "./harness";

const WIDE = { width: 1280, height: 1000 };
const PHONE = { width: 390, height: 780 };

let till: Till;
let page: Awaited<ReturnType<typeof openTill>>;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  page = await openTill(till, undefined, { viewport: WIDE, hasTouch: true });
});
afterAll(() => till.close());

const orders = () =>
  kinds(till.server.context.store)
    .orders.list(COMPTOIR.id)
    .sort((a, b) => a.receivedAt.localeCompare(b.receivedAt));
const soldLast = () =>
  orders()
    .at(-1)
    ?.items.map(({ productId, quantity }) => `${quantity} ${productId}`);

let before = 0;
beforeEach(async () => {
  before = orders().length;
  await page.setViewportSize(WIDE);
  await page.evaluate(() => void (location.hash = "#/manual"));
});

const button = (name: string | RegExp, within: Pick<Locator, "getByRole"> = page) =>
  within.getByRole("button", { name }).first();
const dialog = (name: string) => page.getByRole("dialog", { name });
const tiles = () => page.locator("main .tile > button:not(.tile-info)").filter({ hasNotText: "Options" });

const ring = async (...dishes: string[]) => {
  await button(/^Desserts/i).click();
  for (const dish of dishes) await tiles().filter({ hasText: dish }).click();
};

const timeOnPage = () => page.evaluate(() => performance.now());

/** As hands do that tap twice to be sure: what the first tap brings is there before the second one. */
async function tapTwice(control: Locator, brings: () => Promise<unknown>): Promise<void> {
  const place = await placeOf(control);
  const at = await timeOnPage();
  await tap(page, place, at);
  await brings();
  await tap(page, place, at + 280);
}

/** Whatever the moves before have left in the cart is sold to this one too. */
async function sellToNextCustomer(): Promise<void> {
  const known = orders().length;
  await ring("Dame blanche");
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().length).toBe(known + 1);
  expect(soldLast()).toEqual(["1 dame-blanche"]);
  await page.getByText("Panier vide").waitFor();
}

it("sells what quick fingers tap: six dishes in two seconds, and one of them three times more", async () => {
  await button(/^Desserts/i).click();
  const places = [];
  for (let index = 0; index < 6; index += 1) places.push(await placeOf(tiles().nth(index)));
  const at = await timeOnPage();
  for (const [index, place] of places.entries()) await tap(page, place, at + 330 * index);
  for (const again of [1, 2, 3]) await tap(page, places[5] ?? { x: 0, y: 0 }, at + 1650 + 150 * again);
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().length).toBe(before + 1);
  expect(
    orders()
      .at(-1)
      ?.items.map(({ quantity }) => quantity),
  ).toEqual([1, 1, 1, 1, 1, 4]);
  await page.getByText("Panier vide").waitFor();
});

it("opens the payment on a phone, and does not choose how the customer pays", async () => {
  await ring("Fondant", "Tarte");
  await page.setViewportSize(PHONE);
  await tapTwice(button(/^Panier/), () => button("Retour au catalogue").waitFor());
  await tapTwice(button(/^Encaisser/), () => button(/^Ticket restaurant/, dialog("Encaisser")).waitFor());
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect
    .poll(() =>
      orders()
        .slice(before)
        .map(({ paymentMethod }) => paymentMethod),
    )
    .toEqual(["COUNTER"]);
  await page.setViewportSize(WIDE);
  await page.getByText("Panier vide").waitFor();
});

it("takes the cash once, and sells nothing to the next customer that nobody has ordered", async () => {
  await ring("Fondant");
  await button(/^Encaisser/).click();
  await button(/^Espèces/, dialog("Encaisser")).click();
  await tapTwice(button("Valider le paiement espèces"), () => page.getByRole("dialog").waitFor({ state: "detached" }));
  await sellToNextCustomer();

  // The tile has the focus again while the key is still down.
  await tap(page, await placeOf(tiles().filter({ hasText: "Fondant" })), await timeOnPage());
  await page.keyboard.press("F12");
  await dialog("Encaisser").waitFor();
  await page.keyboard.press("F1");
  await button("Valider le paiement espèces").waitFor();
  await page.keyboard.type("20", { delay: 100 });
  await page.keyboard.press("Enter");
  await expect.poll(() => orders().slice(before + 2)).toMatchObject([{ paymentMethod: "CASH", cashReceived: 20 }]);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await sellToNextCustomer();
});

it("forgets one guest's payment, and not the next one's", async () => {
  await ring("Crêpes", "Tarte", "Crème");
  await button(/^Encaisser/).click();
  await page.keyboard.press("F4");
  const split = dialog("Paiement scindé");

  for (const [index, dish] of [/^Crêpes/, /^Tarte/].entries()) {
    const tile = button(dish, split);
    await tapTwice(tile, () => expect.poll(() => tile.getAttribute("aria-label")).toContain("1 sur 1"));
    await button(/^Espèces/, split).click();
    await split.getByText(`Paiements enregistrés (${index + 1})`).waitFor();
  }

  await tapTwice(button("Supprimer ce paiement", split), () => split.getByText("Paiements enregistrés (1)").waitFor());
  await button("Tout le reste", split).click();
  await button(/^TPE externe/, split).click();
  await button("Valider le paiement", split).click();
  await expect
    .poll(() => orders().slice(before))
    .toMatchObject([{ paymentMethod: "MIXED", paymentStatus: "SUCCEEDED", total: 23.3 }]);
  await page.getByText("Panier vide").waitFor();
});

it("takes the money for one order of the board, and not for the next one that slides up", async () => {
  for (const dish of ["limonade", "expresso"])
    await playCustomers(["counter", dish], { url: till.server.url, say: () => undefined });
  await page.evaluate(() => void (location.hash = "#/"));
  const unpaid = page.getByRole("group", { name: "Paiement à finaliser" });
  await expect.poll(() => unpaid.count()).toBe(2);
  await tapTwice(button("Espèces", unpaid.first()), () => expect.poll(() => unpaid.count()).toBe(1));
  await button("Annuler", unpaid).click();
  await expect
    .poll(() =>
      orders()
        .slice(before)
        .map(({ status, paymentMethod }) => (status === "CANCELLED" ? status : paymentMethod))
        .sort(),
    )
    .toEqual(["CANCELLED", "CASH"]);
});

it("opens a table, and presses nothing there", async () => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-5").click();
  await tapTwice(button("Ouvrir la table", dialog("Ouverture de table")), () => tiles().first().waitFor());
  await ring("Crêpes", "Tarte");
  // Sent now, the kitchen would make it with the rest.
  await button("Plus tard").click({ trial: true });
  await tapTwice(button("Plus tard"), () => button("Envoyer maintenant").waitFor());
  await button("Envoyer en cuisine (1)").click();
  await expect.poll(soldLast).toEqual(["1 tarte-citron"]);
});

it("takes a dish off sale, and does not count ten of it again", async () => {
  await page.evaluate(() => void (location.hash = "#/stock?section=overview&sub=articles"));
  await page.getByLabel("Rechercher un produit ou un composant").fill("fondant");
  await button(/^Fondant/).click();
  // The customers before may have had the last one.
  await button("+1").click();
  await tapTwice(button("Mettre en rupture"), () => button("Remettre en stock").waitFor());
  await button("+1").click();
  await expect
    .poll(() => kinds(till.server.context.store).products.get(COMPTOIR.id, "fondant").stock?.quantity)
    .toBe(1);
});

it("copies a menu once, although the copy is there before the second tap", async () => {
  const menus = () => kinds(till.server.context.store).menus.list(COMPTOIR.id).length;
  await page.evaluate(() => void (location.hash = "#/menu?section=menus&subtab=menus"));
  await button(/^Dupliquer/).waitFor();
  const known = menus();
  await tapTwice(button(/^Dupliquer/), () => page.getByText(/^".*" duplique$/).waitFor());
  await button("Simuler").click();
  await expect.poll(menus).toBe(known + 1);
});

it("scrolls the page over an amount, and not the amount", async () => {
  await ring("Crêpes");
  await button(/^Encaisser/).click();
  const tip = page.getByLabel(/^Pourboire \(/);
  await tip.fill("3");
  await tip.hover();
  for (let turn = 0; turn < 3; turn += 1) await page.mouse.wheel(0, 100);
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().slice(before)).toMatchObject([{ tip: 3 }]);
});
