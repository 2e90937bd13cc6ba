import { wait } from "../lib/wait";

/** A speaker that has slept takes a moment. A page that may not be heard gets no answer at all. */
const STARTS_MS = 2000;
/** Longer than it takes to start, and any sound of the till after that. */
const RESTS_AFTER_MS = 5000;

let speaker: AudioContext | undefined;
let rest: ReturnType<typeof setTimeout> | undefined;
/** As it was at the last sound: a call or a locked screen may have taken the speaker away since the first touch. */
let isHeard = false;

/**
 * What every sound goes through; undefined while the browser keeps the page silent. Some let be heard only what a touch
 * has just started, but that at any later time: so there is one, and it rests between two sounds.
 */
export async function wakeSpeaker(): Promise<AudioContext | undefined> {
  const woken = (speaker ??= new AudioContext());
  clearTimeout(rest);
  rest = setTimeout(() => void woken.suspend().catch(() => undefined), RESTS_AFTER_MS);
  // Also where it says that it runs: it may be about to rest.
  await Promise.race([woken.resume().catch(() => undefined), wait(STARTS_MS)]);
  isHeard = woken.state === "running";
  return isHeard ? woken : undefined;
}

/** For the sounds that come without a touch, as that of an order from outside. */
export function startSpeakerByTouch(): void {
  const start = () => {
    // A page without sound works all the same.
    if (!isHeard) wakeSpeaker().catch(() => undefined);
  };

  window.addEventListener("click", start, true);
}
