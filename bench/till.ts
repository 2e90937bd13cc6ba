import { cpSync } from "node:fs";
import { gzipSync } from "node:zlib";
import type { BrowserContext, Page } from "playwright-core";
import { openCash, openProfile, signIn, startTill, type Till, unlock } from "../e2e/harness";
import { makeLargeRestaurant } from "../server/demo/large";
import { type DemoRestaurant, demoPassword } from "../server/demo/signIn";
import { digestSecret } from "../server/kernel/secrets";
import { COMPILER_HELPER, newFolder, openQuietBrowser, type QuietBrowser } from "./quietBrowser";
import { findSlowdownRate } from "./slowdown";

const ROUNDS = 5;

/** The first product that the register shows. */
export const FIRST_PRODUCT = "Bœuf grillé 1";

export interface MeasuredTill extends Till {
  restaurant: DemoRestaurant;
  /** What makes a page run as slowly as on a tablet (`findSlowdownRate`). */
  slowdown: number;
}

async function measurable(context: BrowserContext): Promise<BrowserContext> {
  await context.addInitScript(COMPILER_HELPER);
  return context;
}

/**
 * A new device and the folder in which its browser keeps everything. A private window, as tests have it, would compile
 * the till anew at every start.
 */
export async function newKeptDevice(): Promise<{ folder: string; device: BrowserContext }> {
  const folder = newFolder();
  return { folder, device: await measurable(await openProfile(folder)) };
}

/** The same work several times, each on a copy of the device: no round finds what another left behind. */
export async function inRounds<Result>(
  folder: string,
  work: (browser: QuietBrowser) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];

  for (let round = 0; round < ROUNDS; round += 1) {
    const copy = newFolder();
    cpSync(folder, copy, { recursive: true, verbatimSymlinks: true });
    const browser = await openQuietBrowser(copy);
    results.push(await work(browser));
    await browser.close();
  }

  return results;
}

/** The built till with the largest restaurant that it is made for. */
export async function startLargeTill(options: Parameters<typeof startTill>[0] = {}): Promise<MeasuredTill> {
  const till = await startTill({ additions: true, demo: "none", ...options });
  const { sessions } = till.server.context;
  const { restaurantId, email } = makeLargeRestaurant(till.server.context);
  const owner = { id: "patron", name: "Patron", email, role: "ADMIN", pin: "1234" } as const;
  sessions.accounts.patch(restaurantId, owner.id, {
    passwordDigest: digestSecret(demoPassword()),
    pinDigest: digestSecret(owner.pin),
  });
  const newDevice: Till["newDevice"] = async (device) => measurable(await till.newDevice(device));
  return { ...till, newDevice, restaurant: { id: restaurantId, members: [owner] }, slowdown: await findSlowdownRate() };
}

export const firstTile = (page: Page) => page.getByRole("button", { name: new RegExp(`^${FIRST_PRODUCT}\\b`) }).first();

/** A register with an open drawer, its products on screen. */
export async function openRegister({ newDevice, server, restaurant }: MeasuredTill): Promise<Page> {
  const page = await (await newDevice()).newPage();
  await page.goto(server.url);
  await signIn(page, restaurant);
  await unlock(page, restaurant.members[0]);
  await openCash(page);
  await page.goto(`${server.url}#/manual`);
  await firstTile(page).waitFor();
  return page;
}

/** The browser keeps the compiled form of what ran, from the second time on. */
export async function useRegister(page: Page): Promise<void> {
  for (let time = 0; time < 2; time += 1) {
    await page.reload();
    await page.getByPlaceholder("Rechercher un article...").fill("saumon grillé 2");
    // It has no options to choose.
    await page
      .getByRole("button", { name: /^Saumon grillé 2\b/ })
      .first()
      .click();
    await page.getByLabel("Retirer Saumon grillé 2", { exact: true }).click();
    await page.getByLabel("Effacer la recherche").click();
    await page.waitForTimeout(1000);
  }
}

/** The compressed size of every script that a page asks for before it shows this text on a control, in kB. */
export async function scriptsBefore(page: Page, address: string, text: string): Promise<number> {
  const sizes = new Map<string, Promise<number>>();
  page.on("response", (response) => {
    if (response.url().endsWith(".js"))
      sizes.set(
        response.url(),
        response.body().then(
          (body) => gzipSync(body).length,
          () => 0,
        ),
      );
  });
  // Noted in the page: what it fetches ahead of need starts right after, and is nobody's wait.
  await page.addInitScript((wanted) => {
    const marked = window as Window & { shownAt?: number };
    new MutationObserver((_changes, observer) => {
      const controls = [...document.querySelectorAll("label, button")];
      if (!controls.some((control) => control.textContent?.includes(wanted))) return;
      marked.shownAt = performance.now();
      observer.disconnect();
    }).observe(document, { childList: true, subtree: true });
  }, text);
  await page.goto(address);
  await page.waitForFunction(() => (window as Window & { shownAt?: number }).shownAt !== undefined);
  const asked = await page.evaluate(() => {
    const { shownAt = 0 } = window as Window & { shownAt?: number };

    return performance
      .getEntriesByType("resource")
      .filter(({ startTime }) => startTime < shownAt)
      .map(({ name }) => name);
  });

  await page.waitForTimeout(1000);
  const counted = await Promise.all(asked.map((url) => sizes.get(url) ?? 0));
  return counted.reduce((sum, size) => sum + size, 0) / 1000;
}
