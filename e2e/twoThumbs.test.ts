import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openTill, type Place, startTill, type Till } from "./harness";

/** More of them where the taps of several fingers have changed: `TAPS=3000 npx vitest run --project journeys …`. */
const TAPS = Number(process.env.TAPS ?? 120);
const SEED = Number(process.env.SEED ?? 118);
const TAPS_A_CUSTOMER = 40;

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

/** Touches come at their time, whether the page has drawn what the ones before have brought or not. */
async function play(touches: readonly { at: number; finger: number; place?: Place }[]): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const down = new Map<number, Place & { id: number }>();
  const start = await page.evaluate(() => performance.timeOrigin + performance.now());
  const sent: Promise<unknown>[] = [];

  for (const { at, finger: id, place } of touches.toSorted((one, other) => one.at - other.at)) {
    await new Promise((due) => setTimeout(due, start + at - performance.timeOrigin - performance.now()));
    const left = down.get(id);
    if (place) down.set(id, { ...place, id });
    else down.delete(id);

    sent.push(
      screen.send("Input.dispatchTouchEvent", {
        type: place ? "touchStart" : "touchEnd",
        touchPoints: place || !left ? [...down.values()] : [left],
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

it("sells each dish that two quick thumbs touch on a slow tablet, in whatever category it lies", async () => {
  let seed = SEED;

  const between = (least: number, most: number) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31;
    return least + (seed / 2 ** 31) * (most - least);
  };

  const oneOf = <T>(list: readonly T[]): T => list[Math.floor(between(0, list.length))] as T;

  const categories = await learn();
  const slow = await page.context().newCDPSession(page);
  await slow.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const clear = page.getByRole("button", { name: "Vider" });

  for (let taps = 0; taps < TAPS; taps += TAPS_A_CUSTOMER) {
    const wanted: Record<string, number> = {};
    const free = [0, 0];
    const touches: Parameters<typeof play>[0][number][] = [];
    let [at, finger, category] = [0, 0, oneOf(categories)];

    for (let tap = 0; tap < TAPS_A_CUSTOMER; tap += 1) {
      // Mostly the other one.
      if (between(0, 4) > 1) finger = 1 - finger;
      at = Math.max(at + between(120, 400), (free[finger] ?? 0) + 30);
      const end = at + between(50, 250);
      free[finger] = end;
      let { place } = category;

      if (tap === 0 || between(0, 3) < 1) {
        category = oneOf(categories);
        place = category.place;
      } else {
        const dish = oneOf(category.dishes);
        place = dish.place;
        wanted[dish.name] = (wanted[dish.name] ?? 0) + 1;
      }

      touches.push({ at, finger, place }, { at: end, finger });
    }

    await play(touches);
    await expect.poll(cart, { message: `customer ${taps / TAPS_A_CUSTOMER} of seed ${SEED}` }).toEqual(wanted);
    // Two quick taps more would be kept from it.
    await page.waitForTimeout(1500);
    await clear.click();
    await clear.waitFor({ state: "detached" });
  }
}, 7_200_000);
