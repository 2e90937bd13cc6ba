import { percentile } from "./figures";
import { newFolder, openQuietBrowser, type QuietPage } from "./quietBrowser";

/** A tablet of some years ago against the machine of a developer. */
const CPU_SLOWDOWN = 4;
const ROUNDS = 10;

interface Work {
  times: number;
  steps?: number;
  reads?: number;
}

/** The processor alone, without the memory. */
const CALCULATION = { steps: 2_700_000, reads: 0 };

/**
 * A fixed piece of work. It calculates a little and reads here and there in 4 MB of memory, as a till does: neighbours
 * on the same machine slow its memory more than its calculating. It asks for no new memory, for which a virtual machine
 * takes twice as long for seconds at a time.
 */
export function timeWork({ times, steps = 675_000, reads = 45_000 }: Work): number[] {
  // Kept on the page: the browser makes it fast once, and not anew at every call.
  const page = window as Window & { work?: (steps: number, reads: number) => number };

  if (!page.work) {
    const next = (number: number) => (Math.imul(number, 1_103_515_245) + 12_345) & 0x7fffffff;
    // Each place names the next one to read, and no place comes twice before all have been read.
    const places = new Int32Array(2 ** 20).map((_, place) => next(place) % 2 ** 20);
    let place = 0;

    page.work = (stepCount, readCount) => {
      let number = 1;
      for (let step = 0; step < stepCount; step += 1) number = next(number);
      for (let read = 0; read < readCount; read += 1) place = places[place] ?? 0;
      return number + place;
    };
  }

  const { work } = page;

  return Array.from({ length: times }, () => {
    const start = performance.now();
    if (work(steps, reads) === 0) throw new Error("The page does no work");
    return performance.now() - start;
  });
}

/**
 * How long that takes on a page at this moment. The brake stops the page for moments that are as long as the work: a
 * few times alone come to half as much, or twice.
 */
export const paceOf = async (page: QuietPage): Promise<number> =>
  percentile(await page.run(timeWork, { times: 45 }), 0.5);

/**
 * What to ask of the browser so that a page really runs four times slower. Its brake stops the page thousands of times
 * a second, which costs time of its own: asked for four on a virtual machine, it gives between five and six.
 */
export async function findSlowdownRate(): Promise<number> {
  const browser = await openQuietBrowser(newFolder());
  const page = await browser.open("about:blank", 1);
  await page.run(timeWork, { ...CALCULATION, times: 50 });
  const free: number[] = [];
  const slowed: number[] = [];

  for (let round = 0; round < ROUNDS; round += 1) {
    await page.slowDown(1);
    free.push(...(await page.run(timeWork, { ...CALCULATION, times: 10 })));
    await page.slowDown(CPU_SLOWDOWN);
    slowed.push(...(await page.run(timeWork, { ...CALCULATION, times: 10 })));
  }

  await browser.close();
  const given = percentile(slowed, 0.5) / percentile(free, 0.5);
  return 1 + (CPU_SLOWDOWN - 1) ** 2 / (given - 1);
}
