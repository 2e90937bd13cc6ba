import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { openTill, startTill, type Till } from "./harness";

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ additions: true, demo: "quick" });
  page = await openTill(till, undefined, { hasTouch: true, viewport: { width: 844, height: 390 } });
});
afterAll(() => till.close());

const go = async (hash: string) => {
  await page.evaluate((next) => {
    window.location.hash = next;
  }, hash);
};

/** Of each thing to touch, how much of it lies on the screen with nothing over it. */
const reachable = (selector: string) =>
  page.evaluate((found) => {
    const parts = [...document.querySelectorAll<HTMLElement>(found)].map((element) => {
      const { left, width, top, height } = element.getBoundingClientRect();
      const isFree = (part: number) => element.contains(document.elementFromPoint(left + width / 3, top + height * part));
      return { top: Math.round(top), height, part: [0.1, 0.3, 0.5, 0.7, 0.9].filter(isFree).length / 5 };
    });
    const rows = new Map<number, number>();
    for (const { top, part } of parts) rows.set(top, Math.max(rows.get(top) ?? 0, part));
    // One row may be all there is.
    if (parts.length > 0 && parts.every(({ part }) => part === 1)) return { rows: Infinity, lowest: Math.min(...parts.map(({ height }) => height)) };
    return { rows: [...rows.values()].reduce((sum, part) => sum + part, 0), lowest: Math.min(...parts.map(({ height }) => height)) };
  }, selector);

const TILES = '.tile > button:first-child, [class*="container-type:size"] > button';
const TABLES = 'main [dir="ltr"] button:not([title])';

describe("a phone held sideways", () => {
  it.each([
    [844, 390],
    [800, 360],
    [915, 412],
  ])("has rows to touch at %i × %i", async (width, height) => {
    await page.setViewportSize({ width, height });
    await go("#/manual");
    await page.locator(TILES).first().waitFor();
    // With parts of its own, a category has more to say above its tiles.
    for (const category of [/^Plats/i, /^Entrées/i]) {
      await page.getByRole("main").getByRole("button", { name: category }).first().click();
      await expect.poll(async () => (await reachable(TILES)).rows).toBeGreaterThanOrEqual(1.5);
    }
    await go("#/tables");
    await page.locator(TABLES).first().waitFor();
    await expect.poll(async () => (await reachable(TABLES)).rows).toBeGreaterThanOrEqual(1.5);
    expect((await reachable(TABLES)).lowest).toBeGreaterThanOrEqual(38);

    await page.locator(TABLES).first().click();
    const opening = page.getByRole("button", { name: "Ouvrir la table" });
    await expect.poll(async () => (await opening.count()) + (await page.locator(TILES).count())).toBeGreaterThan(0);
    if (await opening.count()) await opening.click();
    await page.locator(TILES).first().waitFor();
    await expect.poll(async () => (await reachable(TILES)).rows).toBeGreaterThanOrEqual(1.5);
  });
});

it.each([
  [390, 844],
  [768, 1024],
  [1280, 800],
])("leaves the end of every page free of what floats at %i × %i", async (width, height) => {
  await page.setViewportSize({ width, height });
  const covered = () =>
    page.evaluate(() => {
      for (const element of document.querySelectorAll("main *")) if (element.scrollHeight > element.clientHeight) element.scrollTop = element.scrollHeight;
      const floating = [...document.querySelectorAll(".caisse-floating, .caisse-bottom-nav")].map((element) => element.getBoundingClientRect());
      return [...document.querySelectorAll<HTMLElement>("main :is(button, a, td, strong)")].flatMap((element) => {
        const box = element.getBoundingClientRect();
        const isUnder = floating.some((bar) => {
          const [left, right] = [Math.max(box.left, bar.left), Math.min(box.right, bar.right)];
          const [top, bottom] = [Math.max(box.top, bar.top), Math.min(box.bottom, bar.bottom)];
          return right - left > 3 && bottom - top > 3 && document.elementsFromPoint((left + right) / 2, (top + bottom) / 2).includes(element);
        });
        return isUnder ? [element.innerText] : [];
      });
    });
  for (const address of ["#/manual", "#/history", "#/cash-reports", "#/kiosks", "#/stats"]) {
    await go(address);
    await page.waitForTimeout(1000);
    await expect.poll(covered, { message: address }).toEqual([]);
  }
});

it("shows the whole page under a field after a tablet was turned or its window made smaller", async () => {
  const inset = () => page.evaluate(() => document.documentElement.style.getPropertyValue("--keyboard-inset"));
  await go("#/customers");
  const search = page.getByRole("main").getByRole("textbox").first();
  for (const [width, height] of [
    [768, 1024],
    [1024, 768],
    [1024, 600],
  ] as const) {
    await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
    // The blur is heard a moment later.
    await page.waitForTimeout(150);
    await page.setViewportSize({ width, height });
    // The page hears of its new size with the next frame: a field that has the keys before would take it for a keyboard.
    await page.waitForFunction((wanted) => window.innerHeight === wanted, height);
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
    await search.focus();
    await page.waitForTimeout(150);
    expect([width, height, await inset()]).toEqual([width, height, "0px"]);
  }
  // What now covers half of the window is a keyboard.
  await page.setViewportSize({ width: 1024, height: 300 });
  await expect.poll(inset).toBe("300px");
  // Turned with the field in use.
  await page.setViewportSize({ width: 600, height: 1024 });
  await expect.poll(inset).toBe("0px");
});
