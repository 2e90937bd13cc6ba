import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR, type DemoRestaurant, demoPassword, KIOSQUE } from "../server/demo/signIn";
import { openCash, startTill, type Till, unlock, watchErrors } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
});
afterAll(() => till.close());

async function signIn(page: Page, { members: [owner] }: DemoRestaurant) {
  await page.getByLabel("Email").fill(owner?.email ?? "");
  await page.getByLabel("Mot de passe", { exact: true }).fill(demoPassword());
  await page.getByRole("button", { name: "Se connecter" }).click();
  await page.getByText("Qui est à la caisse ?").waitFor();
}

it("signs a tablet of the room in over plain HTTP, and remembers it", async () => {
  const { port } = new URL(till.server.url);
  const page = await (await till.newDevice()).newPage();
  const errors = watchErrors(page);
  // Not a local address: the browser withholds what it keeps for secure pages, as it does in a restaurant.
  await page.goto(`http://till.test:${port}/`);
  expect(await page.evaluate(() => [globalThis.isSecureContext, "randomUUID" in crypto])).toEqual([false, false]);
  await signIn(page, COMPTOIR);
  await page.reload();
  await page.getByText("Qui est à la caisse ?").waitFor();
  expect(errors).toEqual([]);
});

async function signOut(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Se connecter avec un e-mail" }).click();
  await page.getByRole("button", { name: "Se déconnecter" }).click();
}

it("gives a restaurant its owner code back after another one used the device", async () => {
  const page = await (await till.newDevice()).newPage();
  await page.goto(till.server.url);
  await signIn(page, COMPTOIR);

  const change = async (next: DemoRestaurant) => {
    await signOut(page);
    await signIn(page, next);
  };

  const owned = () => page.evaluate(() => localStorage.getItem("caisse_owner_access_pin_hash"));
  await page.evaluate(() => localStorage.setItem("caisse_owner_access_pin_hash", "code of the first"));
  await change(KIOSQUE);
  expect(await owned()).toBeNull();
  await change(COMPTOIR);
  expect(await owned()).toBe("code of the first");
});

it("takes the device's other windows along to another restaurant", async () => {
  const device = await till.newDevice();
  const [first, second] = [await device.newPage(), await device.newPage()];
  await first.goto(till.server.url);
  await signIn(first, COMPTOIR);
  await second.goto(till.server.url);
  await unlock(second);
  await openCash(second);
  await second
    .getByRole("button", { name: /^Desserts/i })
    .first()
    .click();
  await second
    .getByRole("button", { name: /^Fondant/ })
    .first()
    .click();
  await signOut(first);
  await signIn(first, KIOSQUE);
  await second.getByRole("button", { name: "Adèle" }).waitFor();
  expect(await second.getByText("Claire").count()).toBe(0);
  // Nor does it bring along what it was selling there.
  await unlock(second, KIOSQUE.members[0]);
  await second.evaluate(() => void (location.hash = "#/manual"));
  await second.getByText("Panier vide").waitFor();
});
