import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till, watchErrors } from "./harness";

let till: Till;
let page: Page;
/** The customer's screen: another window of the same device. */
let display: Page;
const errors: string[][] = [];
const displayCalls: Array<{ path: string; isSigned: boolean }> = [];

beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  page = await openTill(till);
  await page.context().addInitScript(() => {
    localStorage.setItem("caisse_customer_display_tip", "true");
    // What the customer's screen writes into the till's storage is remembered in its own window.
    const written: string[] = [];
    Object.assign(globalThis, { written });

    for (const method of ["setItem", "removeItem", "clear"] as const) {
      const write = Storage.prototype[method] as (...values: string[]) => void;

      Storage.prototype[method] = function (this: Storage, ...values: string[]) {
        if (location.hash.startsWith("#/display")) written.push(`${method} ${values[0] ?? ""}`);
        write.apply(this, values);
      };
    }
  });
  await page.reload();
  await category(page, "Burgers").waitFor();
});
afterAll(() => till.close());

const button = (window: Page, name: string | RegExp) =>
  window.getByRole("button", { name, exact: typeof name === "string" }).first();
const tile = (name: string) => button(page, new RegExp(`^${name}`, "i"));
const category = (window: Page, name: string) => button(window, new RegExp(`^${name}`, "i"));
const cart = () => page.locator("section", { has: page.getByRole("heading", { name: /^Panier/ }) });
const onDisplay = (text: string | RegExp) => display.getByText(text).first().waitFor();

/**
 * Begins the payment with the questions to the customer. A screen that does not answer within 400 ms counts as switched
 * off, and that of a busy machine is asked again, as a cashier would.
 */
async function askOnDisplay(): Promise<void> {
  const question = display.getByText("Vous avez une carte fidélité ?");
  const payment = page.getByRole("dialog", { name: "Encaisser" });

  for (;;) {
    await cart()
      .getByRole("button", { name: /^Encaisser/ })
      .click();
    await payment.waitFor();
    const isAsked = await question.waitFor({ timeout: 3000 }).then(
      () => true,
      () => false,
    );

    if (isAsked) return;

    await payment.getByRole("button", { name: "Annuler" }).click();
  }
}

async function openDisplay(mode: "Affichage" | "Interactif"): Promise<Page> {
  await button(page, "Plus").click();
  await button(page, "Écran client").click();
  const opened = page.context().waitForEvent("page");
  await page
    .getByRole("dialog")
    .getByRole("button", { name: new RegExp(`^${mode}`) })
    .click();
  const window = await opened;
  errors.push(watchErrors(window));
  window.on("request", (request) => {
    const { pathname } = new URL(request.url());
    if (pathname.startsWith("/api") || pathname.startsWith("/socket"))
      displayCalls.push({ path: pathname, isSigned: "authorization" in request.headers() });
  });
  await window.getByText("Le Comptoir du Marché", { exact: true }).waitFor();
  return window;
}

