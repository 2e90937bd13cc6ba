import { fileURLToPath } from "node:url";
import { type Browser, type BrowserContext, chromium, type Locator, type Page } from "playwright-core";
import { setClockAhead } from "../scripts/testing/setClockAhead.mjs";
import { COMPTOIR, type DemoMember, type DemoRestaurant, demoPassword } from "../server/demo/signIn";
import { startTestServer, type TestServer, type TestServerOptions } from "../server/testing/testServer";

export interface Till {
  server: TestServer;
  browser: Browser;
  /** A device of its own: its own storage, language and screen. Several pages of one device are its windows. */
  newDevice: (options?: Parameters<Browser["newContext"]>[0]) => Promise<BrowserContext>;
  /** Fails when the till asked a restaurant's own server for something that it does not know. */
  close: () => Promise<void>;
}

export const BROWSER = {
  executablePath: process.env.CHROMIUM_PATH ?? "/usr/bin/chromium",
  // till.test stands for the address of this machine in the restaurant's network.
  args: [
    "--host-resolver-rules=MAP till.test 127.0.0.1",
    "--disable-gpu",
    // An older browser without a window would round the width of each letter up.
    "--font-render-hinting=none",
    "--disable-quic",
    "--no-first-run",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
  ],
};
export const DEVICE = { viewport: { width: 1280, height: 800 }, locale: "fr-FR", timezoneId: "Europe/Paris" };

/**
 * A journey finds its next control and scrolls to it within milliseconds. The till hears of the scrolling, as it does
 * with people: it would take the press for the second one of a double tap. Touches come as they are, see `tap`.
 */
export const scrollBetweenPresses = () =>
  window.addEventListener(
    "pointerdown",
    ({ pointerType }) => pointerType === "mouse" && window.dispatchEvent(new WheelEvent("wheel")),
    true,
  );

/** Those that this journey has started, for the pictures of a failure. */
export const devices: BrowserContext[] = [];

async function forTests(device: BrowserContext): Promise<BrowserContext> {
  devices.push(device);
  await device.addInitScript(scrollBetweenPresses);
  // tsx, which runs what somebody writes to look at the till, wraps functions in a call that the page does not know.
  await device.addInitScript("globalThis.__name ??= (named) => named");
  // A browser keeps a list of the first 250 files alone, and a till fetches about as many: see `fetchedAhead`.
  await device.addInitScript("performance.setResourceTimingBufferSize(2000)");
  // A measurement leaves the device's time as it is.
  const ahead = process.env.TEST_CLOCK_AHEAD;
  if (!ahead) return device;

  // It shows the time of the test and of its back end.
  await device.addInitScript(setClockAhead, Number(ahead));
  // The browser drops taps and keys while its print dialogue is open, and a journey cannot see when that is.
  await device.addInitScript("window.print = () => {}");
  return device;
}

/**
 * A browser that keeps everything in this folder, as that of a restaurant does: a device of the tests is a private
 * window.
 */
export const openProfile = (folder: string): Promise<BrowserContext> =>
  // Its temporary files too: nobody removes those of a browser whose power is cut.
  chromium
    .launchPersistentContext(folder, { ...BROWSER, ...DEVICE, env: { ...process.env, TMPDIR: folder } })
    .then(forTests);

export interface TillOptions extends Omit<TestServerOptions, "plain"> {
  /**
   * Our own back end, for what a restaurant's server does not know. Without it the journey trades as restaurants do.
   */
  additions?: boolean;
}

/** The built till on a real server with the demo restaurants, and a real browser to use it with. */
export async function startTill({ additions, ...options }: TillOptions = {}): Promise<Till> {
  const server = await startTestServer({
    webDir: fileURLToPath(new URL("../dist", import.meta.url)),
    ...options,
    plain: !additions,
  });
  const browser = await chromium.launch(BROWSER);

  return {
    server,
    browser,
    newDevice: (device) => browser.newContext({ ...DEVICE, ...device }).then(forTests),
    close: async () => {
      await browser.close();
      await server.dispose();
      if (server.missed.length > 0) throw new Error(`The server does not know ${server.missed.join(", ")}`);
    },
  };
}

/**
 * From now on the server is our own back end, for what a restaurant's does not know. A page that is open already hears
 * of it as after an update. It asks again while it has not: an answer that was on its way may still be the former one.
 */
export async function knowAdditions({ server }: Till, page: Page): Promise<void> {
  server.isPlain = false;
  await page.waitForFunction(
    () => {
      if ((localStorage.getItem("caisse_server_additions") ?? "").includes("true")) return true;
      globalThis.dispatchEvent(new Event("focus"));
      return false;
    },
    undefined,
    { polling: 500 },
  );
}

/** A restaurant's own server again. What is open goes: it would still ask for what our back end knows. */
export async function becomePlain({ browser, server }: Till): Promise<void> {
  await Promise.all(browser.contexts().map((device) => device.close()));
  server.isPlain = true;
}

/** Fails the test on anything the page reports as an error: a refused script, an exception, a missing file. */
export function watchErrors(page: Page): string[] {
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  page.on("console", (message) => {
    if (message.type() === "error") errors.push(message.text());
  });
  return errors;
}

const ownerOf = (restaurant: DemoRestaurant): DemoMember => {
  const [owner] = restaurant.members;
  if (!owner) throw new Error(`${restaurant.id} has no members`);
  return owner;
};

