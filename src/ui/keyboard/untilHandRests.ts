import { wait } from "@/core/lib/wait";

/** Slow hands press again within this time, and so does whoever goes on by heart, or because the server is slow. */
const NEXT_PRESS_MS = 700;
/** Whoever still presses so long after the next step was ready wants what it offers. */
const MEANT_MS = 1200;

/** Keeps the next step from a hand that still means the former one. */
export async function untilHandRests(
  readyAt: number,
  pressedAt: () => number,
  isNeedless: () => boolean,
): Promise<void> {
  while (performance.now() < Math.min(pressedAt() + NEXT_PRESS_MS, readyAt + MEANT_MS) && !isNeedless()) await wait(50);
}