it("follows a sale from the first tap to the thanks, whatever happens to its window", async () => {
  display = await openDisplay("Affichage");
  await onDisplay("Bienvenue au Comptoir");

  await category(page, "Burgers").click();
  await tile("Burger du Comptoir").click();
  await onDisplay("Le vendeur compose votre produit");
  await button(page, /^Saignant/).click();
  await display
    .getByRole("listitem")
    .filter({ hasText: /^Saignant$/ })
    .first()
    .waitFor();
  // A window that starts in the middle of a composition shows it.
  await display.reload();
  await onDisplay("Le vendeur compose votre produit");
  await button(page, /^Ajouter au panier/).click();
  await onDisplay("1 article");
  await onDisplay(/Saignant/);

  // The restaurant's own suggestion: one touch of the customer takes it.
  await onDisplay("Une boisson avec ceci ?");
  await button(display, /^Limonade/).click();
  await page.getByText("Écran client : le client a accepté la suggestion Limonade maison").waitFor();
  await onDisplay("2 articles");

  await display.close();
  await category(page, "Desserts").click();
  await tile("Fondant").click();
  display = await openDisplay("Affichage");
  await onDisplay("3 articles");
  await onDisplay(/Fondant/);
  expect(await display.getByText("Ajouté à votre commande").count()).toBe(0);
  const total =
    /(\d+,\d\d)/.exec(
      (await cart()
        .getByRole("button", { name: /^Encaisser/ })
        .textContent()) ?? "",
    )?.[1] ?? "no total";

  await onDisplay(new RegExp(total));

  await askOnDisplay();
  await page.getByText(/Fidélité \(1\/3\)/).waitFor();
  for (const digit of "0639980112") await button(display, digit).click();
  await button(display, "Valider").click();
  await page.getByRole("dialog", { name: "Encaisser" }).getByText("Camille Roux").waitFor();
  await display.reload();
  await button(display, "Je confirme").click();
  await onDisplay("Un pourboire pour l'équipe ?");
  await button(display, "2 €").click();
  await onDisplay("Montant à régler");
  await page.getByText("Le client a validé sa commande").waitFor();

  await button(page, /^Espèces/).click();
  await button(page, /^50\s?€$/).click();
  await button(page, /^Valider/).click();
  await onDisplay("Merci et à bientôt !");
  const [order] = kinds(till.server.context.store).orders.list(COMPTOIR.id);
  expect(order).toMatchObject({ customerId: "camille-roux", tip: 2, paymentStatus: "SUCCEEDED" });
  await onDisplay("Bienvenue au Comptoir");
});

it("has a discount announced that comes with the customer's number while their cash is counted", async () => {
  let answer = (): void => undefined;
  const held = new Promise<void>((done) => (answer = done));
  await page.route(/\/customers\?.*search=/, async (route) => {
    await held;
    await route.continue();
  });
  await category(page, "Desserts").click();
  await tile("Fondant").click();
  await askOnDisplay();
  for (const digit of "0639980378") await button(display, digit).click();
  await button(display, "Valider").click();
  await button(page, /^Espèces/).click();
  const calculator = page.getByRole("dialog", { name: "Calculatrice espèces" });
  const told = await calculator.getByText("Total a encaisser").locator("xpath=following-sibling::*").textContent();
  await page.keyboard.type("20", { delay: 100 });
  answer();
  await calculator.getByText(told ?? "").waitFor({ state: "detached" });
  // By heart, and twice to be sure.
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  await page.getByText(`au lieu de ${told ?? ""}`).waitFor();

  await button(page, /^Valider/).click();
  await onDisplay("Merci et à bientôt !");
  const orders = kinds(till.server.context.store).orders.list(COMPTOIR.id);
  expect(orders.find(({ customerId }) => customerId === "paul-marchand")).toMatchObject({
    total: 7.65,
    paymentStatus: "SUCCEEDED",
  });
  await page.unroute(/\/customers\?.*search=/);
});

it("lets the customer order beside the cashier, who sees who added what", async () => {
  await display.close();
  display = await openDisplay("Interactif");
  await category(display, "Burgers").click();
  await button(display, /^Burger du Comptoir/i).click();
  await button(display, /^À point/).click();
  await button(display, /^Ajouter au panier/).click();
  await cart().getByRole("group", { name: "Burger du Comptoir" }).getByText("Client", { exact: true }).waitFor();
  await page.getByText("Écran client : Burger du Comptoir ajouté par le client").waitFor();
  await button(display, "Non merci").click();
  await button(display, "Ajouter un").click();
  await cart().getByText("2", { exact: true }).first().waitFor();

  await category(page, "Desserts").click();
  await tile("Fondant").click();
  await display.getByText("× 1", { exact: true }).waitFor();
  expect(await display.getByRole("button", { name: "Ajouter un", exact: true }).count()).toBe(1);
});

it("does none of the till's work in its window", async () => {
  expect(await display.evaluate(() => (globalThis as unknown as { written: string[] }).written)).toEqual([]);
  expect(displayCalls.length).toBeGreaterThan(0);
  expect(displayCalls.filter(({ path, isSigned }) => isSigned || path !== `/api/menu/${COMPTOIR.id}`)).toEqual([]);
  expect(errors.flat()).toEqual([]);
});
