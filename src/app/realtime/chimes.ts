import { reportError } from "@/core/errors/reportError";
import { wakeSpeaker } from "@/core/platform/speaker";

const VOLUME = 0.4;
const SILENCE = 0.001;

/** One tone, where the device can play any. */
export async function playTone(frequency: number, seconds: number, waveform: OscillatorType = "sine"): Promise<void> {
  try {
    const speaker = await wakeSpeaker();
    if (!speaker) return;

    const oscillator = speaker.createOscillator();
    const gain = speaker.createGain();
    oscillator.type = waveform;
    oscillator.frequency.value = frequency;
    gain.gain.setValueAtTime(VOLUME, speaker.currentTime);
    gain.gain.exponentialRampToValueAtTime(SILENCE, speaker.currentTime + seconds);
    oscillator.connect(gain).connect(speaker.destination);
    oscillator.start();
    oscillator.stop(speaker.currentTime + seconds);
  } catch (error) {
    reportError("useSocket:playSound", error);
  }
}

/** Start in ms, frequency in Hz, length in seconds. */
type Tone = readonly [number, number, number];

const play = (tones: readonly Tone[]) => {
  for (const [start, frequency, seconds] of tones) {
    if (start === 0) void playTone(frequency, seconds);
    else setTimeout(() => void playTone(frequency, seconds), start);
  }
};

/** A new order of the house. */
export const playTwoToneChime = (): void =>
  play([
    [0, 880, 0.15],
    [200, 1100, 0.15],
  ]);

/** A new order of a customer who ordered by himself. */
export const playThreeToneChime = (): void =>
  play([
    [0, 660, 0.12],
    [180, 880, 0.12],
    [360, 1100, 0.2],
  ]);
