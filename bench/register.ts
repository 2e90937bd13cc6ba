import type { BrowserContext, Page } from "playwright-core";
import { type Figures, percentile } from "./figures";
import { FIRST_PRODUCT, firstTile, type MeasuredTill, newUsedDevice, openRegister, scriptsBefore, slowDown } from "./till";

const TAPS = 60;
/** A finger stays on the glass: what answers it there does not stand between its lifting and the new line. */
const PRESS_MS = 60;
const STARTS = 7;
/** Between two keys of somebody who types fast. */
const KEY_PAUSE_MS = 100;
const SEARCHES = ["saumon", "chocolat 12", "tomate maison"];

/** The time from the next click to the paint that shows the last text it changed in the cart. */
function armTapTimer(settleMs: number) {
  const watched = document.querySelector("section:has(h2)");
  if (!watched) throw new Error("The register shows no cart");
  const timed = window as Window & { paintTime?: Promise<number> };
  timed.paintTime = new Promise((resolve) => {
    let start = 0;
    let painted = Number.POSITIVE_INFINITY;
    // A message sent from within a frame arrives once that frame is on screen.
    const afterPaint = () =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
          painted = performance.now();
        };
        port2.postMessage(null);
      });
    const changes = new MutationObserver(afterPaint);
    changes.observe(watched, { subtree: true, childList: true, characterData: true });
    const onClick = ({ timeStamp }: Event) => {
      start = timeStamp;
      setTimeout(() => {
        changes.disconnect();
        resolve(painted - start);
      }, settleMs);
    };
    window.addEventListener("click", onClick, { capture: true, once: true });
  });
}

/** The time from the next key to the paint that shows it in the field, whatever the key before left to do. */
function armKeyTimer() {
  const timed = window as Window & { paintTime?: Promise<number> };
  timed.paintTime = new Promise((resolve) => {
    const onKey = ({ timeStamp }: Event) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now() - timeStamp);
        port2.postMessage(null);
      });
    };
    window.addEventListener("keydown", onKey, { capture: true, once: true });
  });
}

const paintTime = (page: Page) => page.evaluate(() => (window as Window & { paintTime?: Promise<number> }).paintTime ?? Number.NaN);

/** Every tap adds a product of its own until the category is through, then another of each. */
async function measureTaps(page: Page): Promise<number[]> {
  await page.getByRole("button", { name: /^Catégorie 2\b/i }).first().click();
  const tiles = page.locator("main button", { hasText: /^Saumon (?!.*Options)/ });
  await tiles.first().waitFor();
  // Clicked by place: looking for each tile anew would be the test's work, not the till's.
  const places = await tiles.evaluateAll((found) => found.map((tile) => tile.getBoundingClientRect()).filter(({ bottom }) => bottom < 690).map(({ x, y }) => ({ x: x + 20, y: y + 20 })));
  const times: number[] = [];
  for (let tap = 0; tap < TAPS; tap += 1) {
    await page.evaluate(armTapTimer, 350);
    const { x, y } = places[(tap * 7) % places.length] ?? { x: 0, y: 0 };
    await page.mouse.click(x, y, { delay: PRESS_MS });
    times.push(await paintTime(page));
  }
  return times;
}

async function measureSearch(page: Page): Promise<number[]> {
  const field = page.getByPlaceholder("Rechercher un article...");
  const times: number[] = [];
  for (const search of SEARCHES) {
    await field.click();
    for (const key of search) {
      await page.evaluate(armKeyTimer);
      await page.keyboard.type(key);
      times.push(await paintTime(page));
      await page.waitForTimeout(KEY_PAUSE_MS);
    }
    await field.fill("");
    await firstTile(page).waitFor();
  }
  return times;
}

/** From opening the page to the paint of the first product. */
async function measureStart(context: BrowserContext, address: string): Promise<number> {
  const page = await context.newPage();
  await slowDown(page);
  await page.goto(address, { waitUntil: "commit" });
  const time = await page.evaluate(
    (product) =>
      new Promise<number>((resolve) => {
        const look = () => {
          const isShown = [...document.querySelectorAll("main button")].some((button) => button.textContent?.includes(product));
          if (isShown) setTimeout(() => resolve(performance.now()));
          else requestAnimationFrame(look);
        };
        look();
      }),
    FIRST_PRODUCT,
  );
  await page.close();
  return time;
}

export async function measureRegister(till: MeasuredTill): Promise<Figures> {
  const first = await openRegister({ ...till, newDevice: newUsedDevice });
  const device = first.context();
  // Until everything that a start fetches ahead of need is there.
  await first.waitForTimeout(5000);
  await first.close();
  const address = `${till.server.url}#/manual`;
  const starts: number[] = [];
  for (let start = 0; start < STARTS; start += 1) starts.push(await measureStart(device, address));

  const page = await device.newPage();
  await page.goto(address);
  await firstTile(page).waitFor();
  await page.waitForTimeout(2000);
  await slowDown(page);
  const keys = await measureSearch(page);
  const taps = await measureTaps(page);
  // Last: a session that is renewed meanwhile leaves its copies signed out.
  await page.close();
  const storageState = await device.storageState();
  await device.close();

  // Without the worker every script comes over the network, where it can be counted.
  const measureScripts = async (url: string, text: string, options: Parameters<MeasuredTill["newDevice"]>[0] = {}) => {
    const fresh = await (await till.newDevice({ serviceWorkers: "block", ...options })).newPage();
    const size = await scriptsBefore(fresh, url, text);
    await fresh.context().close();
    return size;
  };
  const signInScripts = await measureScripts(till.server.url, "Email");
  const registerScripts = await measureScripts(address, FIRST_PRODUCT, { storageState });

  return {
    "tap on a product → line and total painted, 95th percentile": { amount: percentile(taps, 0.95), unit: "ms" },
    "typing in the catalogue search, per key": { amount: percentile(keys, 0.95), unit: "ms" },
    "page opened → register usable, with a session and cached data": { amount: percentile(starts, 0.5) / 1000, unit: "s" },
    "JavaScript before the sign-in screen, compressed": { amount: signInScripts, unit: "kB" },
    "JavaScript before the register, compressed, all together": { amount: registerScripts, unit: "kB" },
  };
}
