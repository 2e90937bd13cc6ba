import { percentile } from "./figures";
import { newFolder, openQuietBrowser, type QuietPage } from "./quietBrowser";

/** A tablet of some years ago against the machine of a developer. */
const CPU_SLOWDOWN = 4;
const ROUNDS = 10;

/**
 * What a page spends its time with: elements made, styled and laid out. They stand in a frame of their own, so that the
 * page around them stays as it is.
 */
export function timeWork(times: number): number[] {
  const frame = document.querySelector<HTMLIFrameElement>("iframe[name='work']") ?? document.createElement("iframe");

  if (!frame.isConnected) {
    frame.name = "work";
    frame.style.cssText = "position: fixed; top: -700px; width: 600px; height: 600px";
    document.body.append(frame);
  }

  const inside = frame.contentDocument;
  if (!inside) throw new Error("The frame has no page");

  return Array.from({ length: times }, () => {
    const start = performance.now();
    const list = inside.createElement("div");

    for (let line = 0; line < 40; line += 1) {
      const row = inside.createElement("div");
      row.style.cssText = "display: flex; gap: 4px; padding: 4px; border: 1px solid";
      for (let button = 0; button < 6; button += 1)
        row.append(Object.assign(inside.createElement("button"), { textContent: `Produit ${line}, ${button}` }));
      list.append(row);
    }

    inside.body.append(list);
    const height = list.offsetHeight;
    list.remove();
    if (height === 0) throw new Error("The page lays nothing out");
    return performance.now() - start;
  });
}

/** How long that takes on a page at this moment. */
export const paceOf = async (page: QuietPage): Promise<number> => percentile(await page.run(timeWork, 9), 0.5);

/**
 * What to ask of the browser so that a page really runs four times slower. Its brake stops the page thousands of times
 * a second, which costs time of its own: asked for four on a virtual machine, it gives between five and six.
 */
export async function findSlowdownRate(): Promise<number> {
  const browser = await openQuietBrowser(newFolder());
  const page = await browser.open("about:blank", 1);
  await page.run(timeWork, 50);
  const free: number[] = [];
  const slowed: number[] = [];

  for (let round = 0; round < ROUNDS; round += 1) {
    await page.slowDown(1);
    free.push(...(await page.run(timeWork, 10)));
    await page.slowDown(CPU_SLOWDOWN);
    slowed.push(...(await page.run(timeWork, 10)));
  }

  await browser.close();
  const given = percentile(slowed, 0.5) / percentile(free, 0.5);
  return 1 + (CPU_SLOWDOWN - 1) ** 2 / (given - 1);
}
