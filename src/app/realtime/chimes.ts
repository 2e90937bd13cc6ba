import { reportError } from "@/core/errors/reportError";
import { wakeSpeaker } from "@/core/platform/speaker";

const VOLUME = 0.4;
const SILENCE = 0.001;

/** One tone, where the device can play any; after a delay in seconds, for those that make a chime together. */
export async function playTone(
  frequency: number,
  seconds: number,
  waveform: OscillatorType = "sine",
  delay = 0,
): Promise<void> {
  try {
    const speaker = await wakeSpeaker();
    if (!speaker) return;

    const start = speaker.currentTime + delay;
    const oscillator = speaker.createOscillator();
    const gain = speaker.createGain();
    oscillator.type = waveform;
    oscillator.frequency.value = frequency;
    gain.gain.setValueAtTime(VOLUME, start);
    gain.gain.exponentialRampToValueAtTime(SILENCE, start + seconds);
    oscillator.connect(gain).connect(speaker.destination);
    oscillator.start(start);
    oscillator.stop(start + seconds);
  } catch (error) {
    reportError("useSocket:playSound", error);
  }
}

/** Start, frequency in Hz, length; times in seconds. */
type Tone = readonly [number, number, number];

const play = (tones: readonly Tone[]) => {
  for (const [start, frequency, seconds] of tones) void playTone(frequency, seconds, "sine", start);
};

/** A new order of the house. */
export const playTwoToneChime = (): void =>
  play([
    [0, 880, 0.15],
    [0.2, 1100, 0.15],
  ]);

/** A new order of a customer who ordered by himself. */
export const playThreeToneChime = (): void =>
  play([
    [0, 660, 0.12],
    [0.18, 880, 0.12],
    [0.36, 1100, 0.2],
  ]);
