import { percentile } from "./figures";
import { newFolder, openQuietBrowser, type QuietPage } from "./quietBrowser";

/** A tablet of some years ago against the machine of a developer. */
const CPU_SLOWDOWN = 4;
const ROUNDS = 10;

/**
 * A fixed piece of work, which only calculates. Whatever makes elements takes twice as long for seconds at a time: the
 * page asks the system for new memory then, and a virtual machine is slow to give it.
 */
export function timeWork(times: number): number[] {
  // Kept on the page: the browser makes it fast once, and not anew at every call.
  const page = window as Window & { calculate?: () => number };

  page.calculate ??= () => {
    let number = 1;
    for (let step = 0; step < 2_700_000; step += 1) number = (Math.imul(number, 1_103_515_245) + 12_345) & 0x7fffffff;
    return number;
  };

  const { calculate } = page;

  return Array.from({ length: times }, () => {
    const start = performance.now();
    if (calculate() === 0) throw new Error("The page calculates nothing");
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
