import { wait } from "../lib/wait";

/** The browser lets it start at once, or not at all. */
const STARTS_MS = 200;
/** Longer than any sound of the till. */
const RESTS_AFTER_MS = 3000;

let speaker: AudioContext | undefined;
let rest: ReturnType<typeof setTimeout> | undefined;

/**
 * What every sound goes through; undefined while the browser keeps the page silent. Some let be heard only what a touch
 * has just started, but that at any later time: so there is one, and it rests between two sounds.
 */
export async function wakeSpeaker(): Promise<AudioContext | undefined> {
  const woken = (speaker ??= new AudioContext());
  clearTimeout(rest);
  rest = setTimeout(() => void woken.suspend().catch(() => undefined), RESTS_AFTER_MS);
  if (woken.state !== "running") await Promise.race([woken.resume(), wait(STARTS_MS)]);
  return woken.state === "running" ? woken : undefined;
}

/** For the sounds that come without a touch, as that of an order from outside. */
export function startSpeakerByTouch(): void {
  const start = async () => {
    // A page without sound works all the same.
    if (await wakeSpeaker().catch(() => undefined)) window.removeEventListener("click", start, true);
  };

  window.addEventListener("click", start, true);
}
