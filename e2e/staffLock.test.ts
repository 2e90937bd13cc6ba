import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { digestSecret } from "../server/kernel/secrets";
import { openTill, placeOf, signIn, startTill, tap, type Till, unlock } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("opens at the touch of the last digit, and the same touch presses nothing behind it", async () => {
  const { sessions } = till.server.context;
  const account = sessions.accounts.create("lock", {
    name: "Ana",
    email: "ana@lock.example.com",
    role: "ADMIN",
    active: true,
    passwordDigest: "",
    pinDigest: digestSecret("1111"),
    createdAt: new Date().toISOString(),
  });
  const device = await till.newDevice({ hasTouch: true });
  await device.addInitScript(
    ([token, user]) => {
      if (localStorage.getItem("caisse_token")) return;
      localStorage.setItem("caisse_token", token ?? "");
      localStorage.setItem("caisse_user", user ?? "");
      localStorage.setItem("caisse_staff_locked", "1");
    },
    [
      sessions.open("lock", account),
      JSON.stringify({ id: account.id, email: account.email, name: "Ana", role: "ADMIN", restaurantId: "lock" }),
    ],
  );
  const page = await device.newPage();
  await page.goto(till.server.url);
  await page.getByRole("button", { name: /Ana/ }).tap();
  const key = await page.getByRole("button", { name: "1", exact: true }).boundingBox();
  const finger = { x: (key?.x ?? 0) + 20, y: (key?.y ?? 0) + 20 };
  for (let digit = 0; digit < 3; digit++) await page.touchscreen.tap(finger.x, finger.y);

  await page.evaluate(() => addEventListener("click", () => document.body.setAttribute("data-pressed", "")));
  const touch = await device.newCDPSession(page);
  await touch.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [finger] });
  await page.getByText("Tapez votre code PIN").waitFor({ state: "detached" });
  await touch.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await page.waitForTimeout(200);
  expect(await page.locator("body[data-pressed]").count()).toBe(0);
});

it("takes a code that is typed by heart, though its first digit comes at once where the name was touched", async () => {
  const [member] = COMPTOIR.members;
  const page = await (await till.newDevice({ viewport: { width: 390, height: 780 }, hasTouch: true })).newPage();
  await page.goto(till.server.url);
  await signIn(page);
  const name = page.getByRole("button", { name: member.name });
  await name.click();
  const places = [];
  for (const digit of member.pin) places.push(await placeOf(page.getByRole("button", { name: digit, exact: true })));
  await page.getByRole("button", { name: "Équipe" }).click();
  await name.waitFor();
  const at = await page.evaluate(() => performance.now());
  const [first = { x: 0, y: 0 }] = places;
  await tap(page, first, at);
  await page.getByText("Tapez votre code PIN").waitFor();
  for (const [index, place] of places.entries()) await tap(page, place, at + 250 + 150 * index);
  await page.getByRole("banner").first().waitFor();
});

it("locks every window at once, and what was typed in one waits for whoever typed it", async () => {
  const [owner, colleague = owner] = COMPTOIR.members;
  const first = await openTill(till, owner);

  const openWindow = async (address: string) => {
    const page = await first.context().newPage();
    await page.goto(`${till.server.url}${address}`);
    await page.getByRole("banner").first().waitFor();
    return page;
  };

  const [editor, other] = [await openWindow("#/menu"), await openWindow("#/history")];
  await editor
    .getByRole("button", { name: /^Desserts/ })
    .first()
    .click();
  await editor.getByText("Fondant au chocolat").first().click();
  const name = editor.getByRole("textbox", { name: /^Nom/ });
  await name.fill("Fondant noisette");

  const lockFrom = async (page: Page) => {
    await page.getByRole("button", { name: "Changer de compte" }).click();
    for (const each of [first, editor, other]) await each.getByText("Qui est à la caisse ?").waitFor();
    await editor.getByRole("button", { name: colleague.name }).click();
    await editor.getByText(`${owner.name} a des modifications non enregistrées`, { exact: false }).waitFor();
  };

  await lockFrom(first);
  await editor.getByRole("button", { name: "Annuler" }).click();
  await unlock(editor, owner);
  expect(await name.inputValue()).toBe("Fondant noisette");
  await editor.getByRole("button", { name: "Enregistrer les modifications" }).click();
  await editor.getByText("Fondant noisette", { exact: true }).first().click();
  await name.fill("Fondant pistache");

  // Whoever is at another window: they share the screen.
  await unlock(other, colleague);
  await lockFrom(other);
  await editor.getByRole("button", { name: "Quitter sans enregistrer" }).click();
  for (const digit of colleague.pin) await editor.getByRole("button", { name: digit, exact: true }).click();
  await editor.getByText("Tout deplier").waitFor();
  expect(await name.count()).toBe(0);
  await unlock(first, owner);
  await first.getByRole("button", { name: /^1\s+à voir/ }).click();
  await first.getByText(`${owner.name} : modifications abandonnées`, { exact: false }).waitFor();
});

it("says under the lock how a sale has ended, also over a register where somebody was typing", async () => {
  const page = await openTill(till);
  const other = await page.context().newPage();
  await other.goto(till.server.url);
  await other.getByRole("banner").first().waitFor();
  const button = (name: string | RegExp) => page.getByRole("button", { name }).first();
  let goOn = () => {};
  const isOver = new Promise<void>((resolve) => (goOn = resolve));
  await page.route("**/api/orders", (route) => isOver.then(() => route.continue()));
  await button(/^Desserts/i).click();
  await button(/^Dame blanche/i).click();
  await button(/^Encaisser/).click();
  await button(/^TPE externe/).click();
  await button("Client").click();
  await button("Nouveau client").click();
  await page.getByRole("dialog").last().getByRole("textbox").first().fill("Zoé");
  await other.getByRole("button", { name: "Changer de compte" }).click();
  await page.getByText("Qui est à la caisse ?").waitFor();
  goOn();
  const message = page.locator(".toasts > *").filter({ hasText: "Commande encaissee" });
  await message.waitFor();
  expect((await message.boundingBox())?.y).toBeGreaterThanOrEqual(0);
});
