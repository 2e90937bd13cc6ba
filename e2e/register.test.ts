import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { SIMULATOR_SETTING } from "../server/tpe/simulator";
import { desktopShell } from "../shell/desktopShell";
import { keptOnDevice, openTill, scan, startTill, type Till } from "./harness";

const [, , LEA] = COMPTOIR.members;
const dataDir = mkdtempSync(join(tmpdir(), "varno-register-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const orders = () => kinds(till.server.context.store).orders.list(COMPTOIR.id);
const lastOrder = () =>
  orders()
    .sort((a, b) => a.receivedAt.localeCompare(b.receivedAt))
    .at(-1);

const papers = (printer: string) => {
  const spool = join(dataDir, "printers", printer);

  return readdirSync(spool)
    .filter((name) => name.endsWith(".txt"))
    .map((name) => readFileSync(join(spool, name), "utf8"));
};

const cart = (page: Page) => page.locator("section", { has: page.getByRole("heading", { name: /^Panier/ }) });
const tile = (page: Page, name: string) => page.getByRole("button", { name: new RegExp(`^${name}`, "i") }).first();
const pay = (page: Page) => cart(page).getByRole("button", { name: /^Encaisser/ });

/** Somebody who is there for the first time reads, finds and touches. */
const SECONDS_PER_TOUCH = 0.8;

it("lets a cashier who has never seen it sell a burger, a drink and a dessert for cash in 20 seconds", async () => {
  const page = await openTill(till, LEA);
  const start = performance.now();
  let touches = 0;

  const touch = async (name: RegExp | string) => {
    touches += 1;
    await page.getByRole("button", { name }).first().click();
  };

  await touch(/^Burgers/i);
  await touch(/^Burger du Comptoir/i);
  await touch(/^À point/);
  await touch(/^Ajouter au panier/);
  await touch(/^Boissons fraîches/i);
  await touch(/^Cola artisanal/i);
  await touch(/^Desserts/i);
  await touch(/^Fondant au chocolat/i);
  const total = Number(/(\d+,\d\d)/.exec((await pay(page).textContent()) ?? "")?.[1]?.replace(",", "."));
  await touch(/^Encaisser/);
  await touch(/^Espèces/);
  await touch(/^50\s?€$/);
  await page.getByText(new RegExp(`Rendu : ${(50 - total).toFixed(2).replace(".", ",")}`)).waitFor();
  await touch(/^Valider/);
  await page.getByText("Commande encaissee").waitFor();
  const seconds = (performance.now() - start) / 1000 + touches * SECONDS_PER_TOUCH;
  expect(seconds).toBeLessThan(20);

  const order = lastOrder();
  expect(order).toMatchObject({
    paymentStatus: "SUCCEEDED",
    paymentMethod: "CASH",
    total,
    cashReceived: 50,
    isFinalized: true,
  });
  expect(order?.items.map(({ productId }) => productId)).toEqual(["burger-comptoir", "cola", "fondant"]);
  await vi.waitFor(() => {
    const counter = papers("comptoir");
    expect(counter.filter((paper) => paper.includes("tiroir-caisse ouvert"))).toHaveLength(1);
    expect(counter.filter((paper) => paper.includes("Fondant au chocolat"))).toHaveLength(1);
    expect(papers("cuisine").join("\n")).toMatch(/1x\s+Burger du\s+Comptoir\s+> Cuisson: À point/);
  }, 10_000);
  await page.context().close();
});

it("sells what is scanned at the price of its tile, by keys alone", async () => {
  const page = await openTill(till, LEA);
  await page.getByRole("button", { name: "A emporter" }).click();
  await tile(page, "Boissons fraîches").click();
  const shown = /(\d+,\d\d)/.exec((await tile(page, "Cola artisanal").textContent()) ?? "")?.[1] ?? "?";
  // Many a cashier puts the cursor into the search first: the keys are the till's again all the same.
  await page.getByPlaceholder("Rechercher un article...").click();
  await scan(page, "3760000000031");
  await cart(page).getByText("Cola artisanal").waitFor();
  expect(await pay(page).textContent()).toContain(shown);
  await scan(page, "4000000000000");
  await page.getByText("Code-barres inconnu : 4000000000000").waitFor();

  await page.keyboard.press("F12");
  await page.getByRole("dialog").getByText("Comment le client va-t-il payer ?").waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.keyboard.press("F12");
  await page.keyboard.press("F3");
  await page.getByText("Commande encaissee").waitFor();
  expect(lastOrder()).toMatchObject({
    serviceMode: "TAKEAWAY",
    paymentMethod: "COUNTER",
    total: Number(shown.replace(",", ".")),
  });
  await page.context().close();
});

it("goes on charging the card while the cashier looks elsewhere, and takes no second payment", async () => {
  till.server.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 3 });
  const page = await openTill(till, LEA);
  const before = orders().length;
  await tile(page, "Desserts").click();
  await tile(page, "Fondant au chocolat").click();
  await pay(page).click();
  await page.getByRole("button", { name: /^Carte bancaire/ }).click();
  await page.getByRole("button", { name: "Plus", exact: true }).click();
  await page.getByRole("heading", { name: "Modules" }).waitFor();
  await page.getByRole("button", { name: "Caisse", exact: true }).click();
  const busy = cart(page).getByRole("button", { name: "Traitement..." });
  await busy.waitFor();
  expect(await busy.isDisabled()).toBe(true);
  await page.keyboard.press("F12");
  await page.getByText("Commande encaissee").waitFor();
  await cart(page).getByText("Panier vide").waitFor();
  expect(orders()).toHaveLength(before + 1);
  expect(lastOrder()).toMatchObject({ paymentMethod: "CARD", paymentStatus: "SUCCEEDED" });
  await page.context().close();
});

it("sells without its back end, also after a reload, and has the sale booked once when it is back", async () => {
  const plain = await startTill({ demo: "quick" });

  try {
    const page = await openTill(plain, LEA);
    const sales = () => kinds(plain.server.context.store).orders.list(COMPTOIR.id);
    await tile(page, "Desserts").waitFor();
    await keptOnDevice(page);

    await plain.server.stop();
    await page.reload();
    await tile(page, "Desserts").click();
    await tile(page, "Fondant au chocolat").click();
    await pay(page).click();
    await page.getByRole("button", { name: /^Espèces/ }).click();
    await page.getByRole("button", { name: /^Valider/ }).click();
    await cart(page).getByText("Panier vide").waitFor();
    // The sale is on the device, not in the page.
    await page.reload();
    await cart(page).getByText("Panier vide").waitFor();

    await plain.server.restart();
    await vi.waitFor(
      () => expect(sales()).toMatchObject([{ total: 8.5, paymentStatus: "SUCCEEDED", paymentMethod: "CASH" }]),
      40_000,
    );
    await page.waitForFunction(() => localStorage.getItem("caisse_offline_queue") === "[]");
    expect(sales()).toHaveLength(1);
  } finally {
    await plain.close();
  }
});
