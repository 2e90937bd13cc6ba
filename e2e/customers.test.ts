import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { demoClient } from "../server/testing/demoClient";
import { openTill, startTill, type Till, watchErrors } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());
beforeEach(() => Promise.all(till.browser.contexts().map((context) => context.close())));

const records = () => kinds(till.server.context.store);
const lastOrder = () => records().orders.list(COMPTOIR.id, { order: "newest", limit: 1 })[0];
const dialog = (page: Page, name: string | RegExp) => page.getByRole("dialog", { name });

async function add(page: Page, dish: RegExp) {
  await page.getByRole("button", { name: dish }).first().click();
}

/** Pays with a terminal of another maker, and waits until the cart is free for the next customer. */
async function pay(page: Page) {
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await dialog(page, "Encaisser").getByRole("button", { name: "TPE externe" }).click();
  await page.getByText("Panier vide").waitFor();
}

async function attachCustomer(page: Page, phone: string, name: RegExp) {
  await page.getByRole("button", { name: "Client", exact: true }).click();
  const chooser = dialog(page, "Rechercher ou créer un client");
  await chooser.getByPlaceholder("Nom ou telephone...").fill(phone);
  await chooser.getByRole("button", { name }).click();
  await chooser.waitFor({ state: "detached" });
}

it("knows a regular by phone: the group's discount, points used and points earned", async () => {
  const page = await openTill(till);
  const errors = watchErrors(page);
  const balance = () => records().loyaltyAccounts.findByRef("0639980378", COMPTOIR.id)?.record.points;
  const before = balance() ?? 0;

  await add(page, /Planche du marché/i);
  await attachCustomer(page, "39 98 03", /Paul Marchand/);
  await page.getByRole("button", { name: "Encaisser 14,40€" }).waitFor();
  // The owner changes the group while the customer stands there: the till asks for what the back end will charge.
  const { id, name, scope, categoryIds, productIds, stackable, active } =
    records()
      .customerGroups.list(COMPTOIR.id)
      .find((group) => group.discountPercent === 10) ?? expect.fail();
  const owner = demoClient(till.server);
  const setPercent = (discountPercent: number) =>
    owner("PUT", `/api/admin/customer-groups/${id}`, {
      name,
      scope,
      categoryIds,
      productIds,
      stackable,
      active,
      discountPercent,
    });

  await setPercent(20);
  await page.getByRole("button", { name: "Encaisser 12,80€" }).waitFor();
  await setPercent(10);
  await page.getByRole("button", { name: "Encaisser 14,40€" }).waitFor();
  await pay(page);
  expect(lastOrder()).toMatchObject({
    total: 14.4,
    customerName: "Paul Marchand",
    customerGroupName: "Commerçants du marché",
    paymentStatus: "SUCCEEDED",
  });
  expect(balance()).toBe(before + 14);

  await add(page, /Terrine de campagne/i);
  await attachCustomer(page, "+33 6 39 98 03 78", /Paul Marchand/);
  const points = page.getByLabel("Points à utiliser");
  await points.fill("10");
  await page.getByRole("button", { name: "Utiliser", exact: true }).click();
  await page.getByRole("button", { name: "Encaisser 7,15€" }).waitFor();
  await pay(page);
  expect(lastOrder()).toMatchObject({ total: 7.15, loyaltyDiscountAmount: 0.5 });
  expect(balance()).toBe(before + 14 - 10 + 7);
  expect(errors).toEqual([]);
});

it("spends a credit note in part, and its rest on another day", async () => {
  const page = await openTill(till);
  await add(page, /Planche du marché/i);
  await pay(page);
  const number = lastOrder()?.displayOrderNumber ?? "";

  const creditNote = dialog(page, "Utiliser un avoir");
  await add(page, /Terrine de campagne/i);
  await page.getByRole("button", { name: "Avoir", exact: true }).click();
  await creditNote.getByRole("button", { name: "Creer un avoir" }).click();
  await creditNote.getByPlaceholder("N° commande, client...").fill(number);
  await page.keyboard.press("Enter");
  await creditNote.getByRole("button", { name: new RegExp(`#${number}`) }).click();
  await creditNote.getByLabel("Montant").fill("10,50");
  await creditNote.getByPlaceholder("Motif de l avoir").fill("Planche incomplète");
  await creditNote.getByRole("button", { name: "Creer l avoir" }).click();
  const code = (await creditNote.getByText(/^AV-/).textContent()) ?? "";

  const use = async (available: string) => {
    const field = creditNote.getByPlaceholder("Code avoir (AV-XXXXXX)");
    await field.fill(code.toLowerCase());
    await field.press("Enter");
    await creditNote.getByText(available, { exact: true }).waitFor();
    await creditNote.getByRole("button", { name: "Utiliser l'avoir" }).click();
    await creditNote.waitFor({ state: "detached" });
  };

  await creditNote.getByRole("button", { name: "Utiliser un code" }).click();
  await use("10,50€");
  await pay(page);
  expect(lastOrder()).toMatchObject({ total: 8.5, paymentMethod: "CREDIT_NOTE" });

  await add(page, /Terrine de campagne/i);
  await page.getByRole("button", { name: "Avoir", exact: true }).click();
  await use("2,00€");
  await page.getByRole("button", { name: "Encaisser 6,50€" }).waitFor();
  await pay(page);
  expect(lastOrder()).toMatchObject({ total: 8.5, paymentMethod: "MIXED" });
  expect(records().creditNotes.findByRef(code, COMPTOIR.id)?.record).toMatchObject({
    remainingAmount: 0,
    status: "USED",
  });
});
