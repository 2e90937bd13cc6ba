import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { cashKinds } from "../server/cash/records";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, signIn, startTill, type Till, unlock } from "./harness";
import { press, visit } from "./screens";

/** Faster than this, it is a scanner. */
const HAND = { delay: 90 };

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill();
  page = await (await till.newDevice()).newPage();
  await page.goto(till.server.url);
  await signIn(page);
  await unlock(page);
});
afterAll(() => till.close());

const dialog = (name: string) => page.getByRole("dialog", { name });
const orders = () => kinds(till.server.context.store).orders.list(COMPTOIR.id, { order: "newest" });
const cash = () => cashKinds(till.server.context.store);

/** Takes back what a button has put on a pad, and types another amount. */
async function correct(pad: string, amount: string) {
  const shown = dialog(pad).locator("output");

  while (/[1-9]/.test((await shown.textContent()) ?? "")) {
    const before = await shown.textContent();
    await page.keyboard.press("Backspace");
    await expect.poll(() => shown.textContent()).not.toBe(before);
  }

  await page.keyboard.type(amount, HAND);
  await expect.poll(() => shown.textContent()).toContain(amount);
}

async function openPayment() {
  await press(["button", "Boissons fraîches"], ["button", "Cola artisanal"])(page);
  await page.keyboard.press("F12");
  await dialog("Encaisser").waitFor();
}

it("opens the drawer with the float that was typed over a usual one", async () => {
  await dialog("Ouverture de caisse").getByRole("button", { name: "100 €", exact: true }).click();
  await correct("Ouverture de caisse", "87");
  await page.keyboard.press("Enter");
  await dialog("Ouverture de caisse").waitFor({ state: "detached" });
  expect(
    cash()
      .sessions.list(COMPTOIR.id)
      .map(({ openingFloat }) => openingFloat),
  ).toEqual([87]);
});

it("gives change for the money that was typed, and books nothing by an Enter that chose nothing", async () => {
  await visit(page, { name: "the register", address: "/manual" });
  await openPayment();
  await page.keyboard.press("Enter");
  await page.keyboard.press("F1");
  await dialog("Calculatrice espèces").getByRole("button", { name: "50€" }).click();
  await correct("Calculatrice espèces", "20");
  await page.keyboard.press("Enter");
  await expect
    .poll(() => orders().map(({ paymentStatus, cashReceived }) => [paymentStatus, cashReceived]))
    .toEqual([["SUCCEEDED", 20]]);
});

it("keeps its function keys from the browser, and asks how the rest above a voucher's cap is paid", async () => {
  await page.getByText("Panier vide").waitFor();
  // This browser has no window of its own, and would not load the page again: the key says whether it could.
  await page.evaluate(() => {
    const { dataset } = document.documentElement;
    dataset.keys = "";
    window.addEventListener("keydown", ({ key, defaultPrevented }) => {
      if (key.startsWith("F")) dataset.keys += defaultPrevented ? `${key} ` : `${key} to the browser `;
    });
  });
  for (let drink = 0; drink < 7; drink += 1)
    await press(["button", "Boissons fraîches"], ["button", "Cola artisanal"])(page);
  await page.keyboard.press("F12");
  await dialog("Encaisser").getByPlaceholder("Autre").focus();
  await page.keyboard.press("F5");
  await dialog("Encaisser").getByRole("heading", { name: "Encaisser" }).click();
  await page.keyboard.press("F5");
  await dialog("Paiement titre-restaurant").waitFor();
  await page.keyboard.press("F5");
  // Held down, as by an elbow.
  for (let times = 0; times < 3; times += 1) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await dialog("Paiement titre-restaurant").getByRole("button", { name: "Annuler" }).click();
  expect([await page.evaluate(() => document.documentElement.dataset.keys), orders().length]).toEqual([
    "F12 F5 F5 F5 ",
    1,
  ]);
});