/** Signs the device in to a restaurant; the till then asks who is there. */
export async function signIn(page: Page, restaurant: DemoRestaurant = COMPTOIR): Promise<void> {
  await page.getByLabel("Email").fill(ownerOf(restaurant).email);
  await page.getByLabel("Mot de passe", { exact: true }).fill(demoPassword());
  await page.getByRole("button", { name: "Se connecter" }).click();
  await page.getByText("Qui est à la caisse ?").waitFor();
}

/** Takes the till over as a member of the team. */
export async function unlock(page: Page, member: DemoMember = ownerOf(COMPTOIR)): Promise<void> {
  await page.getByRole("button", { name: member.name }).first().click();
  for (const digit of member.pin) await page.getByRole("button", { name: digit, exact: true }).click();
  await page.getByRole("banner").first().waitFor();
}

/** Opens the cash session with a float that the dialog offers, and goes from the board of orders to the register. */
export async function openCash(page: Page, float: 50 | 100 | 150 | 200 | 500 = 150): Promise<void> {
  const dialog = page.getByRole("dialog", { name: "Ouverture de caisse" });
  await dialog.getByRole("button", { name: `${float} €`, exact: true }).click();
  await dialog.getByRole("button", { name: /^Ouvrir la caisse/ }).click();
  await dialog.waitFor({ state: "detached" });
  await page.evaluate(() => {
    if (window.location.hash.length < 3) window.location.hash = "#/manual";
  });
}

/** A device on which somebody can sell: signed in, unlocked, its drawer open. */
export async function openTill(
  till: Till,
  member: DemoMember = ownerOf(COMPTOIR),
  device?: Parameters<Till["newDevice"]>[0],
): Promise<Page> {
  const page = await (await till.newDevice(device)).newPage();
  await page.goto(till.server.url);
  await signIn(page);
  await unlock(page, member);
  await openCash(page);
  return page;
}

/**
 * Resolves when the page has fetched what it fetches ahead of need: from then on it sells without asking for a file.
 */
export async function fetchedAhead(page: Page): Promise<void> {
  // The texts come after all pages, and the prints with the other parts of a sale.
  await page.waitForFunction(() =>
    ["en", "printRun"].every((file) =>
      performance.getEntriesByType("resource").some(({ name }) => name.includes(`/assets/${file}-`)),
    ),
  );
  await page.waitForTimeout(1000);
}

/**
 * Resolves when the browser has kept the page with all its files: from then on it opens without the server. A desktop
 * program keeps none.
 */
export const keptOnDevice = (page: Page) =>
  page.waitForFunction(async () => {
    await navigator.serviceWorker.ready;
    return (await (await caches.open("caisse-sw-v4-page")).keys()).length > 0;
  });

/**
 * Types a code and Enter as a scanner does. The keys say themselves how fast they came: a busy machine would make them
 * a person's.
 */
export async function scan(page: Page, code: string): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  const start = await page.evaluate(() => performance.timeOrigin + performance.now());
  const keys = [
    ...[...code].map((key) => ({ key, text: key })),
    { key: "Enter", text: "\r", windowsVirtualKeyCode: 13 },
  ];

  await Promise.all(
    keys.flatMap((key, index) => {
      const timestamp = (start + 5 * index) / 1000;

      return [
        keyboard.send("Input.dispatchKeyEvent", { type: "keyDown", timestamp, ...key }),
        keyboard.send("Input.dispatchKeyEvent", { type: "keyUp", timestamp, key: key.key }),
      ];
    }),
  );
  await keyboard.detach();
}

export interface Place {
  x: number;
  y: number;
}

/** Resolves when it stands where it stays: a dialog grows a little as it comes in. */
export async function hasComeIn(shown: Locator): Promise<void> {
  await shown.evaluate((element) => {
    const moves: Animation[] = [];
    for (let around: Element | null = element; around; around = around.parentElement)
      moves.push(...around.getAnimations());
    return Promise.allSettled(moves.map(({ finished }) => finished));
  });
}

/** Where it lies now, without a scroll that would bring it into view. */
export async function centreOf(control: Locator): Promise<Place> {
  const box = await control.boundingBox();
  if (!box) throw new Error(`${control} is not on the screen`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/** Where they lie on one screen: to scroll to the last of them may have moved the first. */
export async function placesOf(controls: readonly Locator[]): Promise<Place[]> {
  for (const control of controls) {
    await hasComeIn(control);
    await control.scrollIntoViewIfNeeded();
  }

  return Promise.all(controls.map(centreOf));
}

export async function placeOf(control: Locator): Promise<Place> {
  const [place] = await placesOf([control]);
  if (!place) throw new Error(`${control} has no place`);
  return place;
}

/**
 * Touches the screen as a finger does, so many milliseconds after the page was opened: it says that itself, however
 * busy the machine is.
 */
export async function tap(page: Page, { x, y }: Place, at: number): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const timestamp = (await page.evaluate(() => performance.timeOrigin)) + at;
  await screen.send("Input.dispatchTouchEvent", {
    type: "touchStart",
    touchPoints: [{ x, y }],
    timestamp: timestamp / 1000,
  });
  await screen.send("Input.dispatchTouchEvent", {
    type: "touchEnd",
    touchPoints: [],
    timestamp: (timestamp + 60) / 1000,
  });
  await screen.detach();
}
