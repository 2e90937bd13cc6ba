import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openTill, type Place, startTill, type Till } from "./harness";

/** More of them where the taps of several fingers have changed: `TAPS=3000 npx vitest run --project journeys …`. */
const TAPS = Number(process.env.TAPS ?? 120);
const SEED = Number(process.env.SEED ?? 118);
const TAPS_A_CUSTOMER = 40;

/** The bill, which shows its end, and dishes that all fit on the screen. */
const FLICKS = [
  { x: 870, y: 300, way: 80 },
  { x: 360, y: 500, way: -80 },
];

interface Shown {
  place: Place;
  dishes: { name: string; place: Place }[];
}

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, hasTouch: true });
});
afterAll(() => till.close());

/** What lies where in each category: people know it by heart. */
async function learn(): Promise<Shown[]> {
  const tabs = page.locator("[data-taps=choose] [data-taps=look] button");
  await tabs.first().waitFor();
  const shown: Shown[] = [];

  for (const tab of await tabs.all()) {
    await tab.click();
    const box = await tab.boundingBox();
    const dishes = await page.locator(".tile > button:enabled:not(.tile-info)").evaluateAll((tiles) =>
      tiles.flatMap((tile) => {
        const { x, y, width, height, bottom } = tile.getBoundingClientRect();
        const name = tile.querySelector(".tile-name")?.textContent ?? "";
        // What has options opens them.
        const isSold = bottom < innerHeight - 80 && !tile.textContent.includes("Options");
        return isSold ? [{ name, place: { x: x + width / 2, y: y + height / 2 } }] : [];
      }),
    );

    if (box && dishes.length > 0)
      shown.push({ place: { x: box.x + box.width / 2, y: box.y + box.height / 2 }, dishes });
  }

  return shown;
}

interface Touch {
  at: number;
  finger: number;
  /** Without one, it leaves the screen. */
  place?: Place;
}

/** What it scrolls rolls on for half a second. */
const flick = (at: number, finger: number, { x, y, way }: (typeof FLICKS)[number]): Touch[] => [
  ...[0, 1, 2, 3, 4].map((step) => ({ at: at + 12 * step, finger, place: { x, y: y + (way * step) / 4 } })),
  { at: at + 56, finger },
];

const isDue = (at: number) => new Promise((due) => setTimeout(due, at - performance.timeOrigin - performance.now()));

/** Touches come at their time, whether the page has drawn what the ones before have brought or not. */
async function play(touches: readonly Touch[], busyAt: readonly number[]): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const down = new Map<number, Place & { id: number }>();
  const start = await page.evaluate(() => performance.timeOrigin + performance.now());

  const sent: Promise<unknown>[] = busyAt.map(async (at) => {
    await isDue(start + at);
    await page.evaluate(() => {
      const end = performance.now() + 1000;
      while (performance.now() < end);
    });
  });

  for (const { at, finger: id, place } of touches.toSorted((one, other) => one.at - other.at)) {
    await isDue(start + at);
    const known = down.get(id);
    if (place) down.set(id, { ...place, id });
    else down.delete(id);

    sent.push(
      screen.send("Input.dispatchTouchEvent", {
        type: !place ? "touchEnd" : known ? "touchMove" : "touchStart",
        touchPoints: place || !known ? [...down.values()] : [known],
        timestamp: (start + at) / 1000,
      }),
    );
  }

  await Promise.all(sent);
  await screen.detach();
}

const cart = (): Promise<Record<string, number>> =>
  page.evaluate(() => {
    const { items = [] } = JSON.parse(localStorage.getItem("caisse_cart_draft") ?? "{}") as {
      items?: { name: string; quantity: number }[];
    };

    return Object.fromEntries(items.map(({ name, quantity }) => [name, quantity]));
  });

it("sells each dish that quick fingers touch on a slow tablet, whatever rolls, and though it stands still for a second", async () => {
  const categories = await learn();
  const slow = await page.context().newCDPSession(page);
  const clear = page.getByRole("button", { name: "Vider" });

  for (let customer = 0; customer * TAPS_A_CUSTOMER < TAPS; customer += 1) {
    // `TAPS=40` plays that customer alone.
    const message = `SEED=${SEED + customer}`;
    let seed = SEED + customer;

    const between = (least: number, most: number) => {
      seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31;
      return least + (seed / 2 ** 31) * (most - least);
    };

    const oneOf = <T>(list: readonly T[]): T => list[Math.floor(between(0, list.length))] as T;

    const hasTwoThumbs = seed % 2 === 0;
    const wanted: Record<string, number> = {};
    const free = [0, 0];
    const touches: Touch[] = [];
    const busyAt: number[] = [];
    let [at, finger, category] = [0, 0, oneOf(categories)];
    await slow.send("Emulation.setCPUThrottlingRate", { rate: between(2, 10) });

    for (let tap = 0; tap < TAPS_A_CUSTOMER; tap += 1) {
      // Mostly the other one.
      if (hasTwoThumbs && between(0, 4) > 1) finger = 1 - finger;

      if (between(0, 6) < 1) {
        at = Math.max(...free) + 100;
        touches.push(...flick(at, finger, oneOf(FLICKS)));
        at += 56;
        free.fill(at);
      }

      if (between(0, 6) < 1 && at > (busyAt.at(-1) ?? 0) + 2000) busyAt.push(at);
      at = Math.max(at + between(120, 400), (free[finger] ?? 0) + 30);
      const end = at + between(50, 250);
      free[finger] = end;
      let { place } = category;

      if (tap === 0 || between(0, 2) < 1) {
        category = oneOf(categories);
        place = category.place;
      } else {
        const dish = oneOf(category.dishes);
        place = dish.place;
        wanted[dish.name] = (wanted[dish.name] ?? 0) + 1;
      }

      touches.push({ at, finger, place }, { at: end, finger });
    }

    await play(touches, busyAt);
    await expect.poll(cart, { message }).toEqual(wanted);
    // Two quick taps more would be kept from it.
    await page.waitForTimeout(1500);
    await clear.click();
    await clear.waitFor({ state: "detached" });
  }
}, 7_200_000);