it.each([
  ["/reservations", "Nouvelle reservation", "Nouvelle reservation", "Jean Dupont"],
  ["/menu?section=menus&subtab=specials", "Nouveau plat du jour", "Nouveau plat du jour", "tarte fine"],
  ["/stock?section=movements", "Entrée de stock", "Entrée de stock", "12"],
  ["/manual", "Mouvement", "Mouvements de caisse", "12"],
])("%s: what is typed as soon as the dialog is there stands in its field", async (address, button, name, typed) => {
  await visit(page, { name, address });
  await press(["button", button])(page);
  await dialog(name).waitFor();
  await page.keyboard.type(typed, HAND);
  const field = dialog(name).locator("input:focus");
  expect(await field.inputValue()).toBe(typed);
  await field.fill("");
  await dialog(name).getByRole("button", { name: "Fermer" }).click();
});

it("puts an offer that has ended on again from today, with the keys alone", async () => {
  const offers = () => kinds(till.server.context.store).offers.list(COMPTOIR.id);
  const ended = offers().find(({ endsAt }) => endsAt);
  await visit(page, {
    name: "an offer",
    address: "/menu?section=customizations&subtab=offers",
    open: press(["button", `Modifier ${ended?.name}`]),
  });
  await page.getByRole("button", { name: "Début", exact: true }).focus();
  await page.keyboard.press("Enter");
  await dialog("Début").waitFor();
  // "Aujourd'hui" is the last button of the calendar.
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Enter");
  await dialog("Début").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Enregistrer", exact: true }).click();
  await page.getByText("Offre enregistrée").waitFor();
  const today = `${await page.evaluate(() => new Date().toLocaleDateString("sv"))}T00:00:00.000Z`;
  expect(offers().find(({ id }) => id === ended?.id)).toMatchObject({ startsAt: today, endsAt: today });
});

it("leaves the search of the history whole when the orders arrive late", async () => {
  let answer = () => undefined as void;
  const asked = new Promise<void>((resolve) => {
    answer = resolve;
  });

  await page.route("**/api/admin/orders?*", async (route) => {
    await asked;
    await route.continue();
  });
  await page.reload();
  await page.evaluate(() => {
    window.location.hash = "#/history";
  });
  const search = page.getByPlaceholder("N° de commande, article, table, client...");
  await search.click();
  await page.keyboard.type("limonade", HAND);
  answer();
  await page
    .getByRole("button", { name: /^#\d+$/ })
    .first()
    .waitFor();
  await page.keyboard.type(" maison", HAND);
  expect(await search.inputValue()).toBe("limonade maison");
});

it("counts what was typed over another amount, also after a look at the report", async () => {
  await visit(page, {
    name: "the closing",
    address: "/sales?tab=movements",
    open: press(["button", "Compter la caisse"]),
  });
  const closing = dialog("Cloture de caisse");
  await page.keyboard.type("100", HAND);
  await correct("Cloture de caisse", "8");
  await page.keyboard.press("Enter");
  await closing.getByRole("button", { name: "Voir rapport X" }).click();
  await closing.getByRole("button", { name: "Retour" }).click();
  await page.keyboard.type("7", HAND);
  await expect.poll(() => closing.locator("output").textContent()).toContain("87");
  await closing.getByRole("button", { name: "Cloturer la caisse" }).click();
  await closing.getByText("Rapport Z — Clôture").waitFor();
  expect(
    cash()
      .closures.list(COMPTOIR.id)
      .map(({ report }) => report.closingFloat),
  ).toEqual([87]);
});

it("brings up no keyboard over a dialog on a tablet, and still takes what a real one types", async () => {
  await page.context().close();
  page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true });
  await visit(page, {
    name: "a new reservation",
    address: "/reservations",
    open: press(["button", "Nouvelle reservation"]),
  });
  expect(await page.evaluate(() => document.activeElement?.getAttribute("aria-label"))).toBe("Nouvelle reservation");
  await page.keyboard.type("Jean Dupont", HAND);
  await expect
    .poll(() => dialog("Nouvelle reservation").getByPlaceholder("Jean Dupont").inputValue())
    .toBe("Jean Dupont");
});
