import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { SIMULATOR_SETTING } from "../server/tpe/simulator";
import { keptOnDevice, knowAdditions, openTill, startTill, type Till } from "./harness";

let till: Till;
let page: Page;

const orders = () => kinds(till.server.context.store).orders.list(COMPTOIR.id);
const payButton = () => page.getByRole("button", { name: /^Encaisser/ });
const toast = (text: string | RegExp) => page.getByText(text).first();

async function ring(name: string) {
  await page.getByPlaceholder("Rechercher un article...").fill(name);
  await page
    .getByRole("button", { name: new RegExp(`^${name}`, "i") })
    .first()
    .click();
  await page.getByPlaceholder("Rechercher un article...").fill("");
  await page.getByPlaceholder("Rechercher un article...").blur();
}

beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  page = await openTill(till);
});
afterAll(() => till.close());

/** By hand: after a receipt in the browser's own dialogue a search field may have the keys. */
const openPayment = async () => {
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await page.getByRole("dialog", { name: "Encaisser" }).waitFor();
};

it("a card payment goes on while the cashier looks at another page, and is not taken twice", async () => {
  till.server.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 4 });
  await ring("Limonade");
  await openPayment();
  await page.keyboard.press("F2");
  await page.getByText("Traitement en cours...").waitFor();
  await page.getByRole("button", { name: "Plus", exact: true }).click();
  await page.getByRole("button", { name: "Caisse", exact: true }).click();
  await page.getByText("Traitement en cours...").waitFor();
  await page.keyboard.press("F12");
  expect(await page.getByRole("dialog").count()).toBe(0);
  await toast("Commande encaissee").waitFor();
  expect(orders()).toMatchObject([{ paymentStatus: "SUCCEEDED", paymentMethod: "CARD" }]);
  expect(await payButton().isDisabled()).toBe(true);
});

