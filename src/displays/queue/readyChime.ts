import { reportError } from "@/core/errors/reportError";

const NOTES = [
  { hertz: 523, from: 0, to: 0.3 },
  { hertz: 659, from: 0.3, to: 0.6 },
  { hertz: 784, from: 0.6, to: 1 },
];
const CLOSE_AFTER_MS = 1200;

/** A browser keeps a page silent that nobody has touched yet. */
async function mayBeHeard(context: AudioContext): Promise<boolean> {
  if (context.state === "suspended")
    await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, 200))]);
  return context.state === "running";
}

/** Whether the next chime will be heard: asked while somebody still stands at the board. */
export async function isChimeSilenced(): Promise<boolean> {
  try {
    const context = new AudioContext();
    const isHeard = await mayBeHeard(context);
    await context.close();
    return !isHeard;
  } catch {
    return false;
  }
}

/** Says whether it can be heard. */
export async function playReadyChime(): Promise<boolean> {
  try {
    const context = new AudioContext();
    setTimeout(() => void context.close().catch(() => undefined), CLOSE_AFTER_MS);
    const isHeard = await mayBeHeard(context);
    const start = context.currentTime;

    for (const { hertz, from, to } of NOTES) {
      const tone = context.createOscillator();
      const gain = context.createGain();
      tone.frequency.value = hertz;
      gain.gain.setValueAtTime(0.5, start + from);
      gain.gain.exponentialRampToValueAtTime(0.01, start + to);
      tone.connect(gain).connect(context.destination);
      tone.start(start + from);
      tone.stop(start + to);
    }

    return isHeard;
  } catch (error) {
    reportError("QueueDisplayPage:playReadySound", error);
    return true;
  }
}
