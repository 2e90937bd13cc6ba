import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till, unlock } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
});
afterAll(() => till.close());

const [owner, , cashier] = COMPTOIR.members;
const lock = (page: Page) => page.getByText("Qui est à la caisse ?");
const pay = (page: Page) => page.getByRole("button", { name: /^Encaisser/ });
const dish = (page: Page) => page.locator("main .tile").first();
const paidOrders = () =>
  kinds(till.server.context.store)
    .orders.list(COMPTOIR.id)
    .filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED").length;

/**
 * The power goes soon after these last touches: the device's second copies have them, the page's own storage has not
 * yet. The till opens again in a window that knows nothing of the last one.
 */
async function cutPowerAfter(page: Page, touches: () => Promise<unknown>, address = "#/manual"): Promise<Page> {
  const onDisk = await page.evaluate(() => ({ ...localStorage }));
  await touches();
  await page.waitForFunction(async () => {
    const db = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open("caisse-kept-copies");
      opening.addEventListener("success", () => resolve(opening.result));
    });
    const stamp = await new Promise<unknown>((resolve) => {
      const reading = db.transaction("values").objectStore("values").get("caisse_kept_stamp");
      reading.addEventListener("success", () => resolve(reading.result));
    });

    db.close();
    return stamp === localStorage.getItem("caisse_kept_stamp");
  });
  const next = await page.context().newPage();
  await next.goto(`${till.server.url}/confidentialite.html`);
  await page.close();
  await next.evaluate((stored) => {
    localStorage.clear();
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  }, onDisk);
  await next.goto(`${till.server.url}/${address}`);
  await lock(next).or(pay(next)).or(next.getByLabel("Email")).first().waitFor();
  return next;
}

it("goes on after a power cut with the cart, the person and the training of the last moment", async () => {
  let page = await openTill(till);
  await dish(page).click();
  const paidBefore = paidOrders();
  page = await cutPowerAfter(page, async () => {
    await pay(page).click();
    await page.keyboard.press("F1");
    await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
    await page.waitForFunction(() => localStorage.getItem("caisse_cart") === "[]");
  });
  await dish(page).waitFor();
  expect([await pay(page).isDisabled(), paidOrders()]).toEqual([true, paidBefore + 1]);

  const setTraining = () => page.getByRole("switch", { name: /Mode formation/ }).click();
  const isTraining = () => page.getByRole("switch", { name: /Mode formation/ }).isChecked();
  await page.goto(`${till.server.url}/#/settings`);

  for (const isOn of [true, false]) {
    page = await cutPowerAfter(page, setTraining);
    await page.goto(`${till.server.url}/#/settings`);
    expect(await isTraining()).toBe(isOn);
  }

  // The session's token is still the owner's, and nobody has typed a PIN since.
  await page.goto(`${till.server.url}/#/manual`);
  const handOver = () => page.getByRole("button", { name: "Changer de compte" }).click();
  page = await cutPowerAfter(page, async () => {
    await handOver();
    await unlock(page, cashier);
  });
  await lock(page).waitFor();
  await unlock(page, cashier);
  page = await cutPowerAfter(page, handOver);
  await lock(page).waitFor();
  // Who was there before goes on without a question.
  await unlock(page, owner);
  page = await cutPowerAfter(page, () => dish(page).click());
  expect(await pay(page).isEnabled()).toBe(true);
}, 120_000);
