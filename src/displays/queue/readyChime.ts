import { reportError } from "@/core/errors/reportError";
import { wakeSpeaker } from "@/core/platform/speaker";

const NOTES = [
  { hertz: 523, from: 0, to: 0.3 },
  { hertz: 659, from: 0.3, to: 0.6 },
  { hertz: 784, from: 0.6, to: 1 },
];

/** Whether the next chime will be heard: asked while somebody still stands at the board. */
export async function isChimeSilenced(): Promise<boolean> {
  try {
    return (await wakeSpeaker()) === undefined;
  } catch {
    return false;
  }
}

/** Says whether it can be heard. */
export async function playReadyChime(): Promise<boolean> {
  try {
    const speaker = await wakeSpeaker();
    if (!speaker) return false;

    const start = speaker.currentTime;

    for (const { hertz, from, to } of NOTES) {
      const tone = speaker.createOscillator();
      const gain = speaker.createGain();
      tone.frequency.value = hertz;
      gain.gain.setValueAtTime(0.5, start + from);
      gain.gain.exponentialRampToValueAtTime(0.01, start + to);
      tone.connect(gain).connect(speaker.destination);
      tone.start(start + from);
      tone.stop(start + to);
    }

    return true;
  } catch (error) {
    reportError("QueueDisplayPage:playReadySound", error);
    return true;
  }
}