it("cash is taken while the server is away, and the sale arrives once when it is back", async () => {
  await ring("Limonade");
  await keptOnDevice(page);
  await till.server.stop();
  await openPayment();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await toast(/^Vente OFF-\w+ enregistree hors-ligne/).waitFor();
  await till.server.restart();
  await expect
    .poll(() => orders().filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED").length, { timeout: 60_000 })
    .toBe(2);
  expect(orders()).toHaveLength(2);
});

it("an order is put off for a customer who is asked for on the way", async () => {
  await ring("Limonade");
  await openPayment();
  await page.getByRole("button", { name: "Payer plus tard · choisir le client" }).click();
  const search = page.getByRole("dialog", { name: "Rechercher ou créer un client" });
  await search.getByRole("textbox").fill("Nadia");
  await search.getByRole("button", { name: /Nadia Benali/ }).click();
  await page
    .getByRole("dialog", { name: "Payer plus tard" })
    .getByRole("button", { name: "Remettre la commande" })
    .click();
  await toast(/^Commande .+ a regler par Nadia Benali/).waitFor();
  expect(orders().filter(({ paymentDeferred }) => paymentDeferred)).toMatchObject([
    { customerName: "Nadia Benali", paymentStatus: "PENDING" },
  ]);
});

it("an order that was put off is changed in the register and stays one order", async () => {
  await page.evaluate(() => {
    window.location.hash = "#/history";
  });
  await page.getByText("Nadia Benali").first().click();
  await page.getByRole("button", { name: "Modifier la commande" }).click();
  await page.getByRole("button", { name: "Enregistrer sans encaisser" }).waitFor();
  await ring("Limonade");
  await page.getByRole("button", { name: "Enregistrer sans encaisser" }).click();
  await expect
    .poll(
      () =>
        orders()
          .filter(({ paymentDeferred }) => paymentDeferred)
          .map(({ items }) => items.reduce((sum, { quantity }) => sum + quantity, 0)),
      { timeout: 20_000 },
    )
    .toEqual([2]);
  expect(orders()).toHaveLength(3);
});

it("cash whose booking hangs is paid once, whatever is done in the order lists meanwhile", async () => {
  // Back from the order that was changed.
  await page.waitForURL(/#\/history/);
  const go = (to: string) => page.evaluate((hash) => void (window.location.hash = hash), to);
  let goOn = () => {};
  const isOver = new Promise<void>((resolve) => (goOn = resolve));
  await page.route(/counter\/confirm/, (route) => isOver.then(() => route.continue()));
  await go("#/manual");
  await ring("Limonade");
  await openPayment();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await page.getByText("Traitement en cours...").waitFor();

  // It stands first in the list, as if nobody had paid it.
  await go("#/history");
  await page.getByText("Paiement en cours", { exact: true }).waitFor();
  expect(await page.getByRole("button", { name: /^(Espèces|Annuler la commande|Modifier la commande)/ }).count()).toBe(
    0,
  );
  await page.getByText("#3", { exact: true }).click();
  await page.getByRole("button", { name: "Modifier la commande" }).click();
  await page.getByRole("button", { name: "Enregistrer sans encaisser" }).waitFor();
  goOn();
  await expect.poll(() => orders().filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED").length).toBe(3);
  await page.getByText("Traitement en cours...").waitFor({ state: "detached" });
  await ring("Expresso");
  await page.getByRole("button", { name: "Enregistrer sans encaisser" }).click();
  // Its money may be taken next, and not that of the order that was sold last.
  await page.getByRole("complementary").getByRole("heading", { name: "#3" }).waitFor();
  await go("#/manual");
  await payButton().waitFor();
  expect([await payButton().isDisabled(), orders().length]).toEqual([true, 4]);
  await page.unroute(/counter\/confirm/);
});

it("a split payment forgets nothing of what guests have paid, however somebody tries to leave it", async () => {
  const paid = () => orders().filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED").length;
  const before = paid();
  await ring("Limonade");
  await ring("Expresso");
  await openPayment();
  await page.keyboard.press("F4");
  const split = page.getByRole("dialog", { name: "Paiement scindé" });
  await split.getByRole("button", { name: /^Limonade/ }).click();
  await split.getByRole("button", { name: /^Espèces/ }).click();
  await split.getByText("Paiements enregistrés (1)").waitFor();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  const question = page.getByRole("alertdialog", { name: "Abandonner le paiement séparé ?" });

  for (const name of ["Fermer", "Annuler"]) {
    await split.getByRole("button", { name, exact: true }).click();
    await question.getByText(/^4,50.€ déjà reçus/).waitFor();
    await page.keyboard.press("Escape");
    await question.getByRole("button", { name: "Continuer le paiement" }).click();
  }

  // "Back" of a phone stays with it. Another address does not, nor does a page that is loaded anew.
  await page.goBack();
  await page.waitForURL(/#\/manual$/);
  await page.evaluate(() => void (location.hash = "#/history"));
  await split.waitFor({ state: "detached" });
  await page.evaluate(() => void (location.hash = "#/manual"));
  await split.getByText("Paiements enregistrés (1)").waitFor();
  await page.reload();
  await split.getByText("Paiements enregistrés (1)").waitFor();
  await split.getByRole("button", { name: "Tout le reste" }).click();
  await split.getByRole("button", { name: /^Espèces/ }).click();
  await split.getByRole("button", { name: "Valider le paiement" }).click();
  await expect.poll(paid).toBe(before + 1);
  // Until the till has the answer too, its keys pay nothing.
  await page
    .getByText(/^Commande encaissee/)
    .first()
    .waitFor();
  // The word comes before the dialog goes, which takes the focus out of the search field.
  await split.waitFor({ state: "detached" });
  // The next customer has paid nothing yet.
  await ring("Limonade");
  await openPayment();
});

it("a page reloaded before it knows of the payment ends the sale, and asks while the server is away", async () => {
  await knowAdditions(till, page);
  await page.keyboard.press("Escape");
  await page.keyboard.press("F8");
  const paid = () =>
    orders()
      .filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED")
      .map(({ total }) => total);

  let isAway = false;
  await page.route(/\/api\/|\/health|\/socket\.io/, (route) => (isAway ? route.abort() : route.continue()));
  // An event channel that opens would tell the till that the server is back.
  await page.routeWebSocket(/\/socket\.io/, (channel) => (isAway ? channel.close() : void channel.connectToServer()));

  /** The server books it, and the page is gone before the answer. */
  const payAndReload = async (next?: "away") => {
    const known = paid().length;
    till.server.faults.dropAnswer = ({ url }) => url.includes("/confirm");
    await openPayment();
    await page.keyboard.press("F1");
    await page.getByRole("dialog").getByRole("button", { name: "20€", exact: true }).click();
    await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
    await expect.poll(() => paid().length).toBe(known + 1);
    isAway = next === "away";
    await page.reload();
    till.server.faults.dropAnswer = () => false;
  };

  await ring("Limonade");
  await payAndReload();
  await toast(/^Commande #\d+ bien encaissée : 4,50.€ · à rendre : 15,50.€/).waitFor();
  expect(await payButton().isDisabled()).toBe(true);

  const before = paid().length;
  await ring("Limonade");
  await payAndReload("away");
  await toast(/^Cette vente \(4,50.€\) a peut-être été encaissée/).waitFor();
  await ring("Expresso");
  await payButton().click();
  await page
    .getByRole("dialog", { name: "Le client a-t-il déjà payé ?" })
    .getByRole("button", { name: "Déjà payé" })
    .click();
  // What was added is still to be paid.
  await page
    .getByRole("dialog", { name: "Encaisser" })
    .getByText(/2,20.€/)
    .first()
    .waitFor();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await expect.poll(() => payButton().isDisabled()).toBe(true);
  isAway = false;
  await expect.poll(() => paid().slice(before).sort(), { timeout: 60_000 }).toEqual([2.2, 4.5]);
});
