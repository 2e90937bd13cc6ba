import { wait } from "@/core/lib/wait";
import { middleOnTablet, type Figures, type PacedTime, percentile } from "./figures";
import type { QuietBrowser, QuietPage } from "./quietBrowser";
import { paceOf, timeWork } from "./slowdown";
import {
  FIRST_PRODUCT,
  inRounds,
  type MeasuredTill,
  newKeptDevice,
  openRegister,
  scriptsBefore,
  useRegister,
} from "./till";

const TAPS = 40;
/** A finger stays on the glass: what answers it there does not stand between its lifting and the new line. */
const PRESS_MS = 60;
/** So long the cart keeps the place of a line that was taken out. */
const PLACES_KEPT_MS = 3500;
const STARTS = 3;
/** Between two keys of somebody who types fast. */
const KEY_PAUSE_MS = 100;
const SEARCHES = ["saumon", "chocolat 12", "tomate maison", "poulet rôti", "citron du marché", "crème 8"];

/** The time from the next click to the paint that shows the last text it changed in the cart. */
function armTapTimer(settleMs: number) {
  const watched = document.querySelector("section:has(> header h2)");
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
    // Once the cart is longer than its column, a way to the total appears a moment after the line.
    const isWayToTotal = ({ target }: MutationRecord) =>
      target instanceof Element && target.querySelector(":scope > [aria-label='Aller au total']") !== null;
    const changes = new MutationObserver((records) => {
      if (!records.every(isWayToTotal)) afterPaint();
    });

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

const paintTime = (page: QuietPage) =>
  page.run(() => (window as Window & { paintTime?: Promise<number> }).paintTime ?? Number.NaN, null);

/** Where the finger goes for the controls that start with this text, left out those further down than it reaches. */
const placesOf = (page: QuietPage, text: string) =>
  page.run((wanted) => {
    const found = [...document.querySelectorAll("main button")].filter(
      (button) => button.textContent.toLowerCase().startsWith(wanted) && !button.textContent.includes("Options"),
    );

    return found
      .map((button) => button.getBoundingClientRect())
      .filter(({ bottom }) => bottom < 690)
      .map(({ x, y }) => ({ x: x + 20, y: y + 20 }));
  }, text.toLowerCase());

export const showsFirst = (page: QuietPage, product = FIRST_PRODUCT) =>
  page.until(
    (wanted) => [...document.querySelectorAll("main .tile")].at(0)?.textContent.startsWith(wanted) ?? false,
    product,
  );

/** Takes out of the cart what the first taps put there. Where a line was, its place stays for a moment. */
function emptyCart(): boolean {
  const isOurs = (button: Element) => {
    let line = button.parentElement;
    while (line && !/Saumon|Plat de/.test(line.textContent)) line = line.parentElement;
    return line?.textContent.includes("Saumon") && !line.textContent.includes("Plat de");
  };

  const line = [...document.querySelectorAll<HTMLButtonElement>("section button[aria-label^='Retirer']")].find(
    (button) => button.checkVisibility({ visibilityProperty: true }) && isOurs(button),
  );

  line?.click();
  return !line;
}

/** Every tap adds a product of its own until the category is through, then another of each. */
export async function measureTaps(page: QuietPage, slowdown: number): Promise<PacedTime[]> {
  await page.slowDown(1);
  const [category] = await placesOf(page, "Catégorie 2");
  if (!category) throw new Error("The register shows no second category");

  await page.press(category, PRESS_MS);
  await showsFirst(page, "Saumon");
  // Looked for once: looking for each tile anew would be the test's work, not the till's.
  const places = await placesOf(page, "Saumon");
  const press = (tap: number) => page.press(places[(tap * 7) % places.length] ?? { x: 0, y: 0 }, PRESS_MS);
  // A till stands open all day: its first taps after a start are the few that the browser has not yet made fast.
  for (let tap = 0; tap < places.length; tap += 1) await press(tap);
  await wait(500);
  await page.until(emptyCart, null);
  await wait(PLACES_KEPT_MS);
  await page.slowDown(slowdown);
  // The browser makes the work itself fast first, as it does with the till's.
  await page.run(timeWork, { times: 20 });
  const times: PacedTime[] = [];

  for (let tap = 0; tap < TAPS; tap += 1) {
    const [before = Number.NaN] = await page.run(timeWork, { times: 1 });
    await wait(60);
    await page.run(armTapTimer, 350);
    await press(tap);
    const time = await paintTime(page);
    const [after = Number.NaN] = await page.run(timeWork, { times: 1 });
    times.push({ time, pace: (before + after) / 2 });
  }

  return times;
}

async function measureSearch(page: QuietPage): Promise<PacedTime[]> {
  const selectSearch = () =>
    document.querySelector<HTMLInputElement>("input[placeholder='Rechercher un article...']")?.select();
  const times: PacedTime[] = [];

  for (const search of SEARCHES) {
    const before = await paceOf(page);
    await page.run(selectSearch, null);
    const keys: number[] = [];

    for (const key of search) {
      await page.run(armKeyTimer, null);
      await page.type(key);
      keys.push(await paintTime(page));
      await wait(KEY_PAUSE_MS);
    }

    const pace = (before + (await paceOf(page))) / 2;
    times.push(...keys.map((time) => ({ time, pace })));
  }

  return times;
}

/** From opening the page to the paint of the first product. `idle` is a page beside it that has nothing to do. */
async function measureStart(
  browser: QuietBrowser,
  idle: QuietPage,
  address: string,
  slowdown: number,
): Promise<PacedTime> {
  const before = await paceOf(idle);
  const page = await browser.open(address, slowdown);
  const time = await page.run(
    (product) =>
      new Promise<number>((resolve) => {
        const look = () => {
          const isShown = [...document.querySelectorAll("main button")].some((button) =>
            button.textContent?.includes(product),
          );

          if (isShown) setTimeout(() => resolve(performance.now()));
          else requestAnimationFrame(look);
        };

        look();
      }),
    FIRST_PRODUCT,
  );

  await page.close();
  return { time, pace: (before + (await paceOf(idle))) / 2 };
}

export async function measureRegister(till: MeasuredTill): Promise<Figures> {
  const { folder, device } = await newKeptDevice();
  const first = await openRegister({ ...till, newDevice: async () => device });
  // Until everything that a start fetches ahead of need is there.
  await first.waitForTimeout(5000);
  await useRegister(first);
  await device.close();

  const address = `${till.server.url}#/manual`;
  const rounds = await inRounds(folder, async (browser) => {
    const idle = await browser.open("about:blank", till.slowdown);
    // The browser makes the work itself fast first.
    await idle.run(timeWork, { times: 20 });
    const starts: PacedTime[] = [];
    for (let start = 0; start < STARTS; start += 1)
      starts.push(await measureStart(browser, idle, address, till.slowdown));
    await idle.close();
    const page = await browser.open(address, 1);
    await showsFirst(page);
    await wait(2000);
    await page.slowDown(till.slowdown);
    const keys = await measureSearch(page);
    await page.run(
      () => document.querySelector<HTMLButtonElement>("main [aria-label='Effacer la recherche']")?.click(),
      null,
    );
    await showsFirst(page);
    return { starts, keys, taps: await measureTaps(page, till.slowdown) };
  });
  const timeOf = (kind: "starts" | "keys" | "taps", share: number) =>
    percentile(middleOnTablet(rounds.map((round) => round[kind])), share);

  // Without the worker every script comes over the network, where it can be counted.
  const newDevice = () => till.newDevice({ serviceWorkers: "block" });
  const stranger = await newDevice();
  const signInScripts = await scriptsBefore(await stranger.newPage(), till.server.url, "Email");
  const member = (await openRegister({ ...till, newDevice })).context();
  const registerScripts = await scriptsBefore(await member.newPage(), address, FIRST_PRODUCT);
  await Promise.all([stranger.close(), member.close()]);

  return {
    "tap on a product → line and total painted, 95th percentile": {
      amount: timeOf("taps", 0.95),
      unit: "ms",
    },
    "typing in the catalogue search, per key": { amount: timeOf("keys", 0.95), unit: "ms" },
    "page opened → register usable, with a session and cached data": {
      amount: timeOf("starts", 0.5) / 1000,
      unit: "s",
    },
    "JavaScript before the sign-in screen, compressed": { amount: signInScripts, unit: "kB" },
    "JavaScript before the register, compressed, all together": { amount: registerScripts, unit: "kB" },
  };
}
