/*
 * Measures how long frames stand on screen while long lists scroll under a simulated finger. A
 * first browser signs in on a kept device and writes a full room into its local storage. It has to
 * close before the quiet browser opens the same folder and finds that data there. Each list then
 * gets a page of its own, whose frame times come down to one 95th percentile.
 */
import { wait } from "@/core/lib/wait";
import { type Figures, percentile } from "./figures";
import { openQuietBrowser, type QuietBrowser } from "./quietBrowser";
import { type MeasuredTill, newKeptDevice, openRegister } from "./till";

/**
 * The figure's label in measureScrolling spells this number out, so both have to change together.
 */
const TABLES = 150;
const SWIPES = 4;
const DISTANCE = 2000;
/** As fast as a list runs under a quick finger. */
const SPEED = 2500;

/** More tables than the plan of any one room is drawn for, every other one with guests. */
function fillRoom(count: number): void {
  // This function runs inside the page, so it can use its argument and what the browser offers,
  // but no constant of this module.
  const key = "caisse_table_data";
  const data = JSON.parse(localStorage.getItem(key) ?? "{}") as {
    tables?: object[];
    sessions?: Record<string, object>;
  };
  const shape = { seats: 4, roomId: "room-default", shape: "rect", width: 60, height: 60 };
  // Fifteen tables to a row: index 17 lands at x = 20 + 2 × 75 = 170 and y = 20 + 1 × 70 = 90. The
  // steps are wider than the 60 of a table, so none overlap.
  const tables = Array.from({ length: count }, (_, index) => ({
    ...shape,
    id: `table-${index}`,
    name: `${index + 1}`,
    x: 20 + (index % 15) * 75,
    y: 20 + Math.floor(index / 15) * 70,
  }));
  const sessions: Record<string, object> = {};
  const openedAt = new Date().toISOString();

  for (const [index, { id }] of tables.entries()) {
    const items = [
      {
        id: `line-${index}`,
        menuItemId: "produit-1",
        name: "Plat",
        price: 12.5,
        quantity: 2,
        paidQuantity: 0,
        sent: false,
      },
    ];

    if (index % 2 === 0) sessions[id] = { tableId: id, couverts: 2, items, openedAt, orders: [], payments: [] };
  }

  // Other stored fields survive the spread, while the tables and sessions found there are replaced
  // whole.
  localStorage.setItem(key, JSON.stringify({ ...data, tables, sessions }));
  localStorage.setItem("caisse_table_view_mode", "both");
}

/** The middle of the largest thing on screen that scrolls, once there is one. */
function scrollerPlace(): { x: number; y: number } | null {
  // More than 1000 pixels must be hidden, which leaves out small scrolling boxes and lists that
  // are not filled yet.
  const boxes = [...document.querySelectorAll("main *")]
    .filter(
      (element) =>
        element.scrollHeight > element.clientHeight + 1000 &&
        ["auto", "scroll"].includes(getComputedStyle(element).overflowY),
    )
    .map((element) => element.getBoundingClientRect())
    .sort((a, b) => b.width * b.height - a.width * a.height);
  const [box] = boxes;
  // The finger starts 50 above the lower edge, and never below 600: a bottom of 900 gives 600, one
  // of 500 gives 450.
  return box ? { x: box.x + box.width / 2, y: Math.min(box.bottom, 650) - 50 } : null;
}

/** How long each frame stood on screen while the list ran under the finger. */
async function measureFrames(browser: QuietBrowser, address: string): Promise<number> {
  const page = await browser.open(address, 1);
  await page.until(scrollerPlace, null);
  await wait(2000);
  // Asked anew after the pause, since the layout may have moved since the scroller first appeared.
  const place = await page.run(scrollerPlace, null);
  if (!place) throw new Error(`Nothing scrolls at ${address}`);

  await page.run(() => {
    const watched = window as Window & { frameTimes?: number[] };
    const frames: number[] = [];
    // The page keeps the same array that the loop fills, so a later call can read it. The loop
    // ends only with the page.
    watched.frameTimes = frames;

    const next = (time: number) => {
      frames.push(time);
      requestAnimationFrame(next);
    };

    requestAnimationFrame(next);
  }, null);
  for (let swipe = 0; swipe < SWIPES; swipe += 1)
    await page.swipe(place, swipe % 2 === 0 ? DISTANCE : -DISTANCE, SPEED);
  const frames = await page.run(() => (window as Window & { frameTimes?: number[] }).frameTimes ?? [], null);
  await page.close();

  // Dropping the first entry makes each index point at the frame before: times 100, 116 and 150
  // give 16 and 34.
  return percentile(
    frames.slice(1).map((time, index) => time - (frames[index] ?? time)),
    0.95,
  );
}

export async function measureScrolling(till: MeasuredTill): Promise<Figures> {
  const { folder, device } = await newKeptDevice();
  const first = await openRegister({ ...till, newDevice: async () => device });
  await first.goto(`${till.server.url}#/tables`);
  await first.waitForTimeout(3000);
  await first.evaluate(fillRoom, TABLES);
  await device.close();

  const browser = await openQuietBrowser(folder);
  const frameOf = async (path: string) =>
    ({ amount: await measureFrames(browser, `${till.server.url}#${path}`), unit: "ms" }) as const;
  // Each await ends before the next begins, so no two lists are measured at the same time.
  const figures: Figures = {
    "a frame while the tables scroll, 150 of them beside their plan, unslowed": await frameOf("/tables"),
    "a frame while the board scrolls, 300 orders, unslowed": await frameOf("/"),
    "a frame while the menu's list scrolls, 2,000 products, unslowed": await frameOf("/menu?section=articles"),
  };

  await browser.close();
  return figures;
}
